#pragma once

#include "patterns/StepPattern.h"

namespace kv5
{

/** The drums that pattern sets are made of, in the order in which they are collected and loaded. */
inline constexpr DrumCategory patternSetCategories[] = { DrumCategory::Kick, DrumCategory::Snare, DrumCategory::HiHat,
                                                         DrumCategory::Perc, DrumCategory::Tom,   DrumCategory::Cymbal };

/** As rows and the ends of stored names spell it. */
inline juce::String getChannelName (DrumCategory category)
{
    return category == DrumCategory::HiHat ? "HiHat" : DrumMapping::getCategoryName (category);
}

struct PlaceInSet
{
    DrumCategory category; ///< One of patternSetCategories.
    juce::String subcategoryName; ///< Empty for the category's own row.
};

/** Sets and their file have only the six drums above. Clap and ride are kept as sub-categories, the rest as percussion. */
inline PlaceInSet placeInSet (DrumCategory category)
{
    if (category == DrumCategory::Clap || category == DrumCategory::Ride)
        return { category == DrumCategory::Ride ? DrumCategory::Cymbal : DrumCategory::Perc, getChannelName (category) };

    const auto isOfSets = std::find (std::begin (patternSetCategories), std::end (patternSetCategories), category) != std::end (patternSetCategories);
    return { isOfSets ? category : DrumCategory::Perc, {} };
}

/** A named row beside the one of its category, such as a second snare. */
struct SubcategoryPattern
{
    DrumCategory baseCategory = DrumCategory::Perc;
    juce::String name;
    RhythmicPattern pattern;
};

/** A beat of several drums, as the pattern library offers it and the step sequencer takes it. */
struct PatternSet
{
    std::string name, genre; ///< UTF-8.
    bool isUserPattern = false;
    int gridSize = 16; ///< Steps of a bar.
    std::map<DrumCategory, RhythmicPattern> basePatterns;
    std::map<juce::String, SubcategoryPattern> subcategoryPatterns;

    int getStepsPerBar() const noexcept { return validStepsPerBar (gridSize); }

    /** The length of the first row that has steps, base patterns first; 16 when none has. */
    int getStepCount() const noexcept
    {
        for (const auto& [category, pattern] : basePatterns)
            if (! pattern.steps.empty())
                return (int) pattern.steps.size();

        for (const auto& [rowName, row] : subcategoryPatterns)
            if (! row.pattern.steps.empty())
                return (int) row.pattern.steps.size();

        return 16;
    }
};

} // namespace kv5
