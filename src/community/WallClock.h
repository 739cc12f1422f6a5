#pragma once

#include "core/Juce.h"

#include <chrono>

namespace kv5
{

using WallTime = std::chrono::system_clock::time_point;

inline juce::int64 toEpochMs (WallTime time)
{
    return std::chrono::duration_cast<std::chrono::milliseconds> (time.time_since_epoch()).count();
}

/** Limited to what the clock can count: servers write "never" as the year 9999, and some clocks end in 2262. */
inline WallTime fromEpochMs (juce::int64 milliseconds)
{
    return WallTime (std::chrono::milliseconds (juce::jlimit (toEpochMs (WallTime::min()), toEpochMs (WallTime::max()), milliseconds)));
}

/** Nothing unless the text is an ISO 8601 time. */
inline std::optional<WallTime> parseWallTime (const juce::String& text)
{
    // The framework takes exactly three decimals of a second, where servers often write six.
    const auto zone = text.fromFirstOccurrenceOf (".", false, false).trimCharactersAtStart ("0123456789");
    const auto decimals = text.fromFirstOccurrenceOf (".", false, false).initialSectionContainingOnly ("0123456789");
    const auto readable = decimals.isEmpty() ? text : text.upToFirstOccurrenceOf (".", true, false) + (decimals + "00").substring (0, 3) + zone;

    if (const auto milliseconds = juce::Time::fromISO8601 (readable).toMilliseconds(); milliseconds != 0)
        return fromEpochMs (milliseconds);

    return {};
}

} // namespace kv5
