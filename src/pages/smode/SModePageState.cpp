#include "pages/smode/SModePage.h"

#include "core/Json.h"

namespace kv5
{
namespace
{
    constexpr TaggedLog logBinding { "[smodePage-binding] " };
    constexpr int undoStatusMs = 1200;
} // namespace

void SModePage::pushUndo (const juce::String& label)
{
    if (auto* segments = model())
        segments->pushUndoState (label);
}

juce::var SModePage::captureUiExtraState() const
{
    juce::Array<juce::var> removed;

    for (const auto stemIndex : removedStems)
        removed.add (stemIndex);

    return jsonObject ({ { "v", 1 },
                         { "gridLocked", gridLocked },
                         { "lockedBpm", lockedBpm },
                         { "gridDivision", gridDivision },
                         { "loopEnabled", loopToggle.getToggleState() },
                         { "linkAll", linkAll },
                         { "lanes", juce::var (captureLanes()) },
                         { "bpm", bpm },
                         { "removedStems", removed } });
}

void SModePage::restoreUiExtraState (const juce::var& state)
{
    if (! isJsonObject (state))
        return;

    gridLocked = state["gridLocked"];
    lockedBpm = state["lockedBpm"];
    gridDivision = state["gridDivision"];
    linkAll = state["linkAll"];

    // The model knows only the tempo at which the grid was locked.
    if (isTransposing())
        showBpm (state.getProperty ("bpm", bpm));

    showLoop (state["loopEnabled"]);
    setLook (lockButton, gridLocked ? "LOCKED" : "LOCK", gridLocked ? 0xffd47a00 : 0xff2d3d5d);
    showGridDivision();
    showLinkAll (0xff3d3d3d);
    refreshLinkButtons();

    for (auto& lane : stemLanes)
        lane->refreshSoloAndMute();

    if (const auto* lanes = state["lanes"].getArray())
        restoreLanes (*lanes);

    removedStems.clear();

    for (const auto& stemIndex : jsonElements (state["removedStems"]))
        removedStems.insert ((int) stemIndex);

    showStemLanes();
}

juce::Array<juce::var> SModePage::captureLanes() const
{
    auto states = pendingLaneStates;

    for (const auto& lane : sequencerLanes)
        states.add (lane->captureState());

    return states;
}

void SModePage::restoreLanes (const juce::Array<juce::var>& states)
{
    if (service == nullptr)
    {
        pendingLaneStates = states;
        return;
    }

    while ((int) sequencerLanes.size() > states.size())
        removeSequencerLane ((int) sequencerLanes.size() - 1);

    for (int i = 0; i < states.size(); ++i)
        if (i < (int) sequencerLanes.size() || addSequencerLane() != nullptr)
            sequencerLanes[(size_t) i]->restoreState (states[i]);
        else
            break;
}

//==============================================================================
void SModePage::stepThroughHistory (bool isUndo)
{
    auto* segments = model();

    if (segments == nullptr)
        return;

    const auto& stack = isUndo ? segments->undoStack : segments->redoStack;
    const auto label = stack.empty() ? juce::String() : stack.back().label;

    {
        // Every restored lane reports a change; playback starts again once, when the tempo is back too.
        const juce::ScopedValueSetter<bool> restartLater (restarting, true);

        if (! (isUndo ? segments->undo() : segments->redo()))
            return;

        followRestoredTempo();
    }

    if (isUndo)
        dropTransientsIfUndone (label);

    restartPlayback();
    flashUndoStatus ((isUndo ? "Undid: " : "Redid: ") + (label.isEmpty() ? "change" : label));
    bus.publish (isUndo ? "smode.undo.applied" : "smode.redo.applied", label);
}

void SModePage::followRestoredTempo()
{
    // Under the lock the restored transpositions would be overwritten.
    if (! isTransposing())
        applyBpmWithoutUndo (model()->bpm);
}

juce::String SModePage::withShortcut (const juce::String& text, int commandKey)
{
    return text + " (" + juce::KeyPress (commandKey, juce::ModifierKeys::commandModifier, 0).getTextDescription() + ")";
}

void SModePage::updateUndoUi()
{
    const auto* segments = model();
    const auto canUndo = segments != nullptr && ! segments->undoStack.empty();
    const auto canRedo = segments != nullptr && ! segments->redoStack.empty();

    undoButton.setEnabled (canUndo);
    undoButton.setTooltip (canUndo ? withShortcut ("Undo: " + segments->undoStack.back().label, 'Z') : "Nothing to undo");
    redoButton.setEnabled (canRedo);
    redoButton.setTooltip (canRedo ? withShortcut ("Redo: " + segments->redoStack.back().label, 'Y') : "Nothing to redo");
}

void SModePage::flashUndoStatus (const juce::String& text)
{
    undoStatusLabel.setText (text, juce::dontSendNotification);
    undoStatusLabel.setVisible (true);

    callWhileAliveAfter (undoStatusMs, [this]
                         {
                             undoStatusLabel.setVisible (false);
                             undoStatusLabel.setText ({}, juce::dontSendNotification);
                         });
}

//==============================================================================
void SModePage::saveLanesTo (juce::ValueTree& tree) const
{
    const auto states = captureLanes();
    tree.removeAllChildren (nullptr);
    tree.setProperty ("laneCount", states.size(), nullptr);

    for (int i = 0; i < states.size(); ++i)
        tree.appendChild ({ "lane", { { "index", i }, { "state", juce::JSON::toString (states[i], true) } } }, nullptr);

    logBinding ("saved " + juce::String (states.size()) + " lanes");
}

void SModePage::loadLanesFrom (const juce::ValueTree& tree)
{
    juce::Array<juce::var> states;

    for (const auto& child : tree)
        if (child.hasType ("lane"))
            states.add (parseJson (child["state"].toString()));

    // New lanes, so that nothing stays of what a state doesn't hold.
    restoreLanes ({});
    restoreLanes (states);
    relayout();
    logBinding ("restored " + juce::String (states.size()) + " lanes");
}

} // namespace kv5
