#pragma once

#include "patterns/BarPatternGenerator.h"
#include "sequencer/SequencerGrid.h"

namespace kv5
{

class UserPatternDatabase;

/** Fills the rows of a grid out of the pattern stores. A locked row is left alone, and so is one for whose drum there is no pattern. */
struct GridGenerator
{
    /** Appends a row for every drum that the user has taught in the genre and the grid lacks. True when there was one. */
    bool addRowsForLearnedChannels (SequencerGrid& grid) const;

    /** The category need not be the row's own any more. */
    bool generateRow (SequencerGrid& grid, int index, DrumCategory category) const;

    /** Without the shipped patterns: only what the user has taught, varied. */
    bool generateForCategory (SequencerGrid& grid, DrumCategory category) const;
    void generateBeat (SequencerGrid& grid, int beatIndex, BarPatternGenerator::Mode mode) const;

    /** The other way round: stores every row that has a hit, and returns their number. The store's file isn't written yet. */
    int learn (const SequencerGrid& grid, UserPatternDatabase& store) const;

    /** Under which learn() stores. */
    juce::String getLearnedGenre() const;

    juce::String selectedGenre_;   ///< Empty until one is chosen.
    float variationAmount_ = 0.0f; ///< From 0 to 1.
};

} // namespace kv5
