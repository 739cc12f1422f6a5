#include "sequencer/learn/LearnedBeat.h"

#include "sequencer/library/PatternLibraryContents.h"
#include "sequencer/StepSequencerComponent.h"

#include <numeric>

namespace kv5
{

namespace
{
using Entry = LearnedBeat::PatternEntry;

RhythmicPattern& findOrAddChannel (PatternSet& set, const Entry& entry)
{
    auto [category, name] = placeInSet (entry.category);

    if (entry.isSubcategory && entry.subcategoryName.isNotEmpty())
        name = entry.subcategoryName;

    if (name.isEmpty())
        return set.basePatterns[category];

    // The ghost notes of a snare and those of a hi-hat are two sounds.
    if (const auto namesake = set.subcategoryPatterns.find (name); namesake != set.subcategoryPatterns.end() && namesake->second.baseCategory != category)
        name = getChannelName (category) + " " + name;

    return set.subcategoryPatterns.try_emplace (name, SubcategoryPattern { category, name }).first->second.pattern;
}
} // namespace

juce::String LearnedBeat::getStoredGenre() const
{
    return genre.isNotEmpty() ? genre : UserPatternDatabase::genreOfOwnPatterns;
}

std::optional<PatternSet> LearnedBeat::toPatternSet() const
{
    if (patterns.empty())
        return {};

    // Sixteen steps over three bars give no whole number of steps a bar; on a grid three times as fine they do.
    const auto numSteps = patterns.front().steps.size(), bars = (size_t) std::max (numBars, 1);
    const auto fineness = bars / std::gcd (numSteps, bars);
    PatternSet set { name.toStdString(), getStoredGenre().toStdString(), true, (int) (numSteps * fineness / bars) };

    for (const auto& entry : patterns)
    {
        if (entry.category == DrumCategory::Discard)
            continue;

        auto& steps = findOrAddChannel (set, entry).steps;
        steps.resize (numSteps * fineness);

        for (size_t step = 0; step < std::min (numSteps, entry.steps.size()); ++step)
            steps[step * fineness] = std::max (steps[step * fineness], entry.steps[step]);
    }

    if (set.basePatterns.empty() && set.subcategoryPatterns.empty())
        return {};

    return set;
}

bool LearnedBeat::storeIn (UserPatternDatabase& database) const
{
    const auto set = toPatternSet();

    if (! set)
        return true;

    const auto setName = PatternLibraryContents::findFreeSetName (name, getStoredGenre(), database);

    const auto learn = [&] (DrumCategory category, const juce::String& subcategoryName, const StepRow& steps)
    {
        UserPattern pattern (setName + "_" + getChannelName (category), category, steps, getStoredGenre(), subcategoryName, subcategoryName.isNotEmpty());
        pattern.numBars = std::max (numBars, 1);
        database.learn (std::move (pattern));
    };

    for (const auto& [category, pattern] : set->basePatterns)
        learn (category, {}, pattern.steps);

    for (const auto& [subcategoryName, row] : set->subcategoryPatterns)
        learn (row.baseCategory, subcategoryName, row.pattern.steps);

    return database.save();
}

void LearnedBeat::applyTo (StepSequencerComponent& sequencer) const
{
    if (const auto set = toPatternSet())
    {
        const auto writtenRows = sequencer.applyPatternSet (*set);
        sequencer.setTempo (bpm);
        sequencer.highlightRows (writtenRows);
    }
}

} // namespace kv5
