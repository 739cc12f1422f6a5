#pragma once

#include "editor/DynamicEffectsProcessor.h"
#include "support/RecordedTrace.h"

/** Signals and measures for the tests of the wave editor's effects. */
namespace effectProbes
{

using Audio = juce::AudioBuffer<float>;
using Settings = std::vector<std::pair<const char*, float>>;

inline Audio generate (int numChannels, int numSamples, const std::function<float (int)>& sampleAt)
{
    Audio audio (numChannels, numSamples);

    for (int channel = 0; channel < numChannels; ++channel)
        for (int i = 0; i < numSamples; ++i)
            audio.setSample (channel, i, sampleAt (i));

    return audio;
}

inline Audio mono (const std::vector<float>& samples)
{
    return generate (1, (int) samples.size(), [&] (int i) { return samples[(size_t) i]; });
}

inline Audio impulse (int numChannels, int numSamples, int at = 0)
{
    return generate (numChannels, numSamples, [=] (int i) { return i == at ? 1.0f : 0.0f; });
}

inline Audio sine (int numChannels, int numSamples, double cyclesPerSample, float level)
{
    return generate (numChannels, numSamples,
                     [=] (int i) { return level * (float) std::sin (juce::MathConstants<double>::twoPi * cyclesPerSample * i); });
}

inline Audio noise (int numChannels, int numSamples)
{
    juce::Random random (1);
    return generate (numChannels, numSamples, [&] (int) { return random.nextFloat() - 0.5f; });
}

/** Enabled and set, but not prepared. */
inline std::unique_ptr<kv4juce::EffectProcessor> makeEffect (const juce::String& type, const Settings& settings = {})
{
    auto effect = kv4juce::DynamicEffectsProcessor::createEffect (type);
    effect->setEnabled (true);

    for (const auto& [id, value] : settings)
        effect->setParameter (id, value);

    return effect;
}

inline Audio run (const juce::String& type, const Settings& settings, Audio audio, double sampleRate = 44100.0)
{
    const auto effect = makeEffect (type, settings);
    effect->prepare ({ sampleRate, 64, (juce::uint32) audio.getNumChannels() });
    effect->process (audio);
    return audio;
}

/** The largest magnitude; infinite when a sample is not a number. */
inline float peakOf (const Audio& audio, int start = 0)
{
    auto peak = 0.0f;

    for (int channel = 0; channel < audio.getNumChannels(); ++channel)
        for (const auto* sample = audio.getReadPointer (channel) + start; sample < audio.getReadPointer (channel) + audio.getNumSamples(); ++sample)
            peak = std::isnan (*sample) ? INFINITY : std::max (peak, std::abs (*sample));

    return peak;
}

/** The largest difference between two samples in the same place; infinite when the sizes differ. */
inline float distance (Audio a, const Audio& b)
{
    if (a.getNumChannels() != b.getNumChannels() || a.getNumSamples() != b.getNumSamples())
        return INFINITY;

    for (int channel = 0; channel < a.getNumChannels(); ++channel)
        a.addFrom (channel, 0, b, channel, 0, b.getNumSamples(), -1.0f);

    return peakOf (a);
}

} // namespace effectProbes
