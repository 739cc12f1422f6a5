#include "variations/engines/EngineSupport.h"
#include "audio/Levels.h"
#include "audio/MonoMix.h"

namespace kv5::engine
{

namespace
{

using Coefficients = juce::dsp::IIR::Coefficients<float>;

constexpr float highestUnguardedPeak = 0.95f;

constexpr float inaudibleStep = 0.001f; // of the peak
constexpr double fadeInSeconds = 0.0003;
constexpr double fadeOutSeconds = 0.004;

} // namespace

std::mt19937& randomGenerator()
{
    thread_local std::mt19937 generator { std::random_device()() };
    return generator;
}

double randomUniform (double low, double high)
{
    return low + (high - low) * std::ldexp ((double) randomGenerator()(), -32);
}

int randomInt (int low, int high)
{
    return std::uniform_int_distribution<int> (low, high) (randomGenerator());
}

void fillWithNoise (float* samples, int numSamples)
{
    auto& generator = randomGenerator();
    std::generate_n (samples, numSamples, [&] { return (float) generator() / 2147483648.0f - 1.0f; });
}

FilterDesign lowPass (double frequency, double sampleRate)
{
    return Coefficients::makeLowPass (sampleRate, safeCutoff (frequency, sampleRate));
}

FilterDesign highPass (double frequency, double sampleRate)
{
    return Coefficients::makeHighPass (sampleRate, safeCutoff (frequency, sampleRate));
}

FilterDesign bandPass (double frequency, double sampleRate, float q)
{
    return Coefficients::makeBandPass (sampleRate, safeCutoff (frequency, sampleRate), q);
}

void applyFilter (const FilterDesign& design, float* samples, int numSamples)
{
    juce::dsp::AudioBlock<float> block (&samples, 1, (size_t) numSamples);
    juce::dsp::IIR::Filter<float> (design).process (juce::dsp::ProcessContextReplacing<float> (block));
}

void applyFilter (const FilterDesign& design, juce::AudioBuffer<float>& buffer)
{
    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
        applyFilter (design, buffer.getWritePointer (channel), buffer.getNumSamples());
}

juce::AudioBuffer<float> stereoInterp (const juce::AudioBuffer<float>& source, const std::vector<double>& positions)
{
    return readAtPositions (source, (int) positions.size(), [&] (int i) { return positions[(size_t) i]; });
}

void resampleWithinLength (juce::AudioBuffer<float>& buffer, double ratio)
{
    const auto length = buffer.getNumSamples();

    if (length == 0)
        return;

    const auto numSounding = (int) std::clamp (std::round (length / ratio), 1.0, (double) length);
    buffer = readAtPositions (buffer, numSounding, [ratio] (int i) { return i * ratio; });
    buffer.setSize (buffer.getNumChannels(), length, true, true);
}

float peakOf (const juce::AudioBuffer<float>& buffer) noexcept
{
    return buffer.getNumSamples() > 0 ? buffer.getMagnitude (0, buffer.getNumSamples()) : 0.0f;
}

double rmsOf (const juce::AudioBuffer<float>& buffer) noexcept
{
    auto sum = 0.0;

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
        sum += sumOfSquares (buffer.getReadPointer (channel), buffer.getNumSamples());

    return std::sqrt (sum / std::max (1.0, (double) buffer.getNumChannels() * buffer.getNumSamples()));
}

void guardPeak (juce::AudioBuffer<float>& buffer, float safePeak) noexcept
{
    if (const auto peak = peakOf (buffer); peak > highestUnguardedPeak)
        buffer.applyGain (safePeak / peak);
}

void keepAudible (juce::AudioBuffer<float>& buffer, float lowestPeak) noexcept
{
    // The gain for a denormal peak would be infinite.
    if (const auto peak = peakOf (buffer); peak >= std::numeric_limits<float>::min() && peak < lowestPeak)
        buffer.applyGain (lowestPeak / peak);
}

std::vector<float> rmsEnvelope (const juce::AudioBuffer<float>& source, int window, int hop)
{
    const auto length = source.getNumSamples();

    if (length == 0 || source.getNumChannels() == 0)
        return std::vector<float> ((size_t) length, 0.0f);

    auto levels = mixAllChannels (source);
    std::vector<float> frames;

    for (int start = 0; start < length; start += hop)
    {
        const auto size = std::min (window, length - start);
        frames.push_back ((float) std::sqrt (sumOfSquares (levels.data() + start, size) / size));
    }

    const auto lastFrame = frames.size() - 1;
    const auto framesPerSample = (double) lastFrame / std::max (1, length - 1);

    for (size_t i = 0; i < levels.size(); ++i)
    {
        const auto position = (double) i * framesPerSample;
        const auto frame = (size_t) position;
        levels[i] = juce::jmap ((float) (position - (double) frame), frames[frame], frames[std::min (frame + 1, lastFrame)]);
    }

    return levels;
}

void declickEnds (juce::AudioBuffer<float>& buffer, double sampleRate) noexcept
{
    const auto length = buffer.getNumSamples();
    const auto fadeIn = std::min (length / 2, (int) (fadeInSeconds * sampleRate));
    auto fadeOut = std::min (length / 2, (int) (fadeOutSeconds * sampleRate));
    const auto peak = peakOf (buffer);

    // A reversed hit ends on its attack.
    if (fadeOut > 0 && buffer.getMagnitude (length - fadeOut, fadeOut) >= 0.5f * peak)
        fadeOut = fadeIn;

    if (fadeIn > 0 && buffer.getMagnitude (0, 1) > inaudibleStep * peak)
        buffer.applyGainRamp (0, fadeIn, 0.0f, 1.0f);

    // A ramp stops one step short of its goal, so it begins one step down in order to end at 0.
    if (fadeOut > 0 && buffer.getMagnitude (length - 1, 1) > inaudibleStep * peak)
        buffer.applyGainRamp (length - fadeOut, fadeOut, 1.0f - 1.0f / (float) fadeOut, -1.0f / (float) fadeOut);
}

} // namespace kv5::engine
