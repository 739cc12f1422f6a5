#pragma once

#include "core/Juce.h"

namespace kv5
{

/** A copy of samples [start, end) of every channel; without samples when that range is empty or not inside the buffer. */
inline juce::AudioBuffer<float> copyRange (const juce::AudioBuffer<float>& buffer, int start, int end)
{
    const auto numSamples = start >= 0 && end > start && end <= buffer.getNumSamples() ? end - start : 0;
    juce::AudioBuffer<float> copy (buffer.getNumChannels(), numSamples);

    for (int channel = 0; channel < copy.getNumChannels(); ++channel)
        copy.copyFrom (channel, 0, buffer, channel, numSamples > 0 ? start : 0, numSamples);

    return copy;
}

} // namespace kv5
