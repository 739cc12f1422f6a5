#include "sequencer/SetChannels.h"

namespace kv5
{

namespace
{
using Row = SequencerRow;

bool bearsName (const Row& row, const SetChannel& channel)
{
    return row.name.equalsIgnoreCase (channel.name) || channel.name.equalsIgnoreCase (DrumMapping::getCategoryName (row.category));
}

bool containsName (const Row& row, const SetChannel& channel)
{
    return row.name.containsIgnoreCase (channel.name);
}

bool isPartOfName (const Row& row, const SetChannel& channel)
{
    return row.name.isNotEmpty() && channel.name.containsIgnoreCase (row.name);
}

bool hasCategory (const Row& row, const SetChannel& channel)
{
    return row.category == channel.category;
}

bool hasBaseCategory (const Row& row, const SetChannel& channel)
{
    return row.category == placeInSet (channel.category).category;
}

bool wasMadeFor (const Row& row, const SetChannel& channel)
{
    return row.originalName.equalsIgnoreCase (channel.name) && (hasCategory (row, channel) || hasBaseCategory (row, channel));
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
} claims[] = {
    { true,  bearsName,       Takes::all },
    { true,  wasMadeFor,      Takes::all },
    { true,  containsName,    Takes::all },
    { false, hasCategory,     Takes::one },
    { true,  isPartOfName,    Takes::one },
    { true,  hasBaseCategory, Takes::one },
    { false, hasCategory,     Takes::theRest },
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
            channels.push_back ({ getChannelName (category), category, false, pattern.steps });

    for (const auto& [name, subcategory] : set.subcategoryPatterns)
        if (! subcategory.pattern.steps.empty())
            channels.push_back ({ name, rowCategoryOf (subcategory, name), true, subcategory.pattern.steps });

    return channels;
}
} // namespace

std::vector<SetChannel> findRowsForChannels (const PatternSet& set, const std::vector<SequencerRow>& rows)
{
    auto channels = listChannels (set);
    std::vector<bool> isTaken (rows.size());

    for (const auto& claim : claims)
    {
        for (auto& channel : channels)
        {
            if (channel.isSubcategory != claim.isForSubcategories || (claim.takes != Takes::theRest && ! channel.rows.empty()))
                continue;

            for (size_t row = 0; row < rows.size() && (claim.takes != Takes::one || channel.rows.empty()); ++row)
            {
                if (! isTaken[row] && claim.suits (rows[row], channel))
                {
                    isTaken[row] = true;
                    channel.rows.push_back ((int) row);
                }
            }
        }
    }

    return channels;
}

} // namespace kv5
