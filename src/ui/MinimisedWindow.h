#pragma once

#include "core/Juce.h"

namespace kv5
{

/** For timers to ask: only the window is told when it is minimised, and it goes on painting what is marked. */
inline bool isInMinimisedWindow (const juce::Component& component)
{
    const auto* window = component.getPeer();
    return window != nullptr && window->isMinimised();
}

} // namespace kv5
