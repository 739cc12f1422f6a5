#include "sequencer/learn/LoopSound.h"

#include "analysis/HannWindow.h"
#include "core/TaggedLog.h"
#include "analysis/RealFft.h"
#include "patterns/LoopMeasures.h"

#include <numeric>

namespace kv5
{

namespace
{
constexpr int frameSize = 2048, numOutlineColumns = 800, numSlices = 256, shortestStep = 64;
constexpr double silence = 1.0e-4;

/** The sums over the samples of a step, from which its shape follows. */
struct StepShape
{
    StepShape (const float* stepSamples, int numSamples) : samples (stepSamples), length (numSamples)
    {
        for (int i = 0; i < length; ++i)
        {
            const double sample = samples[i];

            if (std::abs (sample) > peak)
            {
                peak = std::abs (sample);
                peakIndex = i;
            }

            numCrossings += i > 0 && sample * samples[i - 1] < 0.0 ? 1 : 0;
            energy += sample * sample;
            moment += i * sample * sample;
            magnitude += std::abs (sample);
        }
    }

    double getCrest() const
    {
        const auto rms = std::sqrt (energy / length);
        return rms > silence ? peak / rms : 0.0;
    }

    /** The share of its energy that the sound after the peak loses from its first half to its second. */
    double getDecay() const
    {
        if (length - peakIndex < 11)
            return 0.5;

        const auto middle = peakIndex + (length - peakIndex) / 2;
        const auto first = energyOf (peakIndex, middle);
        return first > silence ? (first - energyOf (middle, length)) / first : 0.0;
    }

    void writeTo (ml::SpectralFingerprint& fingerprint) const
    {
        const auto unit = [] (double value) { return (float) juce::jlimit (0.0, 1.0, value); };
        const auto mean = magnitude / length;

        fingerprint.attackTimeMs = unit ((double) peakIndex / length);
        fingerprint.crestFactor = unit (getCrest() / 12.0);
        fingerprint.zeroCrossingRate = unit (2.0 * numCrossings / length);
        fingerprint.decayFactor = unit (getDecay());
        fingerprint.temporalCentroid = unit (energy > silence ? moment / (length * energy) : 0.5);
        fingerprint.transientStrength = unit (mean > silence ? peak / (3.0 * mean) : 0.0);
    }

    double energyOf (int begin, int end) const { return std::inner_product (samples + begin, samples + end, samples + begin, 0.0); }

    const float* const samples;
    const int length;
    int peakIndex = 0, numCrossings = 0;
    double peak = 0.0, energy = 0.0, moment = 0.0, magnitude = 0.0;
};

void trace (int step, float seconds, double sampleRate, const StepShape& shape, const SpectralFingerprint::Bands& rawBands, const ml::SpectralFingerprint& found)
{
    using juce::String;
    constexpr TaggedLog logLine { "[FFT-DEBUG] " };
    constexpr auto rule = "========================================";

    logLine (rule);
    logLine ("computeFingerprintForStep(" + String (step + 1) + ")");
    logLine ("  Time: " + String (seconds * 1000.0f, 1) + "ms");
    logLine ("  Peak at sample: " + String (shape.peakIndex) + " (value=" + String (shape.peak, 4) + ")");
    logLine ("  Band energies (same algo as spectral view):");

    for (size_t band = 0; band < rawBands.size(); ++band)
        logLine ("    " + String (found.BAND_NAMES[band]) + " = " + String (found.bandEnergies[band], 3) + " (raw=" + String (rawBands[band], 4) + ")");

    logLine ("  Temporal Features:");
    logLine ("    Attack:   " + String (found.attackTimeMs, 3) + " (" + String (shape.peakIndex * 1000.0 / sampleRate, 1) + "ms)");
    logLine ("    Crest:    " + String (found.crestFactor, 3) + " (raw=" + String (shape.getCrest(), 2) + ")");
    logLine ("    ZCR:      " + String (found.zeroCrossingRate, 3) + " (" + String (shape.numCrossings) + " crossings)");
    logLine ("    Decay:    " + String (found.decayFactor, 3));
    logLine ("    T.Center: " + String (found.temporalCentroid, 3));
    logLine ("    Transient:" + String (found.transientStrength, 3));
    logLine (rule);
}
} // namespace

LoopSound::LoopSound (juce::AudioBuffer<float> loop, double loopSampleRate)
    : audio (std::move (loop)), sampleRate (loopSampleRate), durationSeconds (loops::durationSeconds (audio, sampleRate))
{
}

std::vector<juce::Range<float>> LoopSound::computeOutline() const
{
    std::vector<juce::Range<float>> outline;
    const auto startOf = [this] (int column) { return (int) ((juce::int64) audio.getNumSamples() * column / numOutlineColumns); };

    for (int column = 0; column < numOutlineColumns && ! isEmpty(); ++column)
        outline.push_back (audio.findMinMax (0, startOf (column), startOf (column + 1) - startOf (column)).getUnionWith (0.0f));

    return outline;
}

/** Where the frame starts that is centred on the sample, as far as the loop allows. */
int LoopSound::frameAround (int sample) const noexcept
{
    return std::max (std::min (sample - frameSize / 2, audio.getNumSamples() - frameSize), 0);
}

/** The level of each band in the frame that starts there. A frame that the loop's end cuts short gets a window of its own length. */
SpectralFingerprint::Bands LoopSound::measureBands (int start) const
{
    const auto length = std::min (audio.getNumSamples() - start, frameSize);
    const auto* samples = audio.getReadPointer (0, start);
    std::vector<float> frame (frameSize);
    std::copy_n (samples, length, frame.begin());
    applySymmetricHann (frame.data(), length);

    std::vector<std::complex<float>> bins (frameSize / 2 + 1);
    RealFft (frameSize).transform (frame.data(), bins.data());

    const auto binOf = [this] (float hz) { return (int) std::min ((double) hz * frameSize / sampleRate, frameSize / 2.0); };
    SpectralFingerprint::Bands levels;

    for (size_t band = 0; band < levels.size(); ++band)
    {
        const auto begin = binOf (SpectralFingerprint::bandFreqLow[band]), end = binOf (SpectralFingerprint::bandFreqHigh[band]);
        const auto power = std::accumulate (bins.begin() + begin, bins.begin() + end, 0.0f, [] (float sum, auto bin) { return sum + std::norm (bin); });
        levels[band] = std::sqrt (power / (float) std::max (end - begin, 1));
    }

    return levels;
}

std::vector<LoopSound::SpectralSlice> LoopSound::computeSpectralSlices() const
{
    std::vector<SpectralSlice> slices;

    for (int slice = 0; slice < numSlices && ! isEmpty(); ++slice)
        slices.push_back ({ measureBands (slice * (audio.getNumSamples() / numSlices)) });

    for (size_t band = 0; band < SpectralFingerprint::numBands; ++band)
    {
        auto largest = 0.0f;

        for (const auto& slice : slices)
            largest = std::max (largest, slice.bands[band]);

        if (largest > 0.0f)
            for (auto& slice : slices)
                slice.bands[band] /= largest;
    }

    return slices;
}

std::optional<ml::SpectralFingerprint> LoopSound::computeFingerprintForStep (int step, int numSteps, bool shouldTrace) const
{
    if (isEmpty() || step < 0 || step >= numSteps)
        return std::nullopt;

    const auto stepSeconds = durationSeconds / (float) numSteps;
    const auto start = (int) (sampleRate * stepSeconds * step);
    const auto length = std::min (audio.getNumSamples() - start, (int) (sampleRate * stepSeconds));

    if (length < shortestStep)
        return std::nullopt;

    const StepShape shape (audio.getReadPointer (0, start), length);
    const auto rawBands = measureBands (frameAround (start + shape.peakIndex));
    const auto strongest = std::max (*std::max_element (rawBands.begin(), rawBands.end()), (float) silence);

    ml::SpectralFingerprint fingerprint { rawBands };
    shape.writeTo (fingerprint);

    for (auto& energy : fingerprint.bandEnergies)
        energy /= strongest;

    if (shouldTrace)
        trace (step, stepSeconds * (float) step, sampleRate, shape, rawBands, fingerprint);

    return fingerprint;
}

/** How much stronger each band is at the loudest moment of a step than half a step earlier, which may be at the loop's end. */
SpectralFingerprint::Bands LoopSound::measureRise (int step, int numSteps, const ml::SpectralFingerprint& fingerprint) const
{
    const auto length = audio.getNumSamples();
    const auto stepLength = (double) length / numSteps;
    const auto peak = (int) (stepLength * (step + fingerprint.attackTimeMs)); // a share of the step, despite the name
    const auto earlier = (peak + length - (int) (stepLength / 2.0)) % length;

    auto rise = measureBands (frameAround (peak));
    const auto before = measureBands (frameAround (earlier));

    // The roots let a soft hat that begins count for more than a loud bass that wavers.
    for (size_t band = 0; band < rise.size(); ++band)
        rise[band] = std::sqrt (rise[band]) - std::sqrt (before[band]);

    return rise;
}

LoopSound::SimilarSteps LoopSound::findStepsLike (int referenceStep, int numSteps, const std::function<bool()>& shouldStop) const
{
    const auto reference = computeFingerprintForStep (referenceStep, numSteps);
    SimilarSteps found;

    if (! reference)
        return found;

    // A step in which the hit only rings on has its fingerprint, but there the band fades in which the hit begins.
    const auto referenceRise = measureRise (referenceStep, numSteps, *reference);
    const auto band = (size_t) (std::max_element (referenceRise.begin(), referenceRise.end()) - referenceRise.begin());

    for (int step = 0; step < numSteps && ! shouldStop(); ++step)
    {
        const auto fingerprint = computeFingerprintForStep (step, numSteps);

        if (step == referenceStep || ! fingerprint || measureRise (step, numSteps, *fingerprint)[band] <= 0.0f)
            continue;

        if (const auto distance = fingerprint->distanceTo (*reference); distance < SimilarSteps::threshold)
            found.similar.push_back ({ step, distance });
        else if (distance < found.closestOther.distance)
            found.closestOther = { step, distance };
    }

    return found;
}

juce::AudioBuffer<float> LoopSound::cutAround (float seconds, double lengthSeconds) const
{
    const auto wanted = (int) (sampleRate * lengthSeconds);
    const auto start = std::max ((int) (sampleRate * seconds) - wanted / 2, 0);
    const auto length = std::min (wanted, audio.getNumSamples() - start);

    if (length <= 0)
        return {};

    juce::AudioBuffer<float> slice (audio.getNumChannels(), length);

    for (int channel = 0; channel < audio.getNumChannels(); ++channel)
        slice.copyFrom (channel, 0, audio.getReadPointer (channel, start), length);

    return slice;
}

} // namespace kv5
