#pragma once

#include "core/EventBus.h"
#include "core/ServiceRegistry.h"
#include "variations/VariationTypes.h"

#include <condition_variable>
#include <deque>

namespace kv5
{

/** Runs variation jobs on a few worker threads and writes their results into a temporary folder for each session.

    The workers publish "kv5.variation.progress" before every file, then "kv5.variation.ready" or "kv5.variation.error".
*/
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
        EffectToggles toggles;
    };

    explicit GeneratorService (EventBus& bus);
    ~GeneratorService() override;

    void initialise() override;

    /** Waits for the engines that are at work. Their jobs end with the files they have; waiting jobs never run. */
    void shutdown() override;

    /** Any thread. When too many jobs wait, the oldest is given up. */
    void enqueue (const Job& job);

private:
    void workerLoop();
    void workerCopyJob (const Job& job);
    juce::Result runJob (const Job& job);
    void publishProgress (const Job& job, int current, int total);
    void publishReady (const Job& job, const juce::StringArray& paths);
    void publishError (const Job& job, const juce::String& message);
    void stopWorkers();

    EventBus& bus;
    std::vector<std::thread> workers;
    std::atomic<int> numActiveJobs { 0 };

    std::mutex mutex; // guards all below
    std::condition_variable changed;
    std::deque<Job> queue;
    int numWorkersRunning = 0;
    std::atomic<bool> stopping { false }; // running jobs read it without the mutex
};

} // namespace kv5
