#pragma once

#include "app/core/Juce.h"

namespace kv5
{

/** The switch of the short fades that keep the starts and ends of samples from clicking. Any thread may use it. */
inline std::atomic<bool>& microFadeEnabledFlag() noexcept
{
    static std::atomic<bool> enabled { true };
    return enabled;
}

} // namespace kv5
