#pragma once

#include "core/Juce.h"

/** Collects what all threads log while it lives. Must outlive those threads. */
class RecordedLog : public juce::Logger
{
public:
    RecordedLog() { setCurrentLogger (this); }
    ~RecordedLog() override { setCurrentLogger (previous); }

    /** The number of lines that contain the text. */
    int count (const juce::String& text) const
    {
        const std::lock_guard lock (mutex);
        return (int) std::count_if (lines.begin(), lines.end(), [&] (const auto& line) { return line.contains (text); });
    }

    void logMessage (const juce::String& line) override
    {
        const std::lock_guard lock (mutex);
        lines.add (line);
    }

private:
    juce::Logger* const previous = getCurrentLogger();
    mutable std::mutex mutex;
    juce::StringArray lines;
};
