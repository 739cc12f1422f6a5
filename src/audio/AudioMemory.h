#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Throws std::bad_alloc when the computer hasn't got the memory for so many samples left.

    For recordings of an hour or more: Linux would grant it all the same, and end the program once it is used.
    Other systems make room on the disk.
*/
void requireAudioMemory (int numChannels, double numFrames);

} // namespace kv5
