#include "pages/smode/SModePage.h"

#include "core/Text.h"
#include "pages/smode/SModeColours.h"
#include "pages/smode/SegmentAudio.h"

namespace kv5
{

void SModePage::wireStemLane (StemWaveformComponent& lane, int stemIndex)
{
    lane.onSegmentSelected = [] (int stem, int segment) { logNote ("Segment selected: " + smode::describeSegment (stem, segment)); };
    lane.onSegmentClicked = [this] (int stem, int segment) { clickPlay (stem, segment); };
    lane.onSegmentLoopToggled = [this] (int stem, int segment) { toggleLoop (stem, segment); };
    lane.onSegmentDragOut = [this] (int stem, int segment) { dragSegment (stem, segment); };
    lane.onMultiSegmentDragOut = [this] (int, int) { dragSelectedSegments(); };
    lane.onSegmentsChanged = [this, stemIndex] { copySegmentsToLinkedStems (stemIndex); };
    lane.onViewRangeChanged = [this, stemIndex] (double start, double end) { syncViewRange (stemIndex, start, end); };
    lane.onGridQuickAssign = [this] (int stem, double beats) { gridQuickAssignStem (stem, beats); };
    lane.onGridOffsetChanged = [this] (int stem, double seconds) { copyGridOffsetToLinkedLanes (stem, seconds); };
    lane.onFocusToggled = [this] (int stem) { toggleFocus (stem); };
    lane.onRemoveRequested = [this] (int stem) { removeStem (stem); };
    lane.onLinkToggled = [this] (int stem) { toggleLink (stem); };

    lane.onSegmentDeleted = [this] (int stem, int segment)
    {
        for (auto& sequencerLane : sequencerLanes)
            sequencerLane->followDeletedSegment (stemsLinkedWith (stem), segment);
    };

    lane.onMidiLearnRequested = [this] (int stem, int segment)
    {
        const auto* data = model()->getStem (stem);
        midiLearnOverlay.show (stem, segment, data != nullptr ? data->name : "Stem");
    };
}

//==============================================================================
/** In their order, the stem itself among them. */
std::vector<int> SModePage::stemsLinkedWith (int stemIndex) const
{
    std::vector<int> linked;

    for (int i = 0; i < numStems(); ++i)
        if (linkAll || i == stemIndex || (model()->isLinked (stemIndex) && model()->isLinked (i)))
            linked.push_back (i);

    return linked;
}

/** Without the stem's own. */
std::vector<StemWaveformComponent*> SModePage::lanesFollowing (int stemIndex) const
{
    std::vector<StemWaveformComponent*> lanes;

    for (const auto linked : stemsLinkedWith (stemIndex))
        if (linked != stemIndex && stemLane (linked) != nullptr)
            lanes.push_back (stemLane (linked));

    return lanes;
}

void SModePage::syncViewRange (int stemIndex, double startSeconds, double endSeconds)
{
    for (auto* lane : lanesFollowing (stemIndex))
    {
        lane->gridOffsetSeconds = gridOffsetOf (stemIndex);
        lane->setViewRange (startSeconds, endSeconds);
    }

    // The ruler shows the first lane's view.
    repaint (rulerBounds.withBottom (stemLanesBottom()));
}

void SModePage::copyGridOffsetToLinkedLanes (int stemIndex, double offsetSeconds)
{
    for (auto* lane : lanesFollowing (stemIndex))
    {
        lane->gridOffsetSeconds = offsetSeconds;
        lane->repaint();
    }
}

void SModePage::copySegmentsToLinkedStems (int stemIndex)
{
    auto& segments = *model();
    const auto* source = segments.getStem (stemIndex);

    if (source == nullptr)
        return;

    for (const auto target : stemsLinkedWith (stemIndex))
    {
        if (target == stemIndex)
            continue;

        segments.clearSegments (target);

        for (const auto& segment : source->segments)
            if (const auto added = segments.addSegment (target, segment.startSample, segment.endSample); segment.midiNote >= 0)
                segments.assignMidiNote (target, added, segment.midiNote);
    }

    followNewCuts();
}

//==============================================================================
void SModePage::toggleLink (int stemIndex)
{
    auto& segments = *model();
    pushUndo ("Link stem");

    if (std::exchange (linkAll, false))
    {
        showLinkAll (smode::colours::plain);

        for (int i = 0; i < numStems(); ++i)
            segments.setLinked (i, i == stemIndex);

        logLine (utf8 ("L button pressed — LINK ALL off, individual linking: stem ") + juce::String (stemIndex));
    }
    else
    {
        segments.setLinked (stemIndex, ! segments.isLinked (stemIndex));
        logLine ("L button toggled stem " + juce::String (stemIndex) + " -> " + (segments.isLinked (stemIndex) ? "linked" : "unlinked"));
    }

    refreshLinkButtons();
}

void SModePage::refreshLinkButtons()
{
    for (auto& lane : stemLanes)
        lane->refreshLinkButton();
}

void SModePage::toggleFocus (int stemIndex)
{
    const auto focuses = stemIndex != focusedStem;
    focusedStem = focuses ? stemIndex : -1;
    logLine (focuses ? "Focused on stem " + juce::String (stemIndex) : utf8 ("Unfocused — showing all non-removed stems"));
    showStemLanes();
}

void SModePage::removeStem (int stemIndex)
{
    if (auto* lane = stemLane (stemIndex))
    {
        pushUndo ("Remove stem");
        removedStems.insert (stemIndex);
        model()->setMute (stemIndex, true);
        lane->refreshSoloAndMute();
        logLine ("Removed stem channel " + juce::String (stemIndex) + " (hidden + muted)");
    }

    showStemLanes();
}

/** A removed stem can't keep the focus: no lane would be left. */
void SModePage::showStemLanes()
{
    if (removedStems.count (focusedStem) > 0)
        focusedStem = -1;

    for (auto& lane : stemLanes)
        lane->setVisible (focusedStem >= 0 ? lane->stemIndex == focusedStem : removedStems.count (lane->stemIndex) == 0);

    relayout();
}

} // namespace kv5
