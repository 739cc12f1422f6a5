#pragma once

#include "sequencer/SequencerGrid.h"

/** The step sequencer's grid as the application's state keeps it. */
namespace kv5::gridState
{

/** Replaces all that the tree holds. */
void write (const SequencerGrid& grid, juce::ValueTree& tree);

/** What the tree gets wrong is limited or left out. It doesn't hold the kind, role and lock of a row: they are those of the
    row that had its place before.
*/
SequencerGrid read (const juce::ValueTree& tree, SequencerGrid before);

} // namespace kv5::gridState
