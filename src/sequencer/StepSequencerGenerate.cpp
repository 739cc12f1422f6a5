#include "sequencer/StepSequencerComponent.h"

#include "patterns/EnhancedPatternLibrary.h"
#include "patterns/PatternLibrary.h"
#include "patterns/PatternSource.h"
#include "patterns/UserPatternDatabase.h"
#include "sequencer/PatternSet.h"

namespace kv5
{
namespace
{
    constexpr auto fallbackGenre = "hip_hop";

    DrumCategory categoryOfLearnedChannel (const juce::String& name)
    {
        constexpr std::pair<const char*, DrumCategory> words[] = { { "kick", DrumCategory::Kick },   { "bass", DrumCategory::Kick },
                                                                   { "bd", DrumCategory::Kick },     { "snare", DrumCategory::Snare },
                                                                   { "sd", DrumCategory::Snare },    { "hat", DrumCategory::HiHat },
                                                                   { "hh", DrumCategory::HiHat } };

        for (const auto& [word, category] : words)
            if (name.containsIgnoreCase (word))
                return category;

        return DrumCategory::Perc;
    }

    /** The stores have no word for a clap or a ride, and would answer with kicks. A row of no kind gets nothing. */
    DrumCategory categoryInStores (DrumCategory rowCategory)
    {
        return rowCategory == DrumCategory::Other ? rowCategory : placeInSet (rowCategory).category;
    }

    RhythmicPattern pickPattern (const juce::String& genre, DrumCategory rowCategory)
    {
        const auto category = categoryInStores (rowCategory);
        auto& source = PatternSource::getInstance();
        const auto pattern = source.getRandomPattern (genre.toStdString(), category, RhythmicType::Foundation, 0, PatternSource::usualUserPatternProb);

        // No shipped pattern answers before a genre is chosen, nor for one of the user's own.
        return pattern.steps.empty() ? source.getRandomPattern (fallbackGenre, category, RhythmicType::Foundation, 0, 0.0f) : pattern;
    }

    juce::String describeRolls (int numRolls)
    {
        return numRolls > 0 ? ", " + juce::String (numRolls) + " rolls" : juce::String();
    }
} // namespace

void StepSequencerComponent::generatePattern()
{
    logLine ("=== GENERATE ALL CHANNELS ===");
    logLine ("  Genre: " + selectedGenre_);
    logLine ("  Current rows: " + juce::String (getNumRows()));
    addRowsForLearnedChannels();

    auto numGenerated = 0;

    for (int row = 0; row < getNumRows(); ++row)
        if (generateRow (row))
            ++numGenerated;

    cellsChanged();
    logLine ("=== GENERATE COMPLETE ===");
    logLine ("  Generated " + juce::String (numGenerated) + " channels");
}

void StepSequencerComponent::addRowsForLearnedChannels()
{
    const auto names = UserPatternDatabase::getInstance().getUniqueSubcategoriesForGenre (selectedGenre_);
    logLine ("  Learned channels: " + juce::String (names.size()));

    for (const auto& name : names)
        logLine ("    - " + name);

    for (const auto& name : names)
    {
        const auto category = categoryOfLearnedChannel (name);
        const auto existing = std::find_if (grid_.rows.begin(), grid_.rows.end(), [&] (const auto& row) { return row.category == category; });

        if (existing != grid_.rows.end())
        {
            logLine ("  Category " + name + " exists at row " + juce::String (existing - grid_.rows.begin()));
        }
        else
        {
            logLine ("  Creating new row for category: " + name);
            addTrackRow (DrumTrack (SequencerRow::getGeneralMidiNote (category), name, category, getNumSteps()));
        }
    }
}

bool StepSequencerComponent::generateRow (int index)
{
    auto& row = grid_[index];

    if (row.locked)
    {
        logLine ("  Row " + juce::String (index) + " is locked, skipping");
        return false;
    }

    const auto categoryName = juce::String (DrumMapping::getCategoryName (row.category)).toLowerCase();
    logLine ("  Generating for row " + juce::String (index) + " (category: " + categoryName + ", name: " + row.name + ")");
    const auto pattern = pickPattern (selectedGenre_, row.category);

    if (pattern.steps.empty())
    {
        logLine ("    No pattern found for category: " + categoryName);
        return false;
    }

    const auto numRolls = row.tile (pattern);
    logLine ("    Applied pattern: " + juce::String (pattern.name) + " (scaled " + juce::String (pattern.steps.size()) + " -> " + juce::String (getNumSteps())
             + " steps)" + describeRolls (numRolls));
    return true;
}

//==============================================================================
void StepSequencerComponent::onChannelGenerate (int row)
{
    logLine ("=== onChannelGenerate START ===");
    logLine ("  targetRow: " + juce::String (row));
    logLine ("  genre guide: " + selectedGenre_);

    if (! grid_.hasRow (row))
        return logLine ("Invalid row index: " + juce::String (row));

    const auto category = grid_[row].category;
    logLine ("  category: " + juce::String ((int) category));

    if (rhythmicDbLoaded_)
        return generateChannel (row, category);

    logLine ("Async loading pattern database for generation...");
    loadPatternDatabaseAsync ([this, row, category] { generateChannel (row, category); });
}

void StepSequencerComponent::generateChannel (int row, DrumCategory category)
{
    if (! rhythmicDbLoaded_)
    {
        logLine ("RhythmicPatternDatabase not available, using fallback generator");
        return generateForCategory (category);
    }

    if (isRowLocked (row))
        return logLine ("Row " + juce::String (row) + " is locked, skipping");

    if (const auto pattern = pickPattern (selectedGenre_, category); pattern.steps.empty() || ! grid_.hasRow (row))
    {
        logLine ("  No pattern found, keeping row");
    }
    else
    {
        const auto numRolls = grid_[row].tile (pattern);
        logLine ("  Applied pattern: " + juce::String (pattern.name) + " (" + juce::String (pattern.steps.size()) + " steps)" + describeRolls (numRolls));
    }

    cellsChanged();
    logLine ("=== onChannelGenerate END ===");
}

void StepSequencerComponent::generateForCategory (DrumCategory category)
{
    logLine ("=== GENERATE FOR CATEGORY ===");
    logLine ("Category: " + juce::String ((int) category));

    const auto steps = EnhancedPatternLibrary::generateCategoryPattern (selectedGenre_.isEmpty() ? fallbackGenre : selectedGenre_, category,
                                                                        (GridType) getNumSteps(), variationAmount_);

    if (countHits (steps) == 0)
        return logLine ("No pattern found, keeping rows");

    for (int row = 0; row < getNumRows(); ++row)
    {
        if (grid_[row].category == category && ! grid_[row].locked)
        {
            grid_[row].overwrite (steps);
            logLine ("Updated row " + juce::String (row) + " with new " + PatternLibrary::getRoleName (PatternLibrary::categoryToRole (category)) + " pattern");
        }
    }

    cellsChanged();
}

void StepSequencerComponent::onBarGenerate (int beatIndex, BarPatternGenerator::Mode mode)
{
    constexpr auto stepsPerBeat = SequencerGeometry::stepsPerBeat;
    const auto firstStep = beatIndex * stepsPerBeat;

    logLine ("=== onBeatGenerate START ===");
    logLine ("  beatIndex: " + juce::String (beatIndex));
    logLine ("  mode: " + juce::String (BarPatternGenerator::modeToString (mode)));
    logLine ("  gridSize: " + juce::String (getNumSteps()));
    logLine ("  startStep: " + juce::String (firstStep));

    if (! juce::isPositiveAndBelow (firstStep, getNumSteps()))
        return logLine ("Beat index out of range");

    for (int index = 0; index < getNumRows(); ++index)
    {
        auto& row = grid_[index];

        if (row.locked)
            continue;

        auto beat = BarPatternGenerator::generateBar (selectedGenre_.toStdString(), categoryInStores (row.category), row.cells, beatIndex,
                                                      getNumSteps(), mode, getNumSteps() / stepsPerBeat);
        logLine ("  Row " + juce::String (index) + " (" + juce::String ((int) row.category) + "): generated " + juce::String (beat.size()) + " steps");
        beat.resize (stepsPerBeat);
        row.overwrite (beat, firstStep);
    }

    cellsChanged();
    logLine ("=== onBeatGenerate END ===");
}

//==============================================================================
void StepSequencerComponent::clearUnlockedRows()
{
    logLine ("Clearing unlocked rows");

    for (auto& row : grid_.rows)
        if (! row.locked)
            row.reset();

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

} // namespace kv5
