#include "pages/smode/SModePage.h"

#include "audio/MidiMappingService.h"
#include "pages/smode/SModeColours.h"
#include "pages/smode/SegmentAudio.h"

namespace kv5
{
namespace
{
    constexpr size_t mostLanes = 4;
    constexpr float dimmedStemAlpha = 0.3f;
} // namespace

SequencerLaneComponent* SModePage::addSequencerLane()
{
    if (service == nullptr || sequencerLanes.size() >= mostLanes)
        return nullptr;

    auto lane = std::make_unique<SequencerLaneComponent> (*model(), (int) sequencerLanes.size());
    lane->setStemInfo (numStems(), getStemColour);
    lane->setBpm (smode::tempoOrDefault (bpm));
    wireSequencerLane (*lane);
    addAndMakeVisible (*lane);
    logLine ("Added sequencer lane " + juce::String (lane->laneIndex));

    sequencerLanes.push_back (std::move (lane));
    relayout();
    return sequencerLanes.back().get();
}

void SModePage::wireSequencerLane (SequencerLaneComponent& lane)
{
    lane.onPlay = [this, &lane] (int) { playSequencerLane (positionOf (lane)); };
    lane.onStop = [this] (int) { stopAllSequencerPlayback(); };
    lane.onPreviewSegment = [this] (int stem, int segment) { previewSegment (stem, segment); };
    lane.onStemHover = [this] (int stem) { highlightStem (stem); };

    lane.onRemove = [this, &lane] (int)
    {
        if (const auto position = positionOf (lane); position != noLane)
        {
            pushUndo ("Remove lane");
            removeSequencerLane (position);
        }
    };

    lane.onLaneChanged = [this, &lane] (int)
    {
        invalidateRenders();

        if (playingSeqLane == allLanes || playingSeqLane == positionOf (lane))
            restartPlayback();
    };

    wireDragArea (lane.dragArea, &lane);
}

void SModePage::removeSequencerLane (int position)
{
    if (! juce::isPositiveAndBelow (position, sequencerLanes.size()))
        return;

    const auto lane = sequencerLanes.begin() + position;
    removeChildComponent (lane->get());
    removedLanes.push_back (std::move (*lane));
    sequencerLanes.erase (lane);
    callAsyncWhileAlive (alive, [this] { removedLanes.clear(); });
    logLine ("Removed sequencer lane " + juce::String (position));

    if (playingSeqLane == position || (seqPlaying && sequencerLanes.empty()))
        stopAllSequencerPlayback();
    else if (playingSeqLane > position)
        --playingSeqLane;
    else if (playingSeqLane == allLanes)
        restartPlayback();

    relayout();
}

int SModePage::positionOf (const SequencerLaneComponent& lane) const
{
    const auto found = std::find_if (sequencerLanes.begin(), sequencerLanes.end(), [&] (const auto& each) { return each.get() == &lane; });
    return found != sequencerLanes.end() ? (int) (found - sequencerLanes.begin()) : noLane;
}

void SModePage::smartFill()
{
    if (numStems() == 0)
        return;

    if (! sequencerLanes.empty())
    {
        for (auto& lane : sequencerLanes)
            lane->shuffle();

        return;
    }

    for (int stem = 0; stem < numStems(); ++stem)
    {
        if (auto* lane = addSequencerLane())
        {
            for (int dot = 0; dot < numStems(); ++dot)
                lane->setStemDotActive (dot, dot == stem);

            lane->shuffle();
        }
    }
}

void SModePage::highlightStem (int stemIndex)
{
    for (auto& lane : stemLanes)
        lane->setAlpha (stemIndex < 0 || lane->stemIndex == stemIndex ? 1.0f : dimmedStemAlpha);
}

//==============================================================================
void SModePage::togglePlayAll()
{
    if (seqPlaying)
        stopAllSequencerPlayback();
    else
        playAllLanesSimultaneous();
}

void SModePage::playSequencerLane (int position)
{
    if (! juce::isPositiveAndBelow (position, sequencerLanes.size()))
        return;

    enterPlayback (position);

    if (midi() == nullptr)
        return;

    const auto arrangement = takeArrangement (sequencerLanes[(size_t) position].get());
    const auto timeline = arrangement.timelineOf (arrangement.lanes.front());
    playingSegments = arrangement.segmentsHeard();
    silenceEverything();
    timelinePlayer.play (timeline);

    if (! timeline.empty())
        logLine ("Playing seq lane " + juce::String (position) + " (" + juce::String (timeline.size()) + " slots)");
}

void SModePage::playAllLanesSimultaneous()
{
    if (sequencerLanes.empty() || midi() == nullptr)
        return;

    enterPlayback (allLanes);
    setLook (playAllButton, "Stop", smode::colours::stop);

    const auto arrangement = takeArrangement();
    const auto timeline = arrangement.timelineOfMix();
    playingSegments = arrangement.segmentsHeard();
    silenceEverything();
    timelinePlayer.play (timeline);

    if (! timeline.empty())
        logLine ("Playing all " + juce::String (sequencerLanes.size()) + " lanes simultaneously (" + juce::String (timeline.front().numCells) + " cells)");
}

void SModePage::playLanesChained()
{
    if (sequencerLanes.empty() || midi() == nullptr)
        return;

    if (transportRunning)
        stopTransport();

    stopAllVoices();
    const auto arrangement = takeArrangement();

    if (const MidiMappingService::SharedBuffer chain = arrangement.chainSegments())
    {
        midi()->playBufferDirect (chain, arrangement.sampleRate, 1.0f, false);
        logLine ("Playing " + juce::String (sequencerLanes.size()) + " lanes chained (" + juce::String (chain->getNumSamples()) + " samples)");
    }
}

void SModePage::stopAllSequencerPlayback()
{
    enterPlayback (noLane);
    silenceEverything();
    setLook (playAllButton, "Play All", smode::colours::go);
    logLine ("Stopped all sequencer playback");
}

void SModePage::restartPlayback()
{
    if (! seqPlaying || restarting)
        return;

    const juce::ScopedValueSetter<bool> guard (restarting, true);

    if (playingSeqLane == allLanes)
        playAllLanesSimultaneous();
    else
        playSequencerLane (playingSeqLane);
}

/** Slots name their segments by index, so other cuts give them another sound. Lanes whose sound stays play on undisturbed. */
void SModePage::followNewCuts()
{
    invalidateRenders();
    repaint();

    if (! seqPlaying)
        return;

    const auto* onlyLane = playingSeqLane == allLanes ? nullptr : sequencerLanes[(size_t) playingSeqLane].get();

    if (takeArrangement (onlyLane).segmentsHeard() != playingSegments)
        restartPlayback();
}

void SModePage::previewSegment (int stemIndex, int segmentIndex)
{
    if (midi() == nullptr)
        return;

    silenceEverything();

    if (const auto audio = smode::copySegment (*model(), stemIndex, segmentIndex); audio != nullptr && ! model()->getStem (stemIndex)->muted)
        midi()->playBufferDirect (audio, smode::sampleRateOf (*model()), 1.0f, false);
}

//==============================================================================
/** Ends the playback before it and takes its markers away. */
void SModePage::enterPlayback (int position)
{
    timelinePlayer.stop();
    seqPlaying = position != noLane;
    playingSeqLane = position;

    for (auto& lane : sequencerLanes)
    {
        lane->setPlayingSlot (-1, 0.0f);
        lane->movePlayhead (-1.0f);
    }
}

void SModePage::silenceEverything()
{
    if (transportRunning)
        stopTransport();

    stopLoop();
}

void SModePage::playEntry (const smode::SlotPlay& entry)
{
    // The timer doesn't keep step with the audio blocks: the entry before may not have come to its own fade yet.
    if (auto* sampler = midi())
        sampler->playInPlaceOfAll (entry.buffer, smode::sampleRateOf (*model()));

    stopLoopingAnimations();
}

void SModePage::showProgress (const smode::SlotPlay& entry, double progress)
{
    if (playingSeqLane == allLanes)
    {
        for (auto& lane : sequencerLanes)
            lane->movePlayhead ((float) progress);

        return;
    }

    auto& lane = *sequencerLanes[(size_t) playingSeqLane];
    lane.setPlayingSlot (entry.slotIndex, (float) progress);

    if (lane.numBars > 0)
        lane.movePlayhead ((float) ((entry.startCell + progress * entry.numCells) / (lane.numBars * smode::cellsPerBar)));
}

} // namespace kv5
