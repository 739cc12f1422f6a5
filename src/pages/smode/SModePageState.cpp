#include "pages/smode/SModePage.h"

#include "core/Json.h"

namespace kv5
{
namespace
{
    constexpr int undoStatusMs = 1200;
} // namespace

void SModePage::pushUndo (const juce::String& label)
{
    if (model != nullptr)
        model->pushUndoState (label);
}

juce::var SModePage::captureUiExtraState() const
{
    juce::Array<juce::var> removed;

    for (const auto stemIndex : stemLanes.getRemoved())
        removed.add (stemIndex);

    return jsonObject ({ { "v", 1 },
                         { "gridLocked", tempo.gridLocked },
                         { "lockedBpm", tempo.lockedBpm },
                         { "gridDivision", gridDivision },
                         { "loopEnabled", loopToggle.getToggleState() },
                         { "linkAll", linkAll },
                         { "lanes", juce::var (sequencerLanes.captureLanes()) },
                         { "bpm", tempo.bpm },
                         { "removedStems", removed } });
}

void SModePage::restoreUiExtraState (const juce::var& state)
{
    if (! isJsonObject (state))
        return;

    tempo.gridLocked = state["gridLocked"];
    tempo.lockedBpm = state["lockedBpm"];
    gridDivision = state["gridDivision"];
    linkAll = state["linkAll"];

    // One that was set under the lock differs from the model's, also when the lock is open again. The song's own may have been found since.
    const double pageBpm = state["bpm"];
    showBpm (pageBpm > 0.0 ? pageBpm : model->bpm);

    showLoop (state["loopEnabled"]);
    setLook (lockButton, tempo.gridLocked ? "LOCKED" : "LOCK", tempo.gridLocked ? 0xffd47a00 : 0xff2d3d5d);
    showGridDivision();
    showLinkAll (0xff3d3d3d);
    stemLanes.refreshLinkButtons();

    for (auto& lane : stemLanes.getAll())
        lane->refreshSoloAndMute();

    if (const auto* lanes = state["lanes"].getArray())
        sequencerLanes.restoreLanes (*lanes);

    std::set<int> removed;

    for (const auto& stemIndex : jsonElements (state["removedStems"]))
        removed.insert ((int) stemIndex);

    stemLanes.setRemoved (removed);
}

//==============================================================================
void SModePage::stepThroughHistory (bool isUndo)
{
    if (model == nullptr)
        return;

    const auto& stack = isUndo ? model->undoStack : model->redoStack;
    const auto label = stack.empty() ? juce::String() : stack.back().label;

    {
        // Every restored lane reports a change; playback starts again once, when the tempo is back too.
        const auto hold = lanePlayback.holdRestarts();

        if (! (isUndo ? model->undo() : model->redo()))
            return;

        showGridTempo (model->bpm);
    }

    if (isUndo)
        dropTransientsIfUndone (label);

    lanePlayback.restartPlayback();
    flashUndoStatus ((isUndo ? "Undid: " : "Redid: ") + (label.isEmpty() ? "change" : label));
    bus.publish (isUndo ? "smode.undo.applied" : "smode.redo.applied", label);
}

juce::String SModePage::withShortcut (const juce::String& text, int commandKey)
{
    return text + " (" + juce::KeyPress (commandKey, juce::ModifierKeys::commandModifier, 0).getTextDescription() + ")";
}

void SModePage::updateUndoUi()
{
    const auto canUndo = model != nullptr && ! model->undoStack.empty();
    const auto canRedo = model != nullptr && ! model->redoStack.empty();

    undoButton.setEnabled (canUndo);
    undoButton.setTooltip (canUndo ? withShortcut ("Undo: " + model->undoStack.back().label, 'Z') : "Nothing to undo");
    redoButton.setEnabled (canRedo);
    redoButton.setTooltip (canRedo ? withShortcut ("Redo: " + model->redoStack.back().label, 'Y') : "Nothing to redo");
}

void SModePage::flashUndoStatus (const juce::String& text)
{
    undoStatusLabel.setText (text, juce::dontSendNotification);
    undoStatusLabel.setVisible (true);

    juce::Timer::callAfterDelay (undoStatusMs, [label = SafePointer (&undoStatusLabel)]
                                 {
                                     if (label != nullptr)
                                     {
                                         label->setVisible (false);
                                         label->setText ({}, juce::dontSendNotification);
                                     }
                                 });
}

} // namespace kv5
