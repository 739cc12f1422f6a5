#pragma once

#include "core/EventBus.h"
#include "core/ServiceRegistry.h"

#include <condition_variable>
#include <deque>

namespace kv5
{

/** Runs variation jobs on a few worker threads and reports on the event bus how they end. */
class GeneratorService final : public IService
{
public:
    /** One request for variations of a sample. */
    struct Job
    {
        int sampleIndex = -1;
        juce::String samplePath;
        juce::String engine { "simple" };
        int count = 10;
        juce::String sessionId; // names the folder of the results and marks every event of the job
        float mutationRate = 0.8f;
        float mutationStrength = 0.3f;
        bool preserveADSR = true;
        juce::NamedValueSet params;
    };

    explicit GeneratorService (EventBus& bus);
    ~GeneratorService() override;

    void initialise() override;
    void shutdown() override;

    /** Any thread. When too many jobs wait, the oldest is given up. */
    void enqueue (const Job& job);

private:
    void runWorker();
    void runJob (const Job& job);
    void publishError (const Job& job, const juce::String& message);
    void stopWorkers();

    EventBus& bus;
    std::vector<std::thread> workers;

    std::mutex mutex; // guards all below
    std::condition_variable changed;
    std::deque<Job> queue;
    int numWorkersRunning = 0;
    bool stopping = false;
};

} // namespace kv5
