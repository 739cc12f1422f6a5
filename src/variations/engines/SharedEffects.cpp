#include "variations/engines/SharedEffects.h"
#include "core/Text.h"
#include "variations/engines/EngineParameters.h"

namespace kv5::engine
{

namespace
{

constexpr auto twoPi = juce::MathConstants<double>::twoPi;

constexpr float lowestUnguardedPeak = 0.1f;
constexpr float lostHitShare = 0.25f;
constexpr float tinyLevel = 1.0e-8f;

/** Raises the levels to a power, relative to the highest of them. */
void bend (float* first, float* end, float exponent)
{
    if (first == end || std::abs (exponent - 1.0f) <= 0.001f)
        return;

    if (const auto highest = *std::max_element (first, end); highest > 0.0f)
        std::transform (first, end, first, [=] (float level) { return highest * std::pow (std::max (level / highest, 0.0f), exponent); });
}

void exchangeEnvelope (juce::AudioBuffer<float>& buffer, const std::vector<float>& from, const std::vector<float>& to)
{
    if (std::any_of (from.begin(), from.end(), [] (float level) { return level > 0.0f; }))
        applyGainCurve (buffer, 0, std::min (buffer.getNumSamples(), (int) from.size()),
                        [&] (int i) { return to[(size_t) i] / (from[(size_t) i] + tinyLevel); });
}

std::vector<double> brakingSpeeds (int numSamples, double intensity, int numEased)
{
    const auto slowest = 0.2 - 0.15 * intensity;
    std::vector<double> speeds ((size_t) numSamples);

    for (int i = 0; i < numSamples; ++i)
    {
        const auto grip = i < numEased ? raisedCosine ((double) i / numEased) : 1.0;
        speeds[(size_t) i] = std::min (1.0, std::max (slowest, std::exp (-4.0 * intensity * i * grip / numSamples)));
    }

    return speeds;
}

} // namespace

juce::AudioBuffer<float> copyOf (const juce::AudioBuffer<float>& source)
{
    juce::AudioBuffer<float> copy;
    copy.makeCopyOf (source);
    return copy;
}

void blendWithDry (juce::AudioBuffer<float>& buffer, const juce::AudioBuffer<float>& dry, const std::vector<float>& amounts)
{
    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        const auto* original = dry.getReadPointer (channel);
        auto* samples = buffer.getWritePointer (channel);

        for (size_t i = 0; i < amounts.size(); ++i)
            if (amounts[i] < 1.0f)
                samples[i] = juce::jmap (amounts[i], original[i], samples[i]);
    }
}

void blendWithDry (juce::AudioBuffer<float>& buffer, const juce::AudioBuffer<float>& dry, float amount)
{
    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        const auto* original = dry.getReadPointer (channel);
        auto* samples = buffer.getWritePointer (channel);

        for (int i = 0; i < buffer.getNumSamples(); ++i)
            samples[i] = juce::jmap (amount, original[i], samples[i]);
    }
}

double raisedCosine (double x) noexcept
{
    return 0.5 - 0.5 * std::cos (juce::MathConstants<double>::pi * std::clamp (x, 0.0, 1.0));
}

float interpolateToEnd (const float* samples, int numSamples, double position) noexcept
{
    return numSamples > 0 && position >= numSamples - 1 ? samples[numSamples - 1] : interpolate (samples, numSamples, position);
}

void reverse (juce::AudioBuffer<float>& buffer) noexcept
{
    buffer.reverse (0, buffer.getNumSamples());
}

void softClip (juce::AudioBuffer<float>& buffer, float hardness)
{
    // Towards no hardness the curve becomes x itself, but its formula 0 / 0.
    if (std::abs (hardness) >= 1.0e-6f)
        shapeSamples (buffer, [hardness] (float x) { return std::tanh (hardness * x) / hardness; });
}

void holdSamples (juce::AudioBuffer<float>& buffer, int numHeld) noexcept
{
    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        auto* samples = buffer.getWritePointer (channel);

        for (int i = 0; i < buffer.getNumSamples(); ++i)
            samples[i] = samples[i - i % numHeld];
    }
}

void ringModulate (juce::AudioBuffer<float>& buffer, Carrier carrier, double frequency, double sampleRate)
{
    const auto step = twoPi * frequency / sampleRate;
    applyGainCurve (buffer, 0, buffer.getNumSamples(), [=] (int i) { return carrier == Carrier::sine ? std::sin (step * i) : std::cos (step * i); });
}

void applyTremolo (juce::AudioBuffer<float>& buffer, double frequency, double depth, double sampleRate)
{
    const auto step = twoPi * frequency / sampleRate;
    applyGainCurve (buffer, 0, buffer.getNumSamples(), [=] (int i) { return (1.0 - depth) + depth * (0.5 + 0.5 * std::sin (step * i)); });
}

void scaleStereoWidth (juce::AudioBuffer<float>& buffer, double width) noexcept
{
    if (buffer.getNumChannels() < 2)
        return;

    const auto sideGain = (float) width * 0.5f;
    auto* left = buffer.getWritePointer (0);
    auto* right = buffer.getWritePointer (1);

    for (int i = 0; i < buffer.getNumSamples(); ++i)
    {
        const auto mid = (left[i] + right[i]) * 0.5f;
        const auto side = (left[i] - right[i]) * sideGain;
        left[i] = mid + side;
        right[i] = mid - side;
    }
}

void brakeTape (juce::AudioBuffer<float>& buffer, int start, double intensity, int numEased)
{
    const auto length = buffer.getNumSamples() - start;
    const auto speeds = brakingSpeeds (length, intensity, numEased);
    const auto wholeWay = std::accumulate (speeds.begin(), speeds.end(), 0.0);

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        auto* samples = buffer.getWritePointer (channel, start);
        const std::vector<float> tape (samples, samples + length);
        auto way = 0.0;

        for (const auto speed : speeds)
        {
            way += speed;
            *samples++ = interpolateToEnd (tape.data(), length, way / wholeWay * (length - 1)) * (float) std::sqrt (speed);
        }
    }
}

void swapSlices (juce::AudioBuffer<float>& buffer, int numSlices, int numSwaps, bool lastRunsOn)
{
    std::vector<int> order ((size_t) numSlices);
    std::iota (order.begin(), order.end(), 0);

    for (int swap = 0; swap < numSwaps; ++swap)
        std::swap (order[(size_t) randomInt (0, numSlices - 1)], order[(size_t) randomInt (0, numSlices - 1)]);

    const auto sliceLength = buffer.getNumSamples() / numSlices;
    const auto original = copyOf (buffer);

    for (int slice = 0; slice < numSlices; ++slice)
    {
        const auto start = slice * sliceLength;
        const auto length = lastRunsOn && slice == numSlices - 1 ? buffer.getNumSamples() - start : sliceLength;

        for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
            buffer.copyFrom (channel, start, original, channel, order[(size_t) slice] * sliceLength, length);
    }
}

void bendEnvelope (juce::AudioBuffer<float>& buffer, const std::vector<float>& envelope, float attackExponent, float decayExponent)
{
    auto bent = envelope;
    auto* const end = bent.data() + bent.size();
    auto* const loudest = std::max_element (bent.data(), end);
    bend (bent.data(), loudest, attackExponent);
    bend (loudest, end, decayExponent);
    exchangeEnvelope (buffer, envelope, bent);
}

void bendEnvelope (juce::AudioBuffer<float>& buffer, const std::vector<float>& envelope, float exponent)
{
    auto bent = envelope;
    bend (bent.data(), bent.data() + bent.size(), exponent);
    exchangeEnvelope (buffer, envelope, bent);
}

void keepingTheHit (juce::AudioBuffer<float>& buffer, const std::function<void()>& effect)
{
    auto original = copyOf (buffer);
    effect();

    if (peakOf (buffer) >= lostHitShare * peakOf (original))
        return;

    auto fromTheStart = std::exchange (buffer, std::move (original));
    reverse (buffer);
    effect();
    reverse (buffer);

    if (peakOf (buffer) <= peakOf (fromTheStart))
        buffer = std::move (fromTheStart);
}

int indexOfPeak (const juce::AudioBuffer<float>& buffer) noexcept
{
    auto peak = 0.0f;
    auto index = 0;

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        const auto* samples = buffer.getReadPointer (channel);

        for (int i = 0; i < buffer.getNumSamples(); ++i)
        {
            if (std::abs (samples[i]) > peak)
            {
                peak = std::abs (samples[i]);
                index = i;
            }
        }
    }

    return index;
}

void guardLevel (juce::AudioBuffer<float>& buffer, float peakWhenLoud, float peakWhenQuiet) noexcept
{
    // The gain for a denormal peak would be infinite.
    if (const auto peak = peakOf (buffer); peak >= std::numeric_limits<float>::min() && peak < lowestUnguardedPeak)
        buffer.applyGain (peakWhenQuiet / peak);
    else
        guardPeak (buffer, peakWhenLoud);
}

void logGain (TaggedLog log, float gain, float peak, float rms, float lowestRms)
{
    const auto decibels = [] (float level) { return 20.0f * std::log10 (level + tinyLevel); };
    const auto change = [&] (float level)
    { return fixed (level, 3) + utf8 (" → ") + fixed (gain * level, 3) + " (" + fixed (decibels (gain * level), 1) + " dB)"; };

    log ("Applied gain: " + fixed (gain, 3) + "x");
    log ("Peak: " + change (peak));
    log ("RMS: " + change (rms));
    log ("Crest Factor: " + fixed (gain * rms > lowestRms ? decibels (gain * peak) - decibels (gain * rms) : 0.0f, 1) + " dB");
}

} // namespace kv5::engine
