#include "sequencer/GridGenerator.h"

#include "core/TaggedLog.h"
#include "patterns/EnhancedPatternLibrary.h"
#include "patterns/PatternLibrary.h"
#include "patterns/PatternSource.h"
#include "patterns/UserPatternDatabase.h"
#include "sequencer/library/PatternLibraryContents.h"
#include "sequencer/PatternSet.h"
#include "sequencer/SequencerGeometry.h"

namespace kv5
{
namespace
{
    constexpr TaggedLog logLine { "[StepSequencer] " };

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

    juce::String describeRolls (int numRolls)
    {
        return numRolls > 0 ? ", " + juce::String (numRolls) + " rolls" : juce::String();
    }
} // namespace

bool GridGenerator::addRowsForLearnedChannels (SequencerGrid& grid) const
{
    const auto names = UserPatternDatabase::getInstance().getUniqueSubcategoriesForGenre (selectedGenre_);
    const auto numRowsBefore = grid.getNumRows();
    logLine ("  Learned channels: " + juce::String (names.size()));

    for (const auto& name : names)
        logLine ("    - " + name);

    for (const auto& name : names)
    {
        const auto category = categoryOfLearnedChannel (name);
        const auto existing = std::find_if (grid.rows.begin(), grid.rows.end(), [&] (const auto& row) { return row.category == category; });

        if (existing != grid.rows.end())
        {
            logLine ("  Category " + name + " exists at row " + juce::String (existing - grid.rows.begin()));
        }
        else
        {
            logLine ("  Creating new row for category: " + name);
            grid.rows.push_back (SequencerRow::fromTrack ({ SequencerRow::getGeneralMidiNote (category), name, category }, grid.numSteps));
        }
    }

    return grid.getNumRows() > numRowsBefore;
}

bool GridGenerator::generateRow (SequencerGrid& grid, int index, DrumCategory category) const
{
    auto& row = grid[index];

    if (row.locked)
    {
        logLine ("  Row " + juce::String (index) + " is locked, skipping");
        return false;
    }

    const auto categoryName = juce::String (DrumMapping::getCategoryName (category)).toLowerCase();
    logLine ("  Generating for row " + juce::String (index) + " (category: " + categoryName + ", name: " + row.name + ")");
    const auto pattern = PatternSource::getInstance().getRandomPattern (selectedGenre_.toStdString(), categoryInStores (category),
                                                                        RhythmicType::Foundation, 0, PatternSource::usualUserPatternProb);

    if (pattern.steps.empty())
    {
        logLine ("    No pattern found for category: " + categoryName);
        return false;
    }

    const auto numRolls = row.tile (pattern, grid.bars);
    logLine ("    Applied pattern: " + juce::String (pattern.name) + " (scaled " + juce::String (pattern.steps.size()) + " -> " + juce::String (grid.numSteps)
             + " steps)" + describeRolls (numRolls));
    return true;
}

bool GridGenerator::generateForCategory (SequencerGrid& grid, DrumCategory category) const
{
    const auto steps = EnhancedPatternLibrary::generateCategoryPattern (selectedGenre_.isEmpty() ? PatternSource::fallbackGenre : selectedGenre_, category,
                                                                        (GridType) grid.numSteps, variationAmount_);

    if (countHits (steps) == 0)
    {
        logLine ("No pattern found, keeping rows");
        return false;
    }

    for (int row = 0; row < grid.getNumRows(); ++row)
    {
        if (grid[row].category == category && ! grid[row].locked)
        {
            grid[row].overwrite (steps);
            logLine ("Updated row " + juce::String (row) + " with new " + PatternLibrary::getRoleName (PatternLibrary::categoryToRole (category)) + " pattern");
        }
    }

    return true;
}

void GridGenerator::generateBeat (SequencerGrid& grid, int beatIndex, BarPatternGenerator::Mode mode) const
{
    constexpr auto stepsPerBeat = SequencerGeometry::stepsPerBeat;

    for (int index = 0; index < grid.getNumRows(); ++index)
    {
        auto& row = grid[index];

        if (row.locked)
            continue;

        auto beat = BarPatternGenerator::generateBar (selectedGenre_.toStdString(), categoryInStores (row.category), row.steps, beatIndex,
                                                      grid.numSteps, mode, grid.numSteps / stepsPerBeat);
        logLine ("  Row " + juce::String (index) + " (" + juce::String ((int) row.category) + "): generated " + juce::String (beat.size()) + " steps");
        beat.resize (stepsPerBeat);
        row.overwrite (beat, beatIndex * stepsPerBeat);
    }
}

//==============================================================================
juce::String GridGenerator::getLearnedGenre() const
{
    return selectedGenre_.isEmpty() ? juce::String (UserPatternDatabase::genreOfOwnPatterns) : selectedGenre_;
}

int GridGenerator::learn (const SequencerGrid& grid, UserPatternDatabase& store) const
{
    const auto genre = getLearnedGenre();
    auto numLearned = 0;

    for (const auto& row : grid.rows)
    {
        if (const auto numHits = countHits (row.steps); numHits > 0)
        {
            const auto name = PatternLibraryContents::findFreeSetName (row.name + " - " + genre, genre, store);
            auto [category, subcategoryName] = placeInSet (row.category);

            // In a set the claps are percussion, and so is what is of no drum, such as the rows of dropped samples. Each needs
            // a name to come back in a row of its own.
            if (category == DrumCategory::Perc && subcategoryName.isEmpty())
                subcategoryName = row.category == DrumCategory::Perc && row.originalName.isNotEmpty() ? row.originalName : row.name;

            const auto numRolls = std::count_if (row.stepData.begin(), row.stepData.end(), [] (const auto& detail) { return detail.hasRoll(); });

            UserPattern pattern (name, category, row.steps, genre, subcategoryName, subcategoryName.isNotEmpty());
            pattern.rollData = row.stepData;
            pattern.numBars = grid.bars;
            store.learn (std::move (pattern));
            logLine ("Learned pattern: " + name + " (" + juce::String (numHits) + " hits, " + juce::String (numRolls) + " with rolls)");
            ++numLearned;
        }
    }

    logLine ("Learned " + juce::String (numLearned) + " patterns");
    return numLearned;
}

} // namespace kv5
