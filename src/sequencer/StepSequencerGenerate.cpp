#include "sequencer/StepSequencerComponent.h"

#include "patterns/UserPatternDatabase.h"
#include "sequencer/library/PatternLibraryDialog.h"
#include "sequencer/SetChannels.h"

namespace kv5
{

void StepSequencerComponent::generatePattern()
{
    logLine ("=== GENERATE ALL CHANNELS ===");
    logLine ("  Genre: " + generator_.selectedGenre_);
    logLine ("  Current rows: " + juce::String (getNumRows()));

    if (generator_.addRowsForLearnedChannels (grid_))
        rowsChanged();

    auto numGenerated = 0;

    for (int row = 0; row < getNumRows(); ++row)
        if (generator_.generateRow (grid_, row, getRowCategory (row)))
            ++numGenerated;

    cellsChanged();
    logLine ("=== GENERATE COMPLETE ===");
    logLine ("  Generated " + juce::String (numGenerated) + " channels");
}

void StepSequencerComponent::onChannelGenerate (int row)
{
    logLine ("=== onChannelGenerate START ===");
    logLine ("  targetRow: " + juce::String (row));
    logLine ("  genre guide: " + generator_.selectedGenre_);

    if (! grid_.hasRow (row))
        return logLine ("Invalid row index: " + juce::String (row));

    const auto category = grid_[row].category;
    logLine ("  category: " + juce::String ((int) category));

    if (patternLoader_.isLoaded())
        return generateChannel (row, category);

    logLine ("Async loading pattern database for generation...");
    loadPatternDatabaseAsync ([this, row, category] { generateChannel (row, category); });
}

void StepSequencerComponent::generateChannel (int row, DrumCategory category)
{
    if (! patternLoader_.isLoaded())
    {
        logLine ("RhythmicPatternDatabase not available, using fallback generator");
        return generateForCategory (category);
    }

    if (grid_.hasRow (row) && generator_.generateRow (grid_, row, category))
        cellsChanged();

    logLine ("=== onChannelGenerate END ===");
}

void StepSequencerComponent::generateForCategory (DrumCategory category)
{
    logLine ("=== GENERATE FOR CATEGORY ===");
    logLine ("Category: " + juce::String ((int) category));

    if (generator_.generateForCategory (grid_, category))
        cellsChanged();
}

void StepSequencerComponent::onBarGenerate (int beatIndex, BarPatternGenerator::Mode mode)
{
    const auto firstStep = beatIndex * SequencerGeometry::stepsPerBeat;

    logLine ("=== onBeatGenerate START ===");
    logLine ("  beatIndex: " + juce::String (beatIndex));
    logLine ("  mode: " + juce::String (BarPatternGenerator::modeToString (mode)));
    logLine ("  gridSize: " + juce::String (getNumSteps()));
    logLine ("  startStep: " + juce::String (firstStep));

    if (! juce::isPositiveAndBelow (firstStep, getNumSteps()))
        return logLine ("Beat index out of range");

    generator_.generateBeat (grid_, beatIndex, mode);
    cellsChanged();
    logLine ("=== onBeatGenerate END ===");
}

//==============================================================================
void StepSequencerComponent::clearUnlockedRows()
{
    logLine ("Clearing unlocked rows");

    for (auto& row : grid_.rows)
        if (! row.locked)
            row.overwrite (StepRow ((size_t) row.getNumSteps()));

    cellsChanged();
}

void StepSequencerComponent::populateTracks()
{
    logLine ("=== POPULATE TRACKS ===");

    if (! onRequestSampleForCategory)
        return logLine ("No sample provider callback set - cannot populate");

    if (grid_.rows.empty())
        return logLine ("No rows to populate");

    auto numPopulated = 0, numLocked = 0;

    for (int row = 0; row < getNumRows(); ++row)
    {
        const juce::String categoryName = DrumMapping::getCategoryName (getRowCategory (row));

        if (isRowLocked (row))
        {
            logLine ("Row " + juce::String (row) + " is LOCKED - skipping");
            ++numLocked;
        }
        else if (const auto file = onRequestSampleForCategory (getRowCategory (row)); file.existsAsFile())
        {
            setRowSample (row, file);
            logLine ("Row " + juce::String (row) + " (" + categoryName + ") -> " + file.getFileName());
            ++numPopulated;
        }
        else
        {
            logLine ("No sample found for category: " + categoryName);
        }
    }

    logLine ("Populate complete: " + juce::String (numPopulated) + " populated, " + juce::String (numLocked) + " locked (skipped)");

    if (numPopulated > 0)
        pushPattern();
}

//==============================================================================
void StepSequencerComponent::openPatternLibraryDialog()
{
    logLine ("=== OPEN PATTERN LIBRARY DIALOG ===");

    if (patternLoader_.isLoaded())
        return showPatternLibrary();

    logLine ("Async loading pattern database (first use)...");
    loadPatternDatabaseAsync ([this]
                              {
                                  logLine ("Database loaded, now opening dialog");
                                  showPatternLibrary();
                              });
}

void StepSequencerComponent::showPatternLibrary()
{
    // The dialog runs a message loop of its own, during which the editor may go.
    const SafePointer editor (this);

    // The library plays its patterns at a tempo of its own, and nobody could stop the beat behind it.
    const auto wasPlaying = isPlaying();
    stopPlayback();

    const auto findSample = [editor] (DrumCategory category) { return editor != nullptr ? editor->getFileForCategory (category) : juce::File(); };
    const auto set = PatternLibraryDialog::showDialog (this, generator_.selectedGenre_, findSample, generator_.variationAmount_);

    if (editor == nullptr)
        return;

    if (set != nullptr)
    {
        logLine ("Pattern selected: " + juce::String (set->name));
        applyPatternSet (*set);
    }
    else
    {
        logLine ("Pattern dialog cancelled");
    }

    if (wasPlaying)
        startPlayback();
}

std::vector<int> StepSequencerComponent::applyPatternSet (const PatternSet& set)
{
    logLine ("=== APPLY PATTERN SET ===");
    logLine ("  Name: " + juce::String (set.name));
    logLine ("  Genre: " + juce::String (set.genre));
    logLine ("  Grid size: " + juce::String (set.gridSize));
    logLine ("  Base patterns: " + juce::String (set.basePatterns.size()));
    logLine ("  Subcategory patterns: " + juce::String (set.subcategoryPatterns.size()));
    generator_.selectedGenre_ = set.genre;
    std::vector<int> writtenRows;

    try
    {
        writtenRows = writeSet (set, grid_);
        logLine ("=== APPLY PATTERN SET END ===");
    }
    catch (const std::exception& error)
    {
        logLine ("ERROR in applyPatternSet: " + juce::String::fromUTF8 (error.what()));
    }

    gridReplaced(); // also after an error, with what was written before it
    return writtenRows;
}

void StepSequencerComponent::applyFlexiblePattern (const FlexiblePatternSet& set)
{
    logLine ("=== APPLYING FLEXIBLE PATTERN ===");
    logLine ("Pattern: " + set.name);
    logLine ("Genre: " + set.genre);
    logLine ("Tempo: " + juce::String (set.tempoBpm) + " BPM");
    logLine ("Tracks: " + juce::String (set.tracks.size()));

    grid_.setTempo (set.tempoBpm);
    grid_.rows.clear();

    for (const auto& track : set.tracks)
    {
        grid_.rows.push_back (SequencerRow::fromTrack (track, getNumSteps()));
        logLine ("Added track: " + track.name + " (MIDI " + juce::String (track.midiNote) + ", " + DrumMapping::getCategoryName (track.category) + ")");
    }

    showTempo (1);
    gridReplaced();
    logLine ("Flexible pattern applied: " + juce::String (getNumRows()) + " rows");
}

//==============================================================================
void StepSequencerComponent::learnCurrentRowPattern()
{
    logLine ("=== LEARN PATTERN ===");

    if (grid_.rows.empty())
        return logLine ("No rows to learn from");

    if (isSequenceEmpty())
        return logLine ("No active patterns to learn");

    auto& store = UserPatternDatabase::getInstance();
    const auto numLearned = generator_.learn (grid_, store);

    if (store.save())
        showMessage (juce::MessageBoxIconType::InfoIcon, "Pattern Learned",
                     juce::String (numLearned) + " pattern(s) saved to your library for " + generator_.getLearnedGenre());
    else
        showMessage (juce::MessageBoxIconType::WarningIcon, "Pattern Not Saved", "Could not write " + store.getDatabaseFile().getFullPathName());
}

} // namespace kv5
