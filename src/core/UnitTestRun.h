#pragma once

#include "core/Juce.h"

namespace kv5
{

struct UnitTestOutcome
{
    int numPassed = 0;
    int numFailed = 0;
};

/** Runs the registered unit tests whose name or category is listed, all of them when the list is empty.
    Hands on a line for each failure and the closing line "N passed, N failed".
*/
UnitTestOutcome runUnitTests (const juce::StringArray& namesOrCategories, const std::function<void (const juce::String&)>& print);

} // namespace kv5
