#pragma once

#include "editor/ParameterValues.h"

namespace kv4juce
{

/** The values that a new entry starts with. A strip that came from a sample's session has a set of its own. */
ParameterValues getInitialParameters (const juce::String& type, bool isRestoredStrip);

} // namespace kv4juce
