#include "pages/smode/SequencerLanes.h"

#include "audio/MicroFade.h"
#include "core/Json.h"
#include "core/TaggedLog.h"
#include "pages/smode/SModeColours.h"
#include "pages/smode/SegmentAudio.h"

namespace kv5::smode
{
namespace
{
    constexpr TaggedLog logLine { "[SModePage] " };
    constexpr TaggedLog logBinding { "[smodePage-binding] " };
    constexpr size_t mostLanes = 4;
} // namespace

SequencerLanes::SequencerLanes (juce::Component& parent, const PageTempo& pageTempo) : page (parent), tempo (pageTempo)
{
    arrangementDragArea.setHasContent (true);
    arrangementDragArea.onCanRender = [this] { return ! lanes.empty(); };
    wireDragArea (arrangementDragArea, nullptr);
}

void SequencerLanes::followStems (SModeSegmentModel& newModel, const juce::File& song)
{
    model = &newModel;

    if (! pendingLaneStates.isEmpty())
        restoreLanes (std::exchange (pendingLaneStates, {}));

    // Slots name their segments by index, and would fill with whatever another song has there.
    if (const auto earlierSong = std::exchange (songOfSlots, song); earlierSong != juce::File() && earlierSong != song)
        for (auto& lane : lanes)
            lane->clearAll();

    for (auto& lane : lanes)
        if ((int) lane->stemDots.size() != numStems())
            lane->setStemInfo (numStems(), colours::ofStem);

    if (lanes.empty())
        add();
}

SequencerLanes::Lane* SequencerLanes::add()
{
    if (model == nullptr || lanes.size() >= mostLanes)
        return nullptr;

    auto& lane = *lanes.emplace_back (std::make_unique<Lane> (*model, (int) lanes.size()));
    lane.setStemInfo (numStems(), colours::ofStem);
    lane.setBpm (tempoOrDefault (tempo.bpm));
    wireDragArea (lane.dragArea, &lane);
    logLine ("Added sequencer lane " + juce::String (lane.laneIndex));

    page.addAndMakeVisible (lane);
    onAdded (lane);
    relayout();
    return &lane;
}

void SequencerLanes::remove (int position)
{
    if (find (position) == nullptr)
        return;

    const auto lane = lanes.begin() + position;
    page.removeChildComponent (lane->get());
    const auto& removed = *removedLanes.emplace_back (std::move (*lane));
    lanes.erase (lane);
    callAsyncWhileAlive (alive, [this] { removedLanes.clear(); });
    logLine ("Removed sequencer lane " + juce::String (position));
    onRemoved (removed);
    relayout();
}

void SequencerLanes::relayout()
{
    page.resized();
    page.repaint();
}

void SequencerLanes::fill()
{
    if (numStems() == 0)
        return;

    if (! lanes.empty())
    {
        for (auto& lane : lanes)
            lane->shuffle();

        return;
    }

    for (int stem = 0; stem < numStems(); ++stem)
    {
        if (auto* lane = add())
        {
            for (int dot = 0; dot < numStems(); ++dot)
                lane->setStemDotActive (dot, dot == stem);

            lane->shuffle();
        }
    }
}

SequencerLanes::Lane* SequencerLanes::find (int position) const
{
    return juce::isPositiveAndBelow (position, lanes.size()) ? lanes[(size_t) position].get() : nullptr;
}

int SequencerLanes::positionOf (const Lane& lane) const
{
    const auto found = std::find_if (lanes.begin(), lanes.end(), [&] (const auto& each) { return each.get() == &lane; });
    return found != lanes.end() ? (int) (found - lanes.begin()) : -1;
}

int SequencerLanes::numStems() const
{
    return model != nullptr ? (int) model->stems.size() : 0;
}

//==============================================================================
juce::Array<juce::var> SequencerLanes::captureLanes() const
{
    auto states = pendingLaneStates;

    for (const auto& lane : lanes)
        states.add (lane->captureState());

    return states;
}

void SequencerLanes::restoreLanes (const juce::Array<juce::var>& states)
{
    if (model == nullptr)
    {
        pendingLaneStates = states;
        return;
    }

    while ((int) lanes.size() > states.size())
        remove ((int) lanes.size() - 1);

    for (int i = 0; i < states.size(); ++i)
        if (i < (int) lanes.size() || add() != nullptr)
            lanes[(size_t) i]->restoreState (states[i]);
        else
            break;
}

void SequencerLanes::saveLanesTo (juce::ValueTree& tree) const
{
    const auto states = captureLanes();
    tree.removeAllChildren (nullptr);
    tree.setProperty ("laneCount", states.size(), nullptr);
    tree.setProperty ("song", songOfSlots.getFullPathName(), nullptr);

    for (int i = 0; i < states.size(); ++i)
        tree.appendChild ({ "lane", { { "index", i }, { "state", juce::JSON::toString (states[i], true) } } }, nullptr);

    logBinding ("saved " + juce::String (states.size()) + " lanes");
}

void SequencerLanes::loadLanesFrom (const juce::ValueTree& tree)
{
    juce::Array<juce::var> states;

    for (const auto& child : tree)
        if (child.hasType ("lane"))
            states.add (parseJson (child["state"].toString()));

    // Earlier versions didn't store it: then it is the one that comes next.
    const auto song = tree["song"].toString();
    songOfSlots = juce::File::isAbsolutePath (song) ? juce::File (song) : juce::File();

    // New lanes, so that nothing stays of what a state doesn't hold.
    restoreLanes ({});
    restoreLanes (states);
    logBinding ("restored " + juce::String (states.size()) + " lanes");
}

//==============================================================================
Arrangement SequencerLanes::takeArrangement (const Lane* onlyLane) const
{
    Arrangement arrangement;

    if (model == nullptr)
        return arrangement;

    arrangement.sampleRate = sampleRateOf (*model);
    arrangement.bpm = tempoOrDefault (tempo.bpm);
    arrangement.fadeFrames = microFadeFrames (arrangement.sampleRate);

    for (const auto& lane : lanes)
        if (onlyLane == nullptr || onlyLane == lane.get())
            arrangement.lanes.emplace_back (*model, lane->slots, lane->numBars, lane->muted && onlyLane == nullptr);

    return arrangement;
}

void SequencerLanes::wireDragArea (WaveDragArea& area, const Lane* onlyLane)
{
    // Needs no lock: an area never prepares a render while it runs one.
    const auto prepared = std::make_shared<Arrangement>();

    area.onBeforeRender = [this, prepared, onlyLane] { *prepared = takeArrangement (onlyLane); };
    area.onRenderPattern = [this, prepared, onlyLane] (double& sampleRate, std::function<void (float)> progress)
    {
        const auto arrangement = juce::MessageManager::existsAndIsCurrentThread() ? takeArrangement (onlyLane) : std::exchange (*prepared, {});
        sampleRate = arrangement.sampleRate;
        return arrangement.mixForDrag (progress);
    };
}

void SequencerLanes::invalidateRenders()
{
    const auto invalidate = [] (WaveDragArea& area)
    {
        if (area.isReadyToDrag())
            area.invalidate();
    };

    invalidate (arrangementDragArea);

    for (auto& lane : lanes)
        invalidate (lane->dragArea);
}

} // namespace kv5::smode
