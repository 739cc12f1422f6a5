#pragma once

#include "support/LogTap.h"

/** Stops a worker when it logs a line with one text, until it is released or another thread logs a line with the other. */
class WorkerHold
{
public:
    explicit WorkerHold (const juce::String& textToStopAt = "thread started", const juce::String& releasingText = {})
        : stopText (textToStopAt), releaseText (releasingText)
    {
    }

    ~WorkerHold() { release(); }

    void release() { released.signal(); }
    bool waitUntilReached() const { return reached.wait (60000); }

private:
    void hear (const juce::String& message)
    {
        if (message.contains (stopText))
        {
            reached.signal();
            released.wait();
        }
        else if (releaseText.isNotEmpty() && message.contains (releaseText))
        {
            release();
        }
    }

    const juce::String stopText, releaseText;
    juce::WaitableEvent reached { true }, released { true };
    LogTap tap { [this] (const juce::String& line) { hear (line); } };
};
