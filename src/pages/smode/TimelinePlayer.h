#pragma once

#include "core/Juce.h"

namespace kv5::smode
{

/** One entry of a lane's timeline: a slot, or the gap before one. */
struct SlotPlay
{
    int slotIndex = -1; ///< -1 for a gap.
    int startCell = 0, numCells = 0;
    std::shared_ptr<const juce::AudioBuffer<float>> buffer; ///< Of all entries together.
    int startFrame = 0;                                     ///< In the buffer.
    double durationMs = 0.0;
};

using Timeline = std::vector<SlotPlay>;

/** Goes round a timeline on the message thread and tells when each entry begins and how far it is.

    Every entry is due at a time counted from the start, so a late callback doesn't make the rest late.
    The callbacks must not start or stop the player.
*/
class TimelinePlayer : private juce::Timer
{
public:
    explicit TimelinePlayer (std::function<double()> clockInMs) : nowMs (std::move (clockInMs)) {}

    std::function<void (const SlotPlay&)> onEntry;
    std::function<void (const SlotPlay&, double progress)> onProgress;

    /** Begins the first entry at once. An empty timeline only stops. */
    void play (Timeline newTimeline);
    void stop();

private:
    void timerCallback() override;
    double entryMs() const { return std::max (1.0, timeline[position].durationMs); }

    const std::function<double()> nowMs;
    Timeline timeline;
    size_t position = 0;
    double entryStartMs = 0.0;
};

} // namespace kv5::smode
