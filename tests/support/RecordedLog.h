#pragma once

#include "support/LogTap.h"

/** Collects what all threads log while it lives. */
class RecordedLog
{
public:
    /** The number of lines that contain the text. */
    int count (const juce::String& text) const
    {
        const std::lock_guard lock (mutex);
        return (int) std::count_if (lines.begin(), lines.end(), [&] (const auto& line) { return line.contains (text); });
    }

private:
    void record (const juce::String& line)
    {
        const std::lock_guard lock (mutex);
        lines.add (line);
    }

    mutable std::mutex mutex;
    juce::StringArray lines;
    LogTap tap { [this] (const juce::String& line) { record (line); } };
};
