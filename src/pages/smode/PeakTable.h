#pragma once

#include "core/Juce.h"

namespace kv5::smode
{

/** The lowest and highest sample of any stretch of a stem, exactly, without reading all of that stretch. */
class PeakTable
{
public:
    /** Reads the audio once. */
    explicit PeakTable (std::shared_ptr<const juce::AudioBuffer<float>> audio);

    bool isOf (const juce::AudioBuffer<float>& other) const noexcept { return audio.get() == &other; }

    /** Over all channels, and widened to hold 0. The frames must lie inside the audio. */
    juce::Range<float> getPeaks (int startFrame, int endFrame) const noexcept;

private:
    juce::Range<float> scan (int startFrame, int endFrame) const noexcept;

    std::shared_ptr<const juce::AudioBuffer<float>> audio;
    std::vector<juce::Range<float>> blocks;
};

} // namespace kv5::smode
