#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The songs that a batch had to leave out, and why. */
class BatchFailures
{
public:
    void add (const juce::String& song, const juce::String& reason) { songsByReason[reason].add (song); }
    bool isEmpty() const noexcept { return songsByReason.empty(); }

    /** A paragraph for each reason, short enough for a message box however many songs there are. */
    juce::String describe() const;

private:
    std::map<juce::String, juce::StringArray> songsByReason;
};

} // namespace kv5
