#include "pages/smode/LanePlayback.h"

#include "audio/MidiMappingService.h"
#include "core/TaggedLog.h"

namespace kv5::smode
{
namespace
{
    constexpr TaggedLog logLine { "[SModePage] " };

    /** The computer's own clock runs ahead of the sound at every dropout, and is never quite as fast as the sound card's. */
    double playedMs()
    {
        const auto* sampler = findSampler();
        return sampler != nullptr ? sampler->getPlayedMs() : 0.0;
    }
}

LanePlayback::LanePlayback (SequencerLanes& sequencerLanes, SegmentPlayer& segmentPlayer)
    : lanes (sequencerLanes), player (segmentPlayer), timelinePlayer (playedMs)
{
    // The sampler keeps the time. Each entry only brings the lanes back if something else has been played in their place.
    timelinePlayer.onEntry = [this] (const SlotPlay& entry) { player.playInstead (entry.buffer, sampleRate, entry.startFrame); };
    timelinePlayer.onProgress = [this] (const SlotPlay& entry, double progress) { showProgress (entry, progress); };
}

void LanePlayback::play (Lane& lane)
{
    enterPlayback (true, &lane);

    if (findSampler() == nullptr)
        return;

    const auto arrangement = lanes.takeArrangement (&lane);
    const auto timeline = arrangement.timelineOf (arrangement.lanes.front());
    start (arrangement, timeline);

    if (! timeline.empty())
        logLine ("Playing seq lane " + juce::String (lanes.positionOf (lane)) + " (" + juce::String (timeline.size()) + " slots)");
}

void LanePlayback::playAll()
{
    const auto numLanes = lanes.getAll().size();

    if (numLanes == 0 || findSampler() == nullptr)
        return;

    enterPlayback (true, nullptr);
    onAllLanesToggled (true);

    const auto arrangement = lanes.takeArrangement();
    const auto timeline = arrangement.timelineOfMix();
    start (arrangement, timeline);

    if (! timeline.empty())
        logLine ("Playing all " + juce::String (numLanes) + " lanes simultaneously (" + juce::String (timeline.front().numCells) + " cells)");
}

void LanePlayback::togglePlayAll()
{
    if (seqPlaying)
        stop();
    else
        playAll();
}

void LanePlayback::stop()
{
    enterPlayback (false, nullptr);
    silenceOthers();
    onAllLanesToggled (false);
    logLine ("Stopped all sequencer playback");
}

void LanePlayback::enterPlayback (bool shouldPlay, Lane* lane)
{
    timelinePlayer.stop();
    seqPlaying = shouldPlay;
    playingSeqLane = lane;

    for (auto& each : lanes.getAll())
    {
        each->setPlayingSlot (-1, 0.0f);
        each->movePlayhead (-1.0f);
    }
}

void LanePlayback::start (const Arrangement& arrangement, const Timeline& timeline)
{
    sampleRate = arrangement.sampleRate;
    playingSegments = arrangement.segmentsHeard();
    silenceOthers();
    timelinePlayer.play (timeline);
}

//==============================================================================
void LanePlayback::restartPlayback()
{
    if (! seqPlaying || restarting)
        return;

    const auto guard = holdRestarts();

    if (playingSeqLane != nullptr)
        play (*playingSeqLane);
    else
        playAll();
}

void LanePlayback::followChanged (const Lane& lane)
{
    if (playingSeqLane == nullptr || playingSeqLane == &lane)
        restartPlayback();
}

void LanePlayback::followRemoved (const Lane& lane)
{
    if (seqPlaying && (playingSeqLane == &lane || lanes.getAll().empty()))
        stop();
    else if (playingSeqLane == nullptr)
        restartPlayback();
}

void LanePlayback::followNewCuts()
{
    if (seqPlaying && lanes.takeArrangement (playingSeqLane).segmentsHeard() != playingSegments)
        restartPlayback();
}

void LanePlayback::showProgress (const SlotPlay& entry, double progress)
{
    if (playingSeqLane == nullptr)
    {
        for (auto& lane : lanes.getAll())
            lane->movePlayhead ((float) progress);

        return;
    }

    playingSeqLane->setPlayingSlot (entry.slotIndex, (float) progress);

    if (playingSeqLane->numBars > 0)
        playingSeqLane->movePlayhead ((float) ((entry.startCell + progress * entry.numCells) / (playingSeqLane->numBars * cellsPerBar)));
}

} // namespace kv5::smode
