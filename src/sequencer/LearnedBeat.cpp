#include "sequencer/LearnedBeat.h"

#include "patterns/UserPatternDatabase.h"
#include "sequencer/PatternSet.h"
#include "sequencer/StepSequencerComponent.h"

namespace kv5
{

namespace
{
using Entry = LearnedBeat::PatternEntry;

bool isNamedChannel (const Entry& entry)
{
    return entry.isSubcategory && entry.subcategoryName.isNotEmpty();
}

juce::String channelNameOf (const Entry& entry)
{
    if (isNamedChannel (entry))
        return entry.subcategoryName;

    return entry.category == DrumCategory::HiHat ? "HiHat" : DrumMapping::getCategoryName (entry.category);
}

std::vector<Entry> withoutDiscards (std::vector<Entry> entries)
{
    entries.erase (std::remove_if (entries.begin(), entries.end(), [] (const Entry& entry) { return entry.category == DrumCategory::Discard; }), entries.end());
    return entries;
}

/** A set has one row a channel, so two bands of one drum are played together. */
void addToSet (PatternSet& set, const Entry& entry, int numSteps)
{
    auto& pattern = isNamedChannel (entry)
                      ? set.subcategoryPatterns.try_emplace (entry.subcategoryName, SubcategoryPattern { entry.category, entry.subcategoryName }).first->second.pattern
                      : set.basePatterns[entry.category];

    pattern.steps.resize ((size_t) numSteps);

    for (size_t step = 0; step < std::min (pattern.steps.size(), entry.steps.size()); ++step)
        pattern.steps[step] = std::max (pattern.steps[step], entry.steps[step]);
}

bool plays (const SequencerRow& row, const Entry& entry)
{
    return isNamedChannel (entry) ? row.name.containsIgnoreCase (entry.subcategoryName) : row.category == entry.category;
}
} // namespace

juce::String LearnedBeat::getStoredGenre() const
{
    return genre.isNotEmpty() ? genre : UserPatternDatabase::genreOfOwnPatterns;
}

bool LearnedBeat::storeIn (UserPatternDatabase& database) const
{
    const auto entries = withoutDiscards (patterns);

    for (const auto& entry : entries)
        database.learnPattern (name + "_" + channelNameOf (entry), entry.category, entry.steps, getStoredGenre(), entry.subcategoryName, entry.isSubcategory);

    return entries.empty() || database.save();
}

void LearnedBeat::applyTo (StepSequencerComponent& sequencer) const
{
    auto entries = withoutDiscards (patterns);

    if (entries.empty())
        return;

    // Left to itself the sequencer takes every sixteen steps for a bar, and would play triplets straight.
    const auto stepsPerBar = std::max ((int) entries.front().steps.size() / std::max (numBars, 1), 1);
    sequencer.setBars (numBars);
    sequencer.setSteps (sequencer.getBars() * stepsPerBar);

    // Whole categories first: the new row of a sub-category would pass for that of its category.
    std::stable_partition (entries.begin(), entries.end(), [] (const Entry& entry) { return ! isNamedChannel (entry); });

    PatternSet set { name.toStdString(), getStoredGenre().toStdString(), true, stepsPerBar };
    const auto& rows = sequencer.getGrid().rows;

    for (const auto& entry : entries)
    {
        addToSet (set, entry, sequencer.getNumSteps());

        if (std::none_of (rows.begin(), rows.end(), [&] (const SequencerRow& row) { return plays (row, entry); }))
            sequencer.addTrackRow ({ SequencerRow::getGeneralMidiNote (entry.category), channelNameOf (entry), entry.category });
    }

    std::vector<int> written;

    for (size_t row = 0; row < rows.size(); ++row)
        if (std::any_of (entries.begin(), entries.end(), [&] (const Entry& entry) { return plays (rows[row], entry); }))
            written.push_back ((int) row);

    sequencer.applyPatternSet (set);
    sequencer.setTempo (bpm);
    sequencer.highlightRows (written);
}

} // namespace kv5
