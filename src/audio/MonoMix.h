#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The mean of the first two channels, or the only one. Further channels don't count. */
inline juce::AudioBuffer<float> mixFirstTwoChannels (const juce::AudioBuffer<float>& source)
{
    const auto numSamples = source.getNumSamples();
    juce::AudioBuffer<float> mono (1, numSamples);
    mono.copyFrom (0, 0, source, 0, 0, numSamples);

    if (source.getNumChannels() > 1)
    {
        mono.addFrom (0, 0, source, 1, 0, numSamples);
        mono.applyGain (0.5f);
    }

    return mono;
}

/** The mean of all channels; 0 where that is not finite. */
inline std::vector<float> mixAllChannels (const juce::AudioBuffer<float>& source)
{
    const auto numSamples = source.getNumSamples();
    const auto gain = 1.0f / (float) source.getNumChannels();
    std::vector<float> mono ((size_t) numSamples, 0.0f);

    for (int channel = 0; channel < source.getNumChannels(); ++channel)
        juce::FloatVectorOperations::addWithMultiply (mono.data(), source.getReadPointer (channel), gain, numSamples);

    std::replace_if (mono.begin(), mono.end(), [] (float sample) { return ! std::isfinite (sample); }, 0.0f);
    return mono;
}

} // namespace kv5
