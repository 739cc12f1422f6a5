#pragma once

#include "editor/ParameterValues.h"

namespace kv4juce
{

/** The values that a new entry starts with. What is not among them starts at the effect's own default. */
ParameterValues getInitialParameters (const juce::String& type);

} // namespace kv4juce
