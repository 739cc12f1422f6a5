#pragma once

#include "core/Juce.h"

namespace kv5
{

/** What a job on a worker shares with the window that shows it. */
struct JobProgress
{
    std::atomic<double> fraction { -1.0 }; ///< Negative while the amount of work is unknown.
    std::atomic<bool> cancelled { false };

    /** For a job that also says what it is doing. */
    void report (double fractionDone, const juce::String& newStatus);
    juce::String getStatus() const;

private:
    mutable std::mutex mutex;
    juce::String status;
};

/** A modal window with a bar and "Cancel", open from its construction until it is cancelled or destroyed.

    Unlike juce::ThreadWithProgressWindow it has no thread of its own, so cancelling neither waits for one nor kills it.
*/
class ProgressWindow : public juce::AlertWindow,
                       private juce::Timer
{
public:
    ProgressWindow (const juce::String& title, std::shared_ptr<JobProgress> progressOfJob, juce::Component* centredOn);

private:
    void timerCallback() override;
    void cancel();

    const std::shared_ptr<JobProgress> progress;
    double shownFraction = -1.0;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ProgressWindow)
};

} // namespace kv5
