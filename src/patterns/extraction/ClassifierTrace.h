#pragma once

#include "core/Juce.h"

/** What the source files of IntelligentPatternClassifier share. */
namespace kv5::classifierTrace
{

/** Writes to the log and to "classifier_debug.log" beside the program, which the first line of a run empties. */
void debugLog (const juce::String& message);

/** "1 5 9 ": as musicians count them, from 1. */
juce::String listSteps (const std::vector<int>& steps);

/** "62.5%" */
juce::String percent (float fraction, int numDecimals);

} // namespace kv5::classifierTrace
