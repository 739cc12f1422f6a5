#include "variations/engines/creative/SpectralChorus.h"
#include "variations/engines/SharedEffects.h"
#include "variations/engines/creative/DrumCharacter.h"
#include "variations/engines/creative/MovingTap.h"

namespace kv5
{

namespace
{

constexpr TaggedLog logLine { "[CREATIVE] [SpectralChorus] " };

constexpr double meanDelayMs = 10.0, longestDelaySeconds = 0.02;
constexpr float dryGain = 0.7f, wetGain = 0.3f;

} // namespace

void SpectralChorus::apply (juce::AudioBuffer<float>& buffer, double sampleRate, double hz, double depth, const FrequencyProfile& profile)
{
    if (buffer.getNumSamples() == 0 || buffer.getNumChannels() == 0)
        return;

    const auto& weights = DrumCharacter::of (profile.drumType).chorus;

    logLine ("Applying frequency-dependent chorus...");
    applySimpleChorus (buffer, sampleRate, hz, weights.mean() * depth);
    logLine ("Using weighted depth=" + weights.toString());
}

void SpectralChorus::applySimpleChorus (juce::AudioBuffer<float>& buffer, double sampleRate, double hz, double depth)
{
    if (depth < 0.01)
        return;

    const auto longestDelay = std::max (1, (int) (sampleRate * longestDelaySeconds) - 1);

    const auto delayAt = [&, lfo = engine::Lfo { hz, sampleRate }] (int i)
    {
        const auto milliseconds = (float) (meanDelayMs + lfo (i) * depth * meanDelayMs);
        return std::clamp ((int) (milliseconds * sampleRate * 0.001), 1, longestDelay);
    };

    const auto dry = engine::copyOf (buffer);
    buffer.applyGain (dryGain);
    engine::mixMovingTap (buffer, dry, delayAt, [] (float sample, float tap) { return sample + wetGain * tap; });
}

} // namespace kv5
