#pragma once

#include "sequencer/PatternSet.h"
#include "sequencer/SequencerGrid.h"

namespace kv5
{

/** One drum of a pattern set, and the rows of the sequencer that play it. */
struct SetChannel
{
    juce::String name;
    DrumCategory category; ///< Of a row that is made for it.
    bool isSubcategory;
    StepRow steps;
    std::vector<StepData> rollData; ///< Only of the user's own sets.
    std::vector<int> rows;          ///< Empty when none suits.
};

/** Shares the rows out among the channels that have steps; no row gets two.

    A sub-category takes the rows that bear its name, else those that bore it before they got a sample, else those whose
    name contains it. A category takes its other rows, but spares one whose name is a part of that of a sub-category
    without a row. A sample's name takes no row from another drum of the set, nor a category's last one:
    "Nightrider_kick" is no ride.
*/
std::vector<SetChannel> findRowsForChannels (const PatternSet& set, const std::vector<SequencerRow>& rows);

/** Gives the grid the set's bars and steps and fills those rows, locked or not. A set of the user's also gets the rows that
    the grid lacks. Returns the rows that were filled.
*/
std::vector<int> writeSet (const PatternSet& set, SequencerGrid& grid);

} // namespace kv5
