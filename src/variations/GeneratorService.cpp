#include "variations/GeneratorService.h"

namespace kv5
{

namespace
{

constexpr unsigned maxWorkers = 4;
constexpr size_t maxWaitingJobs = 100;
constexpr auto patienceAtShutdown = std::chrono::seconds (2);
const auto sessionLifetime = juce::RelativeTime::hours (24);

void log (const juce::String& message)
{
    juce::Logger::writeToLog ("[GeneratorService] " + message);
}

void removeOldSessions()
{
    const auto sessions = juce::File::getSpecialLocation (juce::File::tempDirectory).getChildFile ("variations_kv5");
    const auto oldest = juce::Time::getCurrentTime() - sessionLifetime;

    for (const auto& session : sessions.findChildFiles (juce::File::findDirectories, false))
    {
        if (session.getLastModificationTime() < oldest)
        {
            log ("Cleaning old temp dir: " + session.getFullPathName());
            session.deleteRecursively();
        }
    }
}

} // namespace

GeneratorService::GeneratorService (EventBus& busToUse) : bus (busToUse) {}

GeneratorService::~GeneratorService()
{
    stopWorkers();
}

void GeneratorService::initialise()
{
    log ("=== INITIALISE ===");

    const auto numWorkers = (int) std::clamp (std::thread::hardware_concurrency(), 1u, maxWorkers);
    numWorkersRunning = numWorkers;

    for (int i = 0; i < numWorkers; ++i)
        workers.emplace_back (
            [this, isFirst = i == 0]
            {
                if (isFirst)
                    removeOldSessions();

                runWorker();
            });

    log ("Started " + juce::String (numWorkers) + " worker threads");
}

void GeneratorService::shutdown()
{
    log ("=== SHUTDOWN ===");
    stopWorkers();
    log ("Shutdown complete");
}

void GeneratorService::stopWorkers()
{
    {
        std::unique_lock lock (mutex);
        stopping = true;
        queue.clear();
        changed.notify_all();

        if (! changed.wait_for (lock, patienceAtShutdown, [this] { return numWorkersRunning == 0; }))
            log ("WARNING: Worker thread timed out, forcing shutdown");
    }

    for (auto& worker : workers)
        worker.join();

    workers.clear();
}

void GeneratorService::enqueue (const Job& job)
{
    const std::lock_guard lock (mutex);

    if (stopping)
    {
        log ("enqueue: Rejected - service is stopping");
        return;
    }

    if (queue.size() >= maxWaitingJobs)
    {
        log ("WARNING: Queue full (" + juce::String (queue.size()) + "/" + juce::String (maxWaitingJobs) + "), dropping oldest job");
        queue.pop_front();
    }

    queue.push_back (job);
    changed.notify_one();
}

void GeneratorService::runWorker()
{
    std::unique_lock lock (mutex);

    for (;;)
    {
        changed.wait (lock, [this] { return stopping || ! queue.empty(); });

        if (stopping)
            break;

        const auto job = std::move (queue.front());
        queue.pop_front();

        lock.unlock();

        try
        {
            runJob (job);
        }
        catch (...)
        {
            log ("ERROR: a subscriber threw when it was told how a job ended");
        }

        lock.lock();
    }

    --numWorkersRunning;
    changed.notify_all();
}

void GeneratorService::runJob (const Job& job)
{
    log ("No engine named '" + job.engine + "' for: " + job.samplePath);
    publishError (job, "Unknown variation engine: " + job.engine);
}

void GeneratorService::publishError (const Job& job, const juce::String& message)
{
    bus.publish ("kv5.variation.error", makePayload ({ { "sampleIndex", job.sampleIndex },
                                                       { "sessionId", job.sessionId },
                                                       { "error", message },
                                                       { "recoverable", false } }));
}

} // namespace kv5
