#pragma once

#include "core/Juce.h"

/** Stops a worker when it logs a line with one text, until it is released or another thread logs a line with the other.
    Must outlive the worker.
*/
class WorkerHold : public juce::Logger
{
public:
    explicit WorkerHold (const juce::String& textToStopAt = "thread started", const juce::String& releasingText = {})
        : stopText (textToStopAt), releaseText (releasingText)
    {
        setCurrentLogger (this);
    }

    ~WorkerHold() override { setCurrentLogger (nullptr); }

    void release() { released.signal(); }

    void logMessage (const juce::String& message) override
    {
        if (message.contains (stopText))
            released.wait();
        else if (releaseText.isNotEmpty() && message.contains (releaseText))
            release();
    }

private:
    const juce::String stopText, releaseText;
    juce::WaitableEvent released { true };
};
