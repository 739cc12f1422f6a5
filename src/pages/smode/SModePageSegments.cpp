#include "pages/smode/SModePage.h"

#include "pages/smode/SegmentAudio.h"
#include "pages/smode/SegmentCutting.h"

namespace kv5
{
namespace
{
    using SharedAudio = std::shared_ptr<const juce::AudioBuffer<float>>;

    struct AutoMode
    {
        const char* name;
        double beatsPerSegment; ///< 0 cuts at transients.
    };

    constexpr auto transientMode = "Auto: Transient";
    constexpr AutoMode autoModes[] { { "Auto: Beat", 1.0 }, { "Auto: Bar", 4.0 }, { "Auto: 2-Bar", 8.0 }, { transientMode, 0.0 } };

    constexpr auto transientUndoLabel = "Auto-segment transient";

    constexpr int allStemsItem = 1, firstStemItem = 10;

    /** A segment whose level a worker is to measure. */
    struct Candidate
    {
        int stemIndex, segmentIndex;
        SharedAudio audio;
        juce::Range<int> frames;
    };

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

    void replaceSegments (SModeSegmentModel& model, int stemIndex, const smode::Cuts& cuts)
    {
        model.clearSegments (stemIndex);

        for (const auto frames : cuts)
            model.addSegment (stemIndex, frames.getStart(), frames.getEnd());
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
    auto* segments = model();

    if (segments == nullptr)
        return;

    const auto tempo = smode::tempoOrDefault (segments->bpm);
    const smode::CuttingGrid grid (beatsPerSegment, tempo, gridOffsetOf (0), smode::sampleRateOf (*segments));

    if (! grid.isUsable())
        return;

    setModelTempo (tempo);
    pushUndo ("Auto-segment");

    for (int i = 0; i < numStems(); ++i)
        replaceSegments (*segments, i, grid.cut (segments->getStem (i)->audio->getNumSamples()));

    logDone ("Auto-segment: " + juce::String (beatsPerSegment) + " beats/seg at " + juce::String (tempo, 1) + " BPM");
    showGridTempo (tempo);
    followNewCuts();
}

void SModePage::autoSegmentByTransient()
{
    auto* segments = model();

    if (segments == nullptr)
        return;

    pushUndo (transientUndoLabel);
    awaitsTransients = true;
    std::map<int, SharedAudio> stems;

    for (int i = 0; i < numStems(); ++i)
    {
        if (const auto& audio = segments->getStem (i)->audio; audio->getNumSamples() > 0)
        {
            stems[i] = audio;
            segments->clearSegments (i);
        }
    }

    showBusy (autoSegmentButton);
    followNewCuts();

    using CutsByStem = std::map<int, smode::Cuts>;

    const auto findCuts = [stems, sampleRate = smode::sampleRateOf (*segments)] (const Worker::Job& job)
    {
        CutsByStem found;

        for (const auto& [stemIndex, audio] : stems)
            if (! job.shouldStop())
                found[stemIndex] = smode::cutAtTransients (*audio, sampleRate);

        return found;
    };

    analyse<CutsByStem> (segmentWorker, findCuts, [this] (const std::optional<CutsByStem>& found)
                         {
                             showIdle (autoSegmentButton, transientMode);

                             if (! std::exchange (awaitsTransients, false) || ! found)
                                 return;

                             for (const auto& [stemIndex, cuts] : *found)
                                 replaceSegments (*model(), stemIndex, cuts);

                             logDone ("Auto-segment: spectral flux transient detection (async)");
                             followNewCuts();
                         });
}

void SModePage::dropTransientsIfUndone (const juce::String& undoneLabel)
{
    if (undoneLabel != transientUndoLabel || ! std::exchange (awaitsTransients, false))
        return;

    // A redo could only bring back the stems without any cuts.
    model()->redoStack.clear();
    updateUndoUi();
}

void SModePage::gridQuickAssignStem (int stemIndex, double beatsPerSegment)
{
    auto* segments = model();

    if (segments == nullptr)
        return;

    const auto tempo = smode::tempoOrDefault (segments->bpm);
    const smode::CuttingGrid grid (beatsPerSegment, tempo, gridOffsetOf (stemIndex), smode::sampleRateOf (*segments));

    if (! grid.isUsable())
        return;

    pushUndo ("Grid quick-assign");
    const auto targets = stemsLinkedWith (stemIndex);
    smode::NoteSupply notes;

    for (const auto target : targets)
    {
        replaceSegments (*segments, target, grid.cutWithLeadIn (segments->getStem (target)->audio->getNumSamples()));
        assignNotesToAudibleSegments (*segments, target, notes);
    }

    logDone ("Grid Quick Assign: " + juce::String (beatsPerSegment) + " beats at " + juce::String (tempo, 1) + " BPM on "
             + juce::String (targets.size()) + " stems");
    showGridTempo (tempo);
    followNewCuts();
}

double SModePage::gridOffsetOf (int stemIndex) const
{
    const auto* lane = stemLane (stemIndex);
    return lane != nullptr ? lane->gridOffsetSeconds : 0.0;
}

void SModePage::clearAllSegments()
{
    if (service == nullptr)
        return;

    pushUndo ("Clear all segments");

    for (int i = 0; i < numStems(); ++i)
        model()->clearSegments (i);

    logNote ("Clear All: all segments removed");
    followNewCuts();
}

void SModePage::editAllEffects (const std::function<void (SegmentEffects&)>& edit)
{
    for (int stem = 0; stem < numStems(); ++stem)
    {
        for (int segment = 0; model()->getSegment (stem, segment) != nullptr; ++segment)
        {
            auto effects = model()->getSegmentEffects (stem, segment);
            edit (effects);
            model()->setSegmentEffects (stem, segment, effects);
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
        menu.addItem (firstStemItem + i, model()->getStem (i)->name);

    showMenu (menu, quickAssignButton, [this] (int itemId)
              {
                  std::vector<int> chosen;

                  for (int i = 0; i < numStems(); ++i)
                  {
                      const auto isExcluded = stemLane (i) != nullptr && stemLane (i)->excludedFromQuickAssign;

                      if (itemId == firstStemItem + i || (itemId == allStemsItem && ! isExcluded))
                          chosen.push_back (i);
                  }

                  quickAssign (chosen);
              });
}

void SModePage::quickAssign (const std::vector<int>& stemIndices)
{
    using Candidates = std::vector<Candidate>;
    Candidates candidates;

    for (const auto stemIndex : stemIndices)
    {
        const auto& stem = *model()->getStem (stemIndex);

        for (size_t i = 0; i < stem.segments.size(); ++i)
            candidates.push_back ({ stemIndex, (int) i, stem.audio, smode::framesInside (*stem.audio, stem.segments[i]) });
    }

    showBusy (quickAssignButton);

    const auto pickAudible = [candidates] (const Worker::Job& job)
    {
        Candidates picks;
        std::copy_if (candidates.begin(), candidates.end(), std::back_inserter (picks),
                      [&] (const Candidate& each) { return ! job.shouldStop() && smode::isAudible (*each.audio, each.frames); });
        return picks;
    };

    analyse<Candidates> (segmentWorker, pickAudible, [this] (const std::optional<Candidates>& picks)
                         {
                             showIdle (quickAssignButton, "Quick Assign");

                             if (! picks)
                                 return;

                             pushUndo ("Quick-assign MIDI notes");
                             smode::NoteSupply notes;

                             for (const auto& pick : *picks)
                                 if (! notes.isEmpty())
                                     model()->assignMidiNote (pick.stemIndex, pick.segmentIndex, notes.take());

                             logDone ("Quick Assign: " + juce::String (picks->size()) + " segments assigned");
                             repaintStemLanes();
                         });
}

void SModePage::assignLearnedNote (int stemIndex, int segmentIndex, int note)
{
    if (service == nullptr)
        return;

    pushUndo ("MIDI learn");

    for (int i = 0; i < numStems(); ++i)
        if (linkAll || i == stemIndex)
            model()->assignMidiNote (i, segmentIndex, note);

    if (linkAll)
        logDone ("MIDI Learn (LINK ALL): note=" + juce::String (note) + " assigned to seg " + juce::String (segmentIndex) + " on ALL stems");
    else
        logDone ("MIDI Learn assigned: " + smode::describeSegment (stemIndex, segmentIndex) + " note=" + juce::String (note));

    repaintStemLanes();
}

} // namespace kv5
