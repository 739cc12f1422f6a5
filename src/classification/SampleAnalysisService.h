#pragma once

#include "analysis/DWTTempoDetector.h"
#include "classification/MetadataStore.h"
#include "core/EventBus.h"
#include "core/ServiceRegistry.h"
#include "core/Worker.h"

namespace kv5
{

/** Finds the drum type, tempo and loop facts of samples and keeps them in sidecars.

    Any thread may ask for an analysis. Queued ones run one after another between initialise() and shutdown(); their
    callbacks, which may be empty, run on the message thread and may do so after the service is gone.
*/
class SampleAnalysisService : public IService
{
public:
    struct AnalysisConfig
    {
        bool analyzeDrums = true;
        bool analyzeTempo = true;
        bool reservedFlag = true;
        bool useCache = true; ///< For analyzeSample() only; queued files are always analysed.
        bool forceReanalyze = false;
        DWTTempoDetector::Config dwtConfig;
    };

    /** Without success the record holds only what the file system says of the file, and is not stored. */
    using CompletionCallback = std::function<void (const juce::File&, const SampleMetadata&, bool success)>;

    /** Tells of each file as it is queued. */
    using ProgressCallback = std::function<void (int completed, int total, const juce::String& fileName)>;

    /** After a cancel, the total is the number of files that had been queued. */
    using FinishedCallback = std::function<void (int succeeded, int total)>;

    explicit SampleAnalysisService (EventBus&);
    ~SampleAnalysisService() override;

    void initialise() override;

    /** Completes the analysis in progress and drops the queued ones without a call. */
    void shutdown() override;

    /** Works on the caller's thread. */
    SampleMetadata analyzeSample (const juce::File& file);
    SampleMetadata analyzeSample (const juce::File& file, const AnalysisConfig& config);

    void analyzeSampleAsync (const juce::File& file, CompletionCallback onComplete);
    void analyzeSampleAsync (const juce::File& file, CompletionCallback onComplete, const AnalysisConfig& config);

    /** An empty list is finished at once, on the caller's thread. */
    void analyzeFiles (const juce::Array<juce::File>& files, CompletionCallback, ProgressCallback, FinishedCallback);
    void analyzeFiles (const juce::Array<juce::File>& files, CompletionCallback, ProgressCallback, FinishedCallback, const AnalysisConfig&);

    /** Lists the folder on the caller's thread. */
    void analyzeDirectory (const juce::File& folder, bool recursive, CompletionCallback, ProgressCallback, FinishedCallback);
    void analyzeDirectory (const juce::File& folder, bool recursive, CompletionCallback, ProgressCallback, FinishedCallback, const AnalysisConfig&);

    /** Stops a list that another thread is queuing right now. What is queued already is still analysed. */
    void cancelAnalysis();

    std::optional<SampleMetadata> getCachedMetadata (const juce::File& file) { return store.load (file); }

private:
    struct AnalysisTask
    {
        juce::File file;
        AnalysisConfig config;
        CompletionCallback callback;
    };

    std::optional<SampleMetadata> analyzeAndStore (const juce::File& file, const AnalysisConfig& config);

    /** To the worker, with the queue locked. */
    void handOver (AnalysisTask task);

    MetadataStore store;
    std::atomic<bool> cancelRequested { false };

    std::mutex queueMutex;
    std::vector<AnalysisTask> tasksBeforeStart;
    std::unique_ptr<Worker> worker; ///< Null unless initialised.
};

} // namespace kv5
