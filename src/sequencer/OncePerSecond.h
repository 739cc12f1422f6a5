#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Thins out what every paint would do otherwise. */
class OncePerSecond
{
public:
    /** True at the first call, and again when a second has passed since the last true. */
    bool isDue() noexcept
    {
        const auto nowMs = juce::Time::getMillisecondCounter();

        if (lastMs && nowMs - *lastMs < 1000)
            return false;

        lastMs = nowMs;
        return true;
    }

private:
    std::optional<juce::uint32> lastMs;
};

} // namespace kv5
