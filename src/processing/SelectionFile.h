#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The file that a prepared selection is rendered into for one job, in a temporary folder of its own. */
namespace SelectionFile
{
/** Where to write a new one: makes its folder, if it can. */
juce::File prepareNew();

bool isOne (const juce::File& file);

/** Leaves any other file alone, and the folder while slices lie there. */
void discard (const juce::File& file);
} // namespace SelectionFile

} // namespace kv5
