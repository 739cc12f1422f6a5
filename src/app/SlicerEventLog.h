#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Logs what a "processing.viz" notice tells of the drum slicer's work. Kinds that only carry curves give no line. */
void logSlicerEvent (const juce::var& event);

} // namespace kv5
