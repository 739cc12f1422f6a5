#pragma once

#include "core/Subscriptions.h"

namespace kv5
{

/** The switch "DAW": while it is on, it listens for the tempo of the plug-in host. */
class HostTempoToggle : public juce::ToggleButton
{
public:
    HostTempoToggle();

    std::function<void (double bpm)> onTempo;

private:
    void followHost();

    Subscriptions subscription_;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (HostTempoToggle)
};

} // namespace kv5
