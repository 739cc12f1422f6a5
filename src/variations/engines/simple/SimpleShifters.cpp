#include "variations/engines/SharedEffects.h"
#include "variations/engines/simple/SimpleVariationEngine.h"

#include <complex>

namespace kv5
{

namespace
{

constexpr auto twoPi = juce::MathConstants<double>::twoPi;

int lengthAtSpeed (const juce::AudioBuffer<float>& buffer, double factor)
{
    return std::max (1, (int) std::lround (buffer.getNumSamples() / factor));
}

juce::AudioBuffer<float> readInSteps (const juce::AudioBuffer<float>& source, int numSteps, double step)
{
    juce::AudioBuffer<float> result (source.getNumChannels(), numSteps);

    for (int channel = 0; channel < source.getNumChannels(); ++channel)
        for (int i = 0; i < numSteps; ++i)
            result.setSample (channel, i, engine::interpolateToEnd (source.getReadPointer (channel), source.getNumSamples(), i * step));

    return result;
}

/** Lays the frames of one channel down at another distance than they were taken. */
class PhaseVocoder
{
public:
    static constexpr int frameOrder = 10, frameSize = 1 << frameOrder, analysisHop = frameSize / 4, mostFrames = 2000;

    explicit PhaseVocoder (int hop) : synthesisHop (hop) {}

    void addTo (float* output, const float* input, int length)
    {
        for (int index = 0; index < mostFrames && index * analysisHop + frameSize <= length; ++index)
        {
            std::copy_n (input + index * analysisHop, frameSize, frame());
            window.multiplyWithWindowingTable (frame(), frameSize);
            fft.performRealOnlyForwardTransform (frame(), true);
            advancePhases();
            fft.performRealOnlyInverseTransform (frame());
            window.multiplyWithWindowingTable (frame(), frameSize);

            if (const auto start = (juce::int64) index * synthesisHop; start < length)
                juce::FloatVectorOperations::add (output + start, frame(), std::min (frameSize, length - (int) start));
        }
    }

private:
    static constexpr size_t lastBin = frameSize / 2;

    /** The transform works in place, so the bins lie where the samples were. */
    float* frame() noexcept { return reinterpret_cast<float*> (bins.data()); }

    void advancePhases()
    {
        for (size_t bin = 0; bin <= lastBin; ++bin)
        {
            const auto phase = std::arg (bins[bin]);
            const auto expected = twoPi * (double) bin * analysisHop / frameSize;
            const auto deviation = std::remainder (phase - expected - analysedPhases[bin], twoPi);

            analysedPhases[bin] = phase;
            runningPhases[bin] += (expected + deviation) * synthesisHop / analysisHop;
            bins[bin] = std::polar (std::abs (bins[bin]), (float) -std::remainder (runningPhases[bin], twoPi));
        }

        // These two have no mirror image, and would come out at half the weight of the others.
        for (const auto bin : { size_t(), lastBin })
            bins[bin] = 2.0f * bins[bin].real();
    }

    const int synthesisHop;
    const juce::dsp::FFT fft { frameOrder };
    const juce::dsp::WindowingFunction<float> window { frameSize, juce::dsp::WindowingFunction<float>::hann, false };
    std::array<std::complex<float>, frameSize> bins {};
    std::array<double, lastBin + 1> analysedPhases {}, runningPhases {};
};

} // namespace

juce::AudioBuffer<float> SimpleVariationEngine::timeStretch (const Buffer& buffer, double factor)
{
    if (std::abs (factor - 1.0) < 0.001 || factor <= 0.0)
        return engine::copyOf (buffer);

    const auto length = buffer.getNumSamples();
    const auto stretchedLength = lengthAtSpeed (buffer, factor);

    auto result = readInSteps (buffer, std::min (length, stretchedLength), (length - 1.0) / std::max (1, stretchedLength - 1));
    result.setSize (buffer.getNumChannels(), length, true, true);
    return result;
}

juce::AudioBuffer<float> SimpleVariationEngine::resampleFactor (const Buffer& buffer, double factor)
{
    return factor > 0.0 ? readInSteps (buffer, lengthAtSpeed (buffer, factor), factor) : engine::copyOf (buffer);
}

void SimpleVariationEngine::applyPitchShift (Buffer& buffer, double semitones)
{
    if (std::abs (semitones) < 0.01)
        return;

    try
    {
        if (auto shifted = phaseVocoderPitchShift (buffer, semitones); shifted.getNumSamples() > 0)
        {
            buffer = std::move (shifted);
            return;
        }
    }
    catch (...)
    {
        // Resampling, below, needs less memory.
    }

    buffer = resampleFactor (buffer, std::exp2 (semitones / 12.0));
}

juce::AudioBuffer<float> SimpleVariationEngine::phaseVocoderPitchShift (const Buffer& buffer, double semitones)
{
    const auto length = buffer.getNumSamples();
    const auto synthesisHop = std::max (1, (int) std::lround (PhaseVocoder::analysisHop * std::exp2 (-semitones / 12.0)));

    Buffer result (buffer.getNumChannels(), length);
    result.clear();

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        PhaseVocoder (synthesisHop).addTo (result.getWritePointer (channel), buffer.getReadPointer (channel), length);

        if (const auto peak = result.getMagnitude (channel, 0, length); peak > 1.0f)
            result.applyGain (channel, 0, length, 0.9f / peak);
    }

    return result;
}

void SimpleVariationEngine::applyFreqShift (Buffer& buffer, double hz) const
{
    if (std::abs (hz) >= 0.1)
        engine::ringModulate (buffer, engine::Carrier::cosine, hz, sampleRate_);
}

} // namespace kv5
