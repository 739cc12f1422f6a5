#include "sequencer/StepSequencerComponent.h"

#include "patterns/RhythmicPatternDatabase.h"
#include "patterns/ShippedFiles.h"
#include "patterns/UserPatternDatabase.h"
#include "sequencer/library/PatternLibraryDialog.h"
#include "sequencer/SetChannels.h"

namespace kv5
{
namespace
{
    juce::String describeContents (const RhythmicPatternDatabase& database)
    {
        return juce::String (database.getTotalPatternCount()) + " patterns, " + juce::String (database.getGenres().size()) + " genres";
    }

    void takeLibrarySteps (SequencerRow& row, const StepRow& steps)
    {
        row.overwrite (steps);

        for (int step = 0; step < row.getNumSteps(); ++step)
            row.removeRoll (step);
    }
} // namespace

void StepSequencerComponent::initializeRhythmicPatternDatabase()
{
    logLine ("=== initializeRhythmicPatternDatabase START ===");
    auto& database = RhythmicPatternDatabase::getInstance();

    if (database.isLoaded())
        return logLine ("RhythmicPatternDatabase already loaded");

    auto file = findShippedFile (ShippedFiles::patternsWithRolls);

    if (file == juce::File())
    {
        logLine ("patterns_with_rolls.json not found, trying patterns_rhythmic.json");
        file = findShippedFile (ShippedFiles::legacyPatterns);
    }

    if (file == juce::File())
    {
        logLine ("WARNING: No pattern database found");
        return logLine ("  Searched: exe dir, CWD, parent dirs, Application Support, VST3 Resources");
    }

    logLine ("Loading RhythmicPatternDatabase from: " + file.getFullPathName());

    if (database.loadFromFile (file))
    {
        logLine ("RhythmicPatternDatabase loaded: " + describeContents (database));
        addLatinPatterns();
    }
    else
    {
        logLine ("ERROR: Failed to load RhythmicPatternDatabase");
    }

    logLine ("=== initializeRhythmicPatternDatabase END ===");
}

void StepSequencerComponent::addLatinPatterns()
{
    auto& database = RhythmicPatternDatabase::getInstance();
    const auto file = findShippedFile (ShippedFiles::latinPatterns);

    if (file == juce::File())
        return logLine ("latin_patterns.json not found, skipping Latin genres");

    logLine ("Loading additional Latin patterns from: " + file.getFullPathName());

    if (database.loadAdditionalFile (file))
        logLine ("Latin patterns added. Total now: " + describeContents (database));
}

void StepSequencerComponent::loadPatternDatabaseAsync (std::function<void()> onComplete)
{
    logLine ("=== loadPatternDatabaseAsync START ===");

    if (rhythmicDbLoaded_)
    {
        logLine ("Database already loaded, calling callback immediately");
        return juce::NullCheckedInvocation::invoke (onComplete);
    }

    if (std::exchange (rhythmicDbLoading_, true))
        return logLine ("Database already loading, ignoring request");

    if (isShowing())
    {
        loadingWindow_ = std::make_unique<juce::AlertWindow> ("Loading", juce::String(), juce::MessageBoxIconType::NoIcon);
        loadingWindow_->addProgressBarComponent (unknownProgress_);
        loadingWindow_->setEscapeKeyCancels (false);
        loadingWindow_->enterModalState();
    }

    // The answer is a job of its own, so that it also comes after a load that throws.
    databaseLoader_.add ([] (const Worker::Job&) { initializeRhythmicPatternDatabase(); });
    databaseLoader_.add ([this, onComplete] (const Worker::Job& job) { job.post ([this, onComplete] { finishLoading (onComplete); }); });
    logLine ("=== loadPatternDatabaseAsync END (loading in background) ===");
}

void StepSequencerComponent::finishLoading (const std::function<void()>& onComplete)
{
    loadingWindow_.reset();
    rhythmicDbLoading_ = false;
    rhythmicDbLoaded_ = RhythmicPatternDatabase::getInstance().isLoaded();
    logLine (juce::String ("Async database load complete, rhythmicDbLoaded_=") + (rhythmicDbLoaded_ ? "true" : "false"));
    juce::NullCheckedInvocation::invoke (onComplete);
}

//==============================================================================
void StepSequencerComponent::openPatternLibraryDialog()
{
    logLine ("=== OPEN PATTERN LIBRARY DIALOG ===");

    if (rhythmicDbLoaded_)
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
    const auto findSample = [editor] (DrumCategory category) { return editor != nullptr ? editor->getFileForCategory (category) : juce::File(); };
    const auto set = PatternLibraryDialog::showDialog (this, selectedGenre_, findSample, variationAmount_);

    if (set == nullptr || editor == nullptr)
        return logLine ("Pattern dialog cancelled");

    logLine ("Pattern selected: " + juce::String (set->name));
    applyPatternSet (*set);
}

std::vector<int> StepSequencerComponent::applyPatternSet (const PatternSet& set)
{
    logLine ("=== APPLY PATTERN SET ===");
    logLine ("  Name: " + juce::String (set.name));
    logLine ("  Genre: " + juce::String (set.genre));
    logLine ("  Grid size: " + juce::String (set.gridSize));
    logLine ("  Base patterns: " + juce::String (set.basePatterns.size()));
    logLine ("  Subcategory patterns: " + juce::String (set.subcategoryPatterns.size()));
    std::vector<int> writtenRows;

    try
    {
        selectedGenre_ = set.genre;
        updateSectionPreviews();
        takeGridOf (set);
        logLine ("  Grid rows: " + juce::String (getNumRows()));

        for (auto& channel : findRowsForChannels (set, grid_.rows))
        {
            // The user's own beat comes back whole.
            if (channel.rows.empty() && set.isUserPattern)
            {
                channel.rows.push_back (getNumRows());
                addTrackRow ({ SequencerRow::getGeneralMidiNote (channel.category), channel.name, channel.category });
            }

            for (const auto row : channel.rows)
                applyChannelToRow (channel, row);

            writtenRows.insert (writtenRows.end(), channel.rows.begin(), channel.rows.end());
        }

        cellsChanged();
        logLine ("=== APPLY PATTERN SET END ===");
    }
    catch (const std::exception& error)
    {
        logLine ("ERROR in applyPatternSet: " + juce::String::fromUTF8 (error.what()));
    }

    return writtenRows;
}

void StepSequencerComponent::takeGridOf (const PatternSet& set)
{
    const auto numSteps = set.getStepCount(), stepsPerBar = set.getStepsPerBar();
    const auto bars = std::min (SequencerGrid::maxBars, (numSteps + stepsPerBar - 1) / stepsPerBar);
    logLine ("  Target steps: " + juce::String (numSteps));

    if (bars == getBars() && stepsPerBar == getStepsPerBar())
        return;

    logLine ("  Resizing grid to " + juce::String (bars) + " bars (" + juce::String (numSteps) + " steps)");
    setBars (bars);
    setSteps (bars * stepsPerBar);
}

void StepSequencerComponent::applyChannelToRow (const SetChannel& channel, int index)
{
    auto& row = grid_[index];
    takeLibrarySteps (row, channel.steps);

    if (channel.isSubcategory)
        logLine ("  Applied SUBCATEGORY pattern '" + channel.name + "' to row " + juce::String (index) + " ('" + row.name + "')");
    else
        logLine ("  Applied BASE category pattern to row " + juce::String (index) + " (" + RhythmicPatternDatabase::categoryToString (row.category) + ")");
}

void StepSequencerComponent::applyFlexiblePattern (const FlexiblePatternSet& set)
{
    logLine ("=== APPLYING FLEXIBLE PATTERN ===");
    logLine ("Pattern: " + set.name);
    logLine ("Genre: " + set.genre);
    logLine ("Tempo: " + juce::String (set.tempoBpm) + " BPM");
    logLine ("Tracks: " + juce::String (set.tracks.size()));

    changeTempo (set.tempoBpm);
    showTempo (1);
    grid_.rows.clear();

    for (const auto& track : set.tracks)
    {
        grid_.rows.push_back (SequencerRow::fromTrack (track, getNumSteps()));
        logLine ("Added track: " + track.name + " (MIDI " + juce::String (track.midiNote) + ", " + DrumMapping::getCategoryName (track.category) + ")");
    }

    rowsChanged();
    cellsChanged();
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
    const auto genre = selectedGenre_.isEmpty() ? juce::String (UserPatternDatabase::genreOfOwnPatterns) : selectedGenre_;
    auto numLearned = 0;

    for (const auto& row : grid_.rows)
    {
        if (const auto numHits = countHits (row.cells); numHits > 0)
        {
            const auto name = PatternLibraryContents::findFreeSetName (row.name + " - " + genre, genre, store);
            const auto [category, subcategoryName] = placeInSet (row.category);
            const auto numRolls = std::count_if (row.details.begin(), row.details.end(), [] (const auto& detail) { return detail.hasRoll(); });

            store.learnPatternWithRolls (name, category, row.cells, row.details, genre, subcategoryName, subcategoryName.isNotEmpty(), getBars());
            logLine ("Learned pattern: " + name + " (" + juce::String (numHits) + " hits, " + juce::String (numRolls) + " with rolls)");
            ++numLearned;
        }
    }

    logLine ("Learned " + juce::String (numLearned) + " patterns");

    if (store.save())
        showMessage (juce::MessageBoxIconType::InfoIcon, "Pattern Learned", juce::String (numLearned) + " pattern(s) saved to your library for " + genre);
    else
        showMessage (juce::MessageBoxIconType::WarningIcon, "Pattern Not Saved", "Could not write " + store.getDatabaseFile().getFullPathName());
}

} // namespace kv5
