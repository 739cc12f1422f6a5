#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Writes lines that begin alike: after `constexpr TaggedLog logLine { "[Browser] " };`, `logLine ("Ready")`. */
struct TaggedLog
{
    const char* tag; ///< UTF-8.

    void operator() (const juce::String& text) const { juce::Logger::writeToLog (juce::String::fromUTF8 (tag) + text); }
};

} // namespace kv5
