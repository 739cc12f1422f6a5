#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Tells whether a path still holds the content it held: by size and time of the last change, behind any links.

    The time is as fine as the file system keeps it; the framework's has whole seconds on Linux.
*/
struct FileVersion
{
    static FileVersion of (const juce::File& file);

    bool exists() const noexcept { return size >= 0; }

    /** Gives a copy the time of its source. */
    bool applyTimeTo (const juce::File& file) const;

    bool operator== (const FileVersion& other) const noexcept { return size == other.size && seconds == other.seconds && nanoseconds == other.nanoseconds; }
    bool operator!= (const FileVersion& other) const noexcept { return ! (*this == other); }

    juce::int64 size = -1;
    juce::int64 seconds = 0, nanoseconds = 0; ///< Since 1970.
};

} // namespace kv5
