#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The folders of the drum library that the shared settings remember, without those that are gone. */
std::vector<juce::File> readLibraryFolders();

/** Changes only that folder's entry: the settings also hold the folders that aren't read because their drive is away.
    False when they could not be written.
*/
bool storeLibraryFolder (const juce::File& folder, bool isListed);

} // namespace kv5
