#pragma once

#include "core/Juce.h"

#include <condition_variable>
#include <deque>

namespace kv5
{

/** A thread that does its owner's slow work, one job after another, and hands results to the message thread.

    Declare it after the members that its jobs use: its destructor tells the jobs to stop and waits for them.
    The thread starts with the first job. What a job throws is logged and ends only that job.
*/
class Worker
{
public:
    /** What a job knows of itself. May be copied, also to other threads. */
    class Job
    {
    public:
        /** True once the job was cancelled or replaced, or the worker is being destroyed. */
        bool shouldStop() const noexcept { return stopped->load(); }

        /** The same, for functions that take the question as an argument. */
        std::function<bool()> stopCheck() const;

        /** Runs the function on the message thread unless the job should stop by then; so it may use the owner. */
        void post (std::function<void()> function) const;

    private:
        friend class Worker;
        std::shared_ptr<std::atomic<bool>> stopped = std::make_shared<std::atomic<bool>> (false);
    };

    using Work = std::function<void (const Job&)>;

    explicit Worker (const juce::String& threadName) : name (threadName) {}

    /** Jobs that still wait are run, told to stop: a save that doesn't ask is completed. */
    ~Worker();

    void add (Work work);

    /** For requests of which only the newest counts: cancel(), then add(). */
    void replace (Work work);

    /** Drops the waiting jobs and all that was posted, and tells the running job to stop. Doesn't wait. */
    void cancel();

    /** True while a job runs or waits. What it posted may still be on its way afterwards. */
    bool isBusy() const;

private:
    void run();

    const juce::String name;
    mutable std::mutex mutex;
    std::condition_variable changed;
    std::deque<Work> waiting;
    Job current; ///< Shared by all jobs since the last cancel().
    bool isWorking = false, isEnding = false;
    std::thread thread;

    JUCE_DECLARE_NON_COPYABLE (Worker)
};

} // namespace kv5
