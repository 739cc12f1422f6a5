#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Appends to a newly encoded WAV or AIFF file the chunks in which the old one tells its title, author and the like.
    What points into the old audio (loops, markers) is left behind. Does nothing for other formats.
*/
void carryOverTags (const juce::File& oldFile, juce::MemoryBlock& encoded);

} // namespace kv5
