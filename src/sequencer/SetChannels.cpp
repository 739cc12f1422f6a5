#include "sequencer/SetChannels.h"

#include "core/TaggedLog.h"
#include "patterns/RhythmicPatternDatabase.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[StepSequencer] " };

using Row = SequencerRow;

bool bearsName (const Row& row, const SetChannel& channel)
{
    return row.name.equalsIgnoreCase (channel.name) || channel.name.equalsIgnoreCase (DrumMapping::getCategoryName (row.category));
}

bool containsName (const Row& row, const SetChannel& channel)
{
    return row.name.containsIgnoreCase (channel.name);
}

bool hasCategory (const Row& row, const SetChannel& channel)
{
    return row.category == channel.category;
}

bool isSameDrum (const Row& row, const SetChannel& channel)
{
    return hasCategory (row, channel) || row.category == placeInSet (channel.category).category;
}

bool wasMadeFor (const Row& row, const SetChannel& channel)
{
    return row.originalName.equalsIgnoreCase (channel.name) && isSameDrum (row, channel);
}

bool isPartOfName (const Row& row, const SetChannel& channel)
{
    const auto contains = [&] (const juce::String& name) { return name.isNotEmpty() && channel.name.containsIgnoreCase (name); };
    return contains (row.name) || (contains (row.originalName) && isSameDrum (row, channel));
}

/** In a beat a "Hand Clap" plays on the clap's row. But "Learn" keeps each row by itself: a dropped "808 Clap" must leave that row to the
    clap, which may come back as another set.
*/
bool standsAlone (const std::vector<SetChannel>& channels)
{
    return channels.size() == 1 && channels.front().category == DrumCategory::Perc;
}

/** Whether the channel would take a row from that of the row's own category, for no better reason than a word in its name.

    Only a sub-category of the same drum may have such a row, and not the category's last one.
*/
bool wouldRob (const SetChannel& channel, const Row& row, const std::vector<SetChannel>& channels, int numFreeOfCategory)
{
    if (row.file == juce::File() && row.name.equalsIgnoreCase (channel.name))
        return false;

    return std::any_of (channels.begin(), channels.end(), [&] (const SetChannel& owner)
                        { return hasCategory (row, owner) && (! isSameDrum (row, channel) || (! owner.isSubcategory && numFreeOfCategory == 1)); });
}

enum class Takes
{
    one,    ///< If the channel has no row yet.
    all,    ///< Likewise.
    theRest ///< Whatever it has.
};

/** The best claim first. */
constexpr struct
{
    bool isForSubcategories;
    bool (*suits) (const Row&, const SetChannel&);
    Takes takes;
    bool goesBySampleName = false;
} claims[] = {
    { true,  bearsName,    Takes::all, true },
    { true,  wasMadeFor,   Takes::all },
    { true,  containsName, Takes::all, true },
    { false, hasCategory,  Takes::one },
    { true,  isPartOfName, Takes::one },
    { false, hasCategory,  Takes::theRest },
};

/** A clap and a ride have a category of their own, though a set has none for them. */
DrumCategory rowCategoryOf (const SubcategoryPattern& subcategory, const juce::String& name)
{
    const auto named = DrumMapping::getCategoryFromName (name);
    return placeInSet (named).subcategoryName.equalsIgnoreCase (name) ? named : subcategory.baseCategory;
}

std::vector<SetChannel> listChannels (const PatternSet& set)
{
    std::vector<SetChannel> channels;

    for (const auto& [category, pattern] : set.basePatterns)
        if (! pattern.steps.empty())
            channels.push_back ({ getChannelName (category), category, false, pattern.steps, pattern.rollData });

    for (const auto& [name, subcategory] : set.subcategoryPatterns)
        if (! subcategory.pattern.steps.empty())
            channels.push_back ({ name, rowCategoryOf (subcategory, name), true, subcategory.pattern.steps, subcategory.pattern.rollData });

    return channels;
}
} // namespace

std::vector<SetChannel> findRowsForChannels (const PatternSet& set, const std::vector<SequencerRow>& rows)
{
    auto channels = listChannels (set);
    std::vector<bool> isTaken (rows.size());

    const auto countFree = [&] (DrumCategory category)
    {
        auto count = 0;

        for (size_t row = 0; row < rows.size(); ++row)
            if (! isTaken[row] && rows[row].category == category)
                ++count;

        return count;
    };

    for (const auto& claim : claims)
    {
        if (claim.suits == isPartOfName && standsAlone (channels))
            continue;

        for (auto& channel : channels)
        {
            if (channel.isSubcategory != claim.isForSubcategories || (claim.takes != Takes::theRest && ! channel.rows.empty()))
                continue;

            for (size_t row = 0; row < rows.size() && (claim.takes != Takes::one || channel.rows.empty()); ++row)
            {
                if (isTaken[row] || ! claim.suits (rows[row], channel))
                    continue;

                if (claim.goesBySampleName && wouldRob (channel, rows[row], channels, countFree (rows[row].category)))
                    continue;

                isTaken[row] = true;
                channel.rows.push_back ((int) row);
            }
        }
    }

    return channels;
}

std::vector<int> writeSet (const PatternSet& set, SequencerGrid& grid)
{
    const auto numSteps = set.getStepCount(), stepsPerBar = set.getStepsPerBar();
    const auto bars = std::min (SequencerGrid::maxBars, (numSteps + stepsPerBar - 1) / stepsPerBar);
    std::vector<int> writtenRows;
    logLine ("  Target steps: " + juce::String (numSteps));

    if (bars != grid.bars || stepsPerBar != grid.getStepsPerBar())
    {
        logLine ("  Resizing grid to " + juce::String (bars) + " bars (" + juce::String (numSteps) + " steps)");
        grid.setBars (bars);

        if (stepsPerBar != grid.getStepsPerBar())
            grid.resample (bars * stepsPerBar);
    }

    logLine ("  Grid rows: " + juce::String (grid.getNumRows()));

    for (auto& channel : findRowsForChannels (set, grid.rows))
    {
        // The user's own beat comes back whole.
        if (channel.rows.empty() && set.isUserPattern)
        {
            channel.rows.push_back (grid.getNumRows());
            grid.rows.push_back (SequencerRow::fromTrack ({ SequencerRow::getGeneralMidiNote (channel.category), channel.name, channel.category }, grid.numSteps));
        }

        for (const auto row : channel.rows)
        {
            grid[row].overwrite (channel.steps);
            grid[row].setRolls (channel.rollData);
            writtenRows.push_back (row);

            if (channel.isSubcategory)
                logLine ("  Applied SUBCATEGORY pattern '" + channel.name + "' to row " + juce::String (row) + " ('" + grid[row].name + "')");
            else
                logLine ("  Applied BASE category pattern to row " + juce::String (row) + " (" + RhythmicPatternDatabase::categoryToString (grid[row].category) + ")");
        }
    }

    return writtenRows;
}

} // namespace kv5
