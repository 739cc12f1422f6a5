#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Switches for the whole process. */
struct DebugFlags
{
    /** Developer mode: pages show controls that are meant for developers only. Any thread. */
    static std::atomic<bool>& enabled() noexcept
    {
        static std::atomic<bool> developerMode { false };
        return developerMode;
    }
};

} // namespace kv5
