#include "pages/smode/SModePage.h"

#include "pages/smode/SegmentAudio.h"
#include "pages/smode/SegmentCutting.h"

namespace kv5
{
namespace
{
    struct AutoMode
    {
        const char* name;
        double beatsPerSegment; ///< 0 cuts at transients.
    };

    constexpr auto transientMode = "Auto: Transient";
    constexpr AutoMode autoModes[] { { "Auto: Beat", 1.0 }, { "Auto: Bar", 4.0 }, { "Auto: 2-Bar", 8.0 }, { transientMode, 0.0 } };

    constexpr auto transientUndoLabel = "Auto-segment transient";

    constexpr int allStemsItem = 1, firstStemItem = 10;

    void showBusy (juce::Button& button)
    {
        button.setButtonText ("Analyzing...");
        button.setEnabled (false);
    }

    void showIdle (juce::Button& button, const juce::String& text)
    {
        button.setButtonText (text);
        button.setEnabled (true);
    }

    void addSegments (SModeSegmentModel& model, int stemIndex, const smode::Cuts& cuts)
    {
        for (const auto frames : cuts)
            model.addSegment (stemIndex, frames.getStart(), frames.getEnd());
    }

    void replaceSegments (SModeSegmentModel& model, int stemIndex, const smode::Cuts& cuts)
    {
        model.clearSegments (stemIndex);
        addSegments (model, stemIndex, cuts);
    }

    void assignNotesToAudibleSegments (SModeSegmentModel& model, int stemIndex, smode::NoteSupply& notes)
    {
        const auto& stem = *model.getStem (stemIndex);

        for (size_t i = 0; i < stem.segments.size() && ! notes.isEmpty(); ++i)
            if (smode::isAudible (*stem.audio, smode::framesInside (*stem.audio, stem.segments[i])))
                model.assignMidiNote (stemIndex, (int) i, notes.take());
    }
} // namespace

void SModePage::autoSegment()
{
    const auto* mode = std::find_if (std::begin (autoModes), std::end (autoModes),
                                     [this] (const AutoMode& each) { return autoSegmentButton.getButtonText() == each.name; });

    if (mode == std::end (autoModes))
        return;

    if (mode->beatsPerSegment > 0.0)
        autoSegmentByDivision (mode->beatsPerSegment);
    else
        autoSegmentByTransient();
}

void SModePage::showAutoSegmentMenu()
{
    juce::PopupMenu menu;

    for (const auto& mode : autoModes)
        menu.addItem (menu.getNumItems() + 1, mode.name, true, autoSegmentButton.getButtonText() == mode.name);

    showMenu (menu, autoSegmentButton, [this] (int itemId) { autoSegmentButton.setButtonText (autoModes[itemId - 1].name); });
}

void SModePage::autoSegmentByDivision (double beatsPerSegment)
{
    if (model == nullptr)
        return;

    const auto gridBpm = smode::tempoOrDefault (model->bpm);
    smode::CuttingGrid grid (beatsPerSegment, gridBpm, stemLanes.gridOffsetOf (0), smode::sampleRateOf (*model));

    if (! grid.isUsable())
        return;

    setModelTempo (gridBpm);
    pushUndo ("Auto-segment");

    // The user moves the grid to where in the song the cuts shall begin. Otherwise nothing of it may be lost.
    const auto beginsAtOffset = stemLanes.isGridMoved (0) && stemLanes.gridOffsetOf (0) >= 0.0;

    if (! beginsAtOffset)
        grid.reachBack();

    for (int i = 0; i < numStems(); ++i)
    {
        const auto numFrames = model->getStem (i)->audio->getNumSamples();
        replaceSegments (*model, i, beginsAtOffset ? grid.cut (numFrames) : grid.cutWithLeadIn (numFrames));
    }

    logDone ("Auto-segment: " + juce::String (beatsPerSegment) + " beats/seg at " + juce::String (gridBpm, 1) + " BPM");
    showGridTempo (gridBpm);
    followNewCuts();
}

void SModePage::autoSegmentByTransient()
{
    if (model == nullptr)
        return;

    pushUndo (transientUndoLabel);
    awaitsTransients = true;
    showBusy (autoSegmentButton);

    stemAnalysis.findCuts (*model, [this] (const std::optional<smode::StemAnalysis::CutsOfStems>& found)
                           {
                               showIdle (autoSegmentButton, transientMode);

                               if (! std::exchange (awaitsTransients, false) || ! found)
                                   return;

                               // To those that the user has drawn meanwhile.
                               for (size_t i = 0; i < found->size(); ++i)
                                   addSegments (*model, (int) i, found->at (i));

                               logDone ("Auto-segment: spectral flux transient detection (async)");
                               followNewCuts();
                           });

    for (int i = 0; i < numStems(); ++i)
        if (model->getStem (i)->audio->getNumSamples() > 0)
            model->clearSegments (i);

    followNewCuts();
}

void SModePage::dropTransientsIfUndone (const juce::String& undoneLabel)
{
    if (undoneLabel != transientUndoLabel || ! std::exchange (awaitsTransients, false))
        return;

    // A redo could only bring back the stems without any cuts.
    model->redoStack.clear();
    updateUndoUi();
}

void SModePage::gridQuickAssignStem (int stemIndex, double beatsPerSegment)
{
    if (model == nullptr)
        return;

    const auto gridBpm = smode::tempoOrDefault (model->bpm);
    smode::CuttingGrid grid (beatsPerSegment, gridBpm, stemLanes.gridOffsetOf (stemIndex), smode::sampleRateOf (*model));

    if (! grid.isUsable())
        return;

    if (! stemLanes.isGridMoved (stemIndex))
        grid.reachBack();

    pushUndo ("Grid quick-assign");
    const auto targets = smode::stemsLinkedWith (*model, stemIndex);
    smode::NoteSupply notes;

    for (const auto target : targets)
    {
        replaceSegments (*model, target, grid.cutWithLeadIn (model->getStem (target)->audio->getNumSamples()));
        assignNotesToAudibleSegments (*model, target, notes);
    }

    logDone ("Grid Quick Assign: " + juce::String (beatsPerSegment) + " beats at " + juce::String (gridBpm, 1) + " BPM on "
             + juce::String (targets.size()) + " stems");
    showGridTempo (gridBpm);
    followNewCuts();
}

void SModePage::clearAllSegments()
{
    if (model == nullptr)
        return;

    pushUndo ("Clear all segments");

    for (int i = 0; i < numStems(); ++i)
        model->clearSegments (i);

    logNote ("Clear All: all segments removed");
    followNewCuts();
}

void SModePage::copySegmentsToLinkedStems (int stemIndex)
{
    const auto* source = model->getStem (stemIndex);

    if (source == nullptr)
        return;

    for (const auto target : smode::stemsLinkedWith (*model, stemIndex))
    {
        if (target == stemIndex)
            continue;

        model->clearSegments (target);

        for (const auto& segment : source->segments)
            if (const auto added = model->addSegment (target, segment.startSample, segment.endSample); segment.midiNote >= 0)
                model->assignMidiNote (target, added, segment.midiNote);
    }

    followNewCuts();
}

/** Whatever changes the cuts ends with this. */
void SModePage::followNewCuts()
{
    sequencerLanes.invalidateRenders();
    lanePlayback.followNewCuts();
    repaint();
}

void SModePage::editAllEffects (const std::function<void (SegmentEffects&)>& edit)
{
    for (int stem = 0; stem < numStems(); ++stem)
    {
        for (int segment = 0; model->getSegment (stem, segment) != nullptr; ++segment)
        {
            auto effects = model->getSegmentEffects (stem, segment);
            edit (effects);
            model->setSegmentEffects (stem, segment, effects);
        }
    }
}

//==============================================================================
void SModePage::showQuickAssignMenu()
{
    if (numStems() == 0)
        return;

    juce::PopupMenu menu;
    menu.addItem (allStemsItem, "All Stems");
    menu.addSeparator();

    for (int i = 0; i < numStems(); ++i)
        menu.addItem (firstStemItem + i, model->getStem (i)->name);

    showMenu (menu, quickAssignButton, [this] (int itemId)
              {
                  std::vector<int> chosen;

                  for (int i = 0; i < numStems(); ++i)
                  {
                      const auto* lane = stemLanes.find (i);
                      const auto isExcluded = lane != nullptr && lane->excludedFromQuickAssign;

                      if (itemId == firstStemItem + i || (itemId == allStemsItem && ! isExcluded))
                          chosen.push_back (i);
                  }

                  quickAssign (chosen);
              });
}

void SModePage::quickAssign (const std::vector<int>& stemIndices)
{
    showBusy (quickAssignButton);

    stemAnalysis.findAudible (*model, stemIndices, [this] (const std::optional<smode::StemAnalysis::SegmentPlaces>& picks)
                              {
                                  showIdle (quickAssignButton, "Quick Assign");

                                  if (! picks)
                                      return;

                                  pushUndo ("Quick-assign MIDI notes");
                                  smode::NoteSupply notes;

                                  for (const auto& [stemIndex, segmentIndex] : *picks)
                                      if (! notes.isEmpty())
                                          model->assignMidiNote (stemIndex, segmentIndex, notes.take());

                                  logDone ("Quick Assign: " + juce::String (picks->size()) + " segments assigned");
                                  stemLanes.repaint();
                              });
}

/** Clicks and learned notes go to all stems or to one. */
std::vector<int> SModePage::allOrOnly (int stemIndex) const
{
    return linkAll ? model->getLinkedStems() : std::vector { stemIndex };
}

void SModePage::assignLearnedNote (int stemIndex, int segmentIndex, int note)
{
    if (model == nullptr)
        return;

    pushUndo ("MIDI learn");

    for (const auto stem : allOrOnly (stemIndex))
        model->assignMidiNote (stem, segmentIndex, note);

    if (linkAll)
        logDone ("MIDI Learn (LINK ALL): note=" + juce::String (note) + " assigned to seg " + juce::String (segmentIndex) + " on ALL stems");
    else
        logDone ("MIDI Learn assigned: " + smode::describeSegment (stemIndex, segmentIndex) + " note=" + juce::String (note));

    stemLanes.repaint();
}

} // namespace kv5
