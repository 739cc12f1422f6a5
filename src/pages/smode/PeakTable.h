#pragma once

#include "core/Juce.h"

namespace kv5::smode
{

/** The lowest and highest sample of any stretch of a stem, exactly, without reading all of that stretch.

    It does not keep the audio in memory: a lane outlives its song.
*/
class PeakTable
{
public:
    /** Reads the audio once. */
    explicit PeakTable (const std::shared_ptr<const juce::AudioBuffer<float>>& audio);

    bool isOf (const juce::AudioBuffer<float>& audio) const noexcept { return source.lock().get() == &audio; }

    /** Over all channels, and widened to hold 0. The frames must lie inside the audio. */
    juce::Range<float> getPeaks (int startFrame, int endFrame) const noexcept;

private:
    std::weak_ptr<const juce::AudioBuffer<float>> source;
    std::vector<juce::Range<float>> blocks;
};

} // namespace kv5::smode
