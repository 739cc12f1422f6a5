#pragma once

#include "pages/smode/SegmentPlayer.h"
#include "pages/smode/SequencerLanes.h"

namespace kv5::smode
{

/** Plays one sequencer lane or all of them, again and again, with what they hold at the moment. Message thread. */
class LanePlayback
{
public:
    using Lane = SequencerLaneComponent;

    LanePlayback (SequencerLanes&, SegmentPlayer&);

    std::function<void()> silenceOthers;               ///< Called before anything is heard, and to stop.
    std::function<void (bool isOn)> onAllLanesToggled; ///< Off whenever the playback stops.

    void play (Lane&);
    void playAll();
    void togglePlayAll();
    void stop();

    /** Also while the lanes have nothing to play: the next change starts them. */
    bool isPlaying() const noexcept { return seqPlaying; }

    /** From the beginning, if anything plays. */
    void restartPlayback();

    void followChanged (const Lane&);
    void followRemoved (const Lane&);

    /** Slots name their segments by index, so other cuts give them another sound. Lanes whose sound stays play on undisturbed. */
    void followNewCuts();

    /** While it lives nothing restarts, so that many changes need only one restart after them. */
    [[nodiscard]] juce::ScopedValueSetter<bool> holdRestarts() { return { restarting, true }; }

private:
    /** Ends the playback before it and takes its markers away. */
    void enterPlayback (bool shouldPlay, Lane* lane);
    void start (const Arrangement&, const Timeline&);
    void showProgress (const SlotPlay&, double progress);

    SequencerLanes& lanes;
    SegmentPlayer& player;

    bool seqPlaying = false;
    Lane* playingSeqLane = nullptr; ///< Null for all.
    bool restarting = false;        ///< Or held back from it.

    double sampleRate = 44100.0;
    std::vector<juce::Range<int>> playingSegments; ///< What the lanes were rendered from.
    TimelinePlayer timelinePlayer;

    JUCE_DECLARE_NON_COPYABLE (LanePlayback)
};

} // namespace kv5::smode
