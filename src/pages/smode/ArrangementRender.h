#pragma once

#include "pages/smode/SlotRender.h"
#include "pages/smode/TimelinePlayer.h"

namespace kv5::smode
{

/** The sequencer lanes at one moment, with the audio that they play. It needs neither model nor page, so any thread
    may render it.

    Whatever plays or writes a slot in its cells takes it from SlotRender::renderCells(), so a file is what was heard.
    No render clips, and all give null when there is nothing to render.
*/
struct Arrangement
{
    using Audio = std::unique_ptr<juce::AudioBuffer<float>>;
    using Progress = std::function<void (float)>;

    struct Lane
    {
        Lane (const SModeSegmentModel& model, const std::vector<PatternSlot>& laneSlots, int numBars, bool isMuted);

        std::map<int, SlotRender> slots; ///< Those that have audio, as far as the bars show them, by their index in the lane.
        int numCells;
        bool muted;
    };

    std::vector<Lane> lanes;
    double sampleRate = 44100.0;
    double bpm = 120.0;
    int fadeFrames = 0; ///< At both ends of every slot's sound.

    /** Where the segments of the slots that sound lie in their stems. */
    std::vector<juce::Range<int>> segmentsHeard() const;

    /** The slots of a lane one after another, and the gaps between them. Ends with the last slot. */
    Timeline timelineOf (const Lane& lane) const;

    /** One entry: the unmuted lanes together, for as long as the longest of all lanes. */
    Timeline timelineOfMix() const;

    /** The unmuted lanes together, for as long as the longest of them. */
    Audio mixForDrag (const Progress& progress) const;

    /** The whole segments of all slots, end to end. */
    Audio chainSegments() const;

    /** All slots end to end, lane after lane, each as long as its cells. */
    Audio chainSlots() const;
};

} // namespace kv5::smode
