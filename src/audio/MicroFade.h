#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The switch of the short fades that keep the starts and ends of samples from clicking. Any thread may use it. */
inline std::atomic<bool>& microFadeEnabledFlag() noexcept
{
    static std::atomic<bool> enabled { true };
    return enabled;
}

/** How long each fade is on a device of this rate; 0 while they are switched off. */
inline int microFadeFrames (double deviceRate) noexcept
{
    constexpr double fadeSeconds = 0.002;
    return microFadeEnabledFlag() ? (int) (deviceRate * fadeSeconds) : 0;
}

/** The gain at a position in a sample. One that is too short for both fades has none. */
inline float microFadeGain (double position, int numFrames, int fadeFrames) noexcept
{
    const auto toNearestEnd = std::min (position, numFrames - position);
    return toNearestEnd < fadeFrames && 2 * fadeFrames < numFrames ? (float) (toNearestEnd / fadeFrames) : 1.0f;
}

/** For the last block of something that was stopped: it falls silent over the length of a fade. */
inline void fadeToSilence (const juce::AudioSourceChannelInfo& info, int fadeFrames) noexcept
{
    const auto numFaded = std::min (fadeFrames, info.numSamples);
    info.buffer->applyGainRamp (info.startSample, numFaded, 1.0f, 0.0f);
    info.buffer->clear (info.startSample + numFaded, info.numSamples - numFaded);
}

} // namespace kv5
