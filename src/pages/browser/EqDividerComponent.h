#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The chart of the samples' frequencies, which filters the grid. */
class EqDividerComponent : public juce::Component
{
public:
    void clearSamples() {}
};

} // namespace kv5
