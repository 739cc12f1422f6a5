#pragma once

#include "editor/Trace.h"

/** Collects the wave editor's trace lines while it lives, and so keeps them out of the test's output. */
class RecordedTrace
{
public:
    RecordedTrace() = default;
    ~RecordedTrace() { kv4juce::exchangeTraceSink (std::move (previous)); }

    /** The number of lines that contain the text. */
    int count (const std::string& text = {}) const
    {
        const std::lock_guard lock (mutex);
        return (int) std::count_if (lines.begin(), lines.end(), [&] (const auto& line) { return line.find (text) != std::string::npos; });
    }

private:
    void add (const std::string& line)
    {
        const std::lock_guard lock (mutex);
        lines.push_back (line);
    }

    mutable std::mutex mutex;
    std::vector<std::string> lines;
    kv4juce::TraceSink previous = kv4juce::exchangeTraceSink ([this] (const std::string& line) { add (line); });

    JUCE_DECLARE_NON_COPYABLE (RecordedTrace)
};
