#include "pages/smode/SModePage.h"

#include "audio/MidiMappingService.h"
#include "core/Text.h"
#include "pages/smode/SModeColours.h"
#include "pages/smode/SegmentAudio.h"

namespace kv5
{

void SModePage::wireStemLane (StemWaveformComponent& lane)
{
    const auto stemIndex = lane.stemIndex;

    lane.onSegmentSelected = [] (int stem, int segment) { logNote ("Segment selected: " + smode::describeSegment (stem, segment)); };
    lane.onSegmentClicked = [this] (int stem, int segment) { clickPlay (stem, segment); };
    lane.onSegmentLoopToggled = [this] (int stem, int segment) { segmentPlayer.toggleLoop (*model, stem, segment); };
    lane.onSegmentDragOut = [this] (int stem, int segment) { waveDrag.dragSegment (*model, stem, segment); };
    lane.onMultiSegmentDragOut = [this] (int, int) { waveDrag.dragSelectedSegments (*model); };
    lane.onSegmentsChanged = [this, stemIndex] { copySegmentsToLinkedStems (stemIndex); };
    lane.onViewRangeChanged = [this, stemIndex] (double start, double end) { syncViewRange (stemIndex, start, end); };
    lane.onGridQuickAssign = [this] (int stem, double beats) { gridQuickAssignStem (stem, beats); };
    lane.onGridOffsetChanged = [this] (int stem, double seconds) { stemLanes.copyGridOffsetToLinkedLanes (stem, seconds); };
    lane.onFocusToggled = [this] (int stem) { stemLanes.toggleFocus (stem); };
    lane.onRemoveRequested = [this] (int stem) { removeStem (stem); };
    lane.onLinkToggled = [this] (int stem) { toggleLink (stem); };

    lane.onSegmentDeleted = [this] (int stem, int segment)
    {
        for (auto& sequencerLane : sequencerLanes.getAll())
            sequencerLane->followDeletedSegment (smode::stemsLinkedWith (*model, stem), segment);
    };

    lane.onMidiLearnRequested = [this] (int stem, int segment)
    {
        const auto* data = model->getStem (stem);
        midiLearnOverlay.show (stem, segment, data != nullptr ? data->name : "Stem");
    };
}

void SModePage::toggleLink (int stemIndex)
{
    pushUndo ("Link stem");

    if (std::exchange (linkAll, false))
    {
        showLinkAll (smode::colours::plain);

        for (int i = 0; i < numStems(); ++i)
            model->setLinked (i, i == stemIndex);

        logLine (utf8 ("L button pressed — LINK ALL off, individual linking: stem ") + juce::String (stemIndex));
    }
    else
    {
        model->setLinked (stemIndex, ! model->isLinked (stemIndex));
        logLine ("L button toggled stem " + juce::String (stemIndex) + " -> " + (model->isLinked (stemIndex) ? "linked" : "unlinked"));
    }

    stemLanes.refreshLinkButtons();
}

void SModePage::removeStem (int stemIndex)
{
    if (auto* lane = stemLanes.find (stemIndex))
    {
        pushUndo ("Remove stem");
        model->setMute (stemIndex, true);
        lane->refreshSoloAndMute();
        logLine ("Removed stem channel " + juce::String (stemIndex) + " (hidden + muted)");
        stemLanes.remove (stemIndex);
    }
}

//==============================================================================
void SModePage::wireSequencerLane (SequencerLaneComponent& lane)
{
    lane.onPlay = [this, &lane] (int) { lanePlayback.play (lane); };
    lane.onStop = [this] (int) { lanePlayback.stop(); };
    lane.onStemHover = [this] (int stem) { stemLanes.highlightStem (stem); };

    lane.onPreviewSegment = [this] (int stem, int segment)
    {
        silenceEverything();
        segmentPlayer.previewSegment (*model, stem, segment);
    };

    lane.onRemove = [this, &lane] (int)
    {
        if (const auto position = sequencerLanes.positionOf (lane); position >= 0)
        {
            pushUndo ("Remove lane");
            sequencerLanes.remove (position);
        }
    };

    lane.onLaneChanged = [this, &lane] (int)
    {
        sequencerLanes.invalidateRenders();
        lanePlayback.followChanged (lane);
    };
}

void SModePage::playSequencerLane (int position)
{
    if (auto* lane = sequencerLanes.find (position))
        lanePlayback.play (*lane);
}

void SModePage::playLanesChained()
{
    if (sequencerLanes.getAll().empty() || smode::findSampler() == nullptr)
        return;

    if (transportRunning)
        stopTransport();

    segmentPlayer.stopAllVoices();
    const auto arrangement = sequencerLanes.takeArrangement();

    if (const MidiMappingService::SharedBuffer chain = arrangement.chainSegments())
    {
        smode::findSampler()->playBufferDirect (chain, arrangement.sampleRate, 1.0f, false);
        logLine ("Playing " + juce::String (sequencerLanes.getAll().size()) + " lanes chained (" + juce::String (chain->getNumSamples()) + " samples)");
    }
}

void SModePage::dragSequencerAsWav()
{
    const auto arrangement = sequencerLanes.takeArrangement();

    if (auto audio = arrangement.chainSlots())
        waveDrag.writeAndDragOne ({ "KV5_Sequencer_Export", std::move (audio) }, arrangement.sampleRate, "Sequencer WAV drag ready: ");
}

} // namespace kv5
