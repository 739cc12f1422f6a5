#include "core/Worker.h"
#include "core/ErrorText.h"

namespace kv5
{

std::function<bool()> Worker::Job::stopCheck() const
{
    return [job = *this] { return job.shouldStop(); };
}

void Worker::Job::post (std::function<void()> function) const
{
    if (shouldStop())
        return;

    juce::MessageManager::callAsync ([job = *this, posted = std::move (function)]
                                     {
                                         if (! job.shouldStop())
                                             posted();
                                     });
}

Worker::~Worker()
{
    {
        const std::lock_guard lock (mutex);
        *current.stopped = true;
        isEnding = true;
    }

    changed.notify_one();

    if (thread.joinable())
        thread.join();
}

void Worker::add (Work work)
{
    const std::lock_guard lock (mutex);
    waiting.push_back (std::move (work));

    if (! isEnding && ! thread.joinable())
        thread = std::thread ([this] { run(); });

    changed.notify_one();
}

void Worker::replace (Work work)
{
    cancel();
    add (std::move (work));
}

void Worker::cancel()
{
    std::deque<Work> dropped; // destroyed outside the lock

    const std::lock_guard lock (mutex);
    dropped.swap (waiting);
    *current.stopped = true;

    if (! isEnding)
        current = {};
}

bool Worker::isBusy() const
{
    const std::lock_guard lock (mutex);
    return isWorking || ! waiting.empty();
}

void Worker::run()
{
    juce::Thread::setCurrentThreadName (name);

    for (;;)
    {
        std::unique_lock lock (mutex);
        isWorking = false;
        changed.wait (lock, [this] { return isEnding || ! waiting.empty(); });

        if (waiting.empty())
            return;

        const auto work = std::move (waiting.front());
        const auto job = current;
        waiting.pop_front();
        isWorking = true;
        lock.unlock();

        try
        {
            work (job);
        }
        catch (const std::exception& error)
        {
            juce::Logger::writeToLog ("[" + name + "] Job failed: " + describeError (error));
        }
        catch (...)
        {
            juce::Logger::writeToLog ("[" + name + "] Job failed");
        }
    }
}

} // namespace kv5
