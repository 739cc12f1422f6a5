#pragma once

#include "pages/smode/SlotRender.h"
#include "pages/smode/TimelinePlayer.h"

namespace kv5::smode
{

/** The sequencer lanes at one moment, with the audio that they play. It needs neither model nor page, so any thread
    may render it.

    Each render applies only some of a slot's settings. None clips, and all give null when there is nothing to render.
*/
struct Arrangement
{
    using Audio = std::unique_ptr<juce::AudioBuffer<float>>;
    using Progress = std::function<void (float)>;

    struct Lane
    {
        Lane (const SModeSegmentModel& model, const std::vector<PatternSlot>& laneSlots, int numBars, bool isMuted);

        std::map<int, SlotRender> slots; ///< Those that have audio, by their index in the lane.
        int numCells;
        bool muted;
    };

    std::vector<Lane> lanes;
    double sampleRate = 44100.0;
    double bpm = 120.0;

    /** The slots of a lane one after another with all their settings, and the gaps between them. Ends with the last slot. */
    Timeline timelineOf (const Lane& lane) const;

    /** One entry: the unmuted lanes together, trimmed and stretched, for as long as the longest of all lanes. */
    Timeline timelineOfMix() const;

    /** The unmuted lanes together, only trimmed. */
    Audio mixForDrag (const Progress& progress) const;

    /** The whole segments of all slots, end to end. */
    Audio chainSegments() const;

    /** All slots end to end, lane after lane, each trimmed, stretched and faded, and as long as its cells. */
    Audio chainSlots (int fadeFrames) const;
};

} // namespace kv5::smode
