#pragma once

#include "core/Juce.h"

namespace kv5
{

/** A channel for each vector, as long as the first: longer ones are cut, shorter ones end in silence. */
inline juce::AudioBuffer<float> bufferFromChannels (const std::vector<std::vector<float>>& channels)
{
    const auto numSamples = channels.empty() ? 0 : channels.front().size();
    juce::AudioBuffer<float> buffer ((int) channels.size(), (int) numSamples);
    buffer.clear();

    for (size_t i = 0; i < channels.size(); ++i)
        std::copy_n (channels[i].begin(), std::min (numSamples, channels[i].size()), buffer.getWritePointer ((int) i));

    return buffer;
}

} // namespace kv5
