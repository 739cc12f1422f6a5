#include "classification/SampleAnalysisService.h"
#include "analysis/TempoAnalyzer.h"
#include "audio/AudioFileIO.h"
#include "audio/AudioFormats.h"
#include "audio/MonoMix.h"
#include "classification/SpotlightBrowser.h"
#include "core/ErrorText.h"
#include "core/TaggedLog.h"

namespace kv5
{

namespace
{
    using Service = SampleAnalysisService;

    constexpr TaggedLog logLine { "🎵 [SampleAnalysisService] " };
    constexpr TaggedLog logSuccess { "✅ [SampleAnalysisService] " };
    constexpr TaggedLog logWarning { "⚠️ [SampleAnalysisService] " };
    constexpr TaggedLog logFailure { "❌ [SampleAnalysisService] " };

    SampleMetadata describeFile (const juce::File& file)
    {
        SampleMetadata record;
        record.filePath = file.getFullPathName();
        record.fileName = file.getFileName();
        record.fileSize = file.getSize();
        record.lastModified = file.getLastModificationTime().toMilliseconds();
        return record;
    }

    /** The channels are let go before the analysis, which needs the memory for a whole song. */
    std::optional<std::vector<float>> readMono (const juce::File& file, SampleMetadata& record)
    {
        const auto reader = openAudioFile (file);
        const auto audio = reader != nullptr ? readWholeFile (*reader) : std::nullopt;

        if (! audio)
            return {};

        record.sampleRate = audio->sampleRate;
        record.numChannels = audio->buffer.getNumChannels();
        record.duration = (float) audio->buffer.getNumSamples() / (float) audio->sampleRate;
        return mixAllChannels (audio->buffer);
    }

    void runDrumAnalysis (const juce::AudioBuffer<float>& mono, SampleMetadata& record)
    {
        logLine ("Running drum analysis...");

        const auto drum = DrumAnalyzer().analyze (mono, record.sampleRate);
        record.drumType = drum.subType;
        record.dominantFrequency = drum.dominantFrequency;
        record.spectralFlatness = drum.spectralFlatness;
        record.classificationConfidence = drum.confidence;
        record.color = drum.colour;
    }

    void runTempoAnalysis (const juce::AudioBuffer<float>& mono, const DWTTempoDetector::Config& config, SampleMetadata& record)
    {
        logLine ("Running tempo analysis...");
        logLine ("Using DWT tempo detector (db4 wavelet)");

        const auto tempo = DWTTempoDetector::detect (mono, record.sampleRate, config);
        record.bpm = tempo.bpm;
        record.tempoConfidence = tempo.confidence;
        logLine ("DWT Result: " + juce::String (tempo.bpm, 2) + " BPM (conf: " + juce::String (tempo.confidence * 100.0f, 1) + "%)");
        logLine ("Windows analyzed: " + juce::String (tempo.windowEstimates.size()));

        const auto loop = TempoAnalyzer().analyze (mono, record.sampleRate);
        record.isLoop = loop.isLoop;
        record.loopLengthBeats = loop.loopLengthBeats;
        record.downbeatIndex = loop.downbeatIndex;
        record.downbeatConfidence = loop.downbeatConfidence;
    }

    /** Empty when the file can't be read. Its analysers are its own, so several may run at once. */
    std::optional<SampleMetadata> runAnalysis (const juce::File& file, const Service::AnalysisConfig& config)
    {
        auto record = describeFile (file);
        auto samples = readMono (file, record);

        if (! samples)
        {
            logFailure ("Failed to load: " + record.fileName);
            return {};
        }

        auto* const channel = samples->data();
        const juce::AudioBuffer<float> mono (&channel, 1, (int) samples->size());

        if (config.analyzeDrums)
            runDrumAnalysis (mono, record);

        if (config.analyzeTempo)
            runTempoAnalysis (mono, config.dwtConfig, record);

        logSuccess ("Analysis complete: " + record.fileName + " [" + record.getDrumTypeName()
                    + (record.isLoop ? ", " + juce::String (record.bpm, 1) + " BPM]" : "]"));
        return record;
    }

    /** The state of one list of files, shared by its callbacks. */
    struct Batch
    {
        Service::CompletionCallback onComplete;
        Service::ProgressCallback onProgress;
        Service::FinishedCallback onFinished;

        std::atomic<int> numOpen { 1 }; ///< The files to come, and one for the queuing itself.
        int numCompleted = 0, numSucceeded = 0;

        void complete (const juce::File& file, const SampleMetadata& record, bool success)
        {
            ++numCompleted;
            numSucceeded += success ? 1 : 0;
            juce::NullCheckedInvocation::invoke (onComplete, file, record, success);
            closeOne();
        }

        void closeOne()
        {
            if (--numOpen == 0)
                juce::NullCheckedInvocation::invoke (onFinished, numSucceeded, numCompleted);
        }
    };
} // namespace

SampleAnalysisService::SampleAnalysisService (EventBus&)
{
    logLine ("Created");
}

SampleAnalysisService::~SampleAnalysisService()
{
    SampleAnalysisService::shutdown();
}

void SampleAnalysisService::initialise()
{
    logLine ("=== INITIALIZING ===");
    const std::lock_guard lock (queueMutex);

    if (worker == nullptr)
    {
        worker = std::make_unique<Worker> ("SampleAnalysisService");
        worker->add ([] (const Worker::Job&) { logLine ("Worker thread started"); });

        for (auto& task : std::exchange (tasksBeforeStart, {}))
            handOver (std::move (task));
    }

    logSuccess ("Initialized with background worker");
}

void SampleAnalysisService::shutdown()
{
    logLine ("=== SHUTTING DOWN ===");

    std::unique_lock lock (queueMutex);
    auto ending = std::move (worker);
    lock.unlock();

    if (ending != nullptr)
    {
        ending->cancel();
        ending.reset();
        logLine ("Worker thread stopped");
    }

    logSuccess ("Shutdown complete");
}

SampleMetadata SampleAnalysisService::analyzeSample (const juce::File& file)
{
    return analyzeSample (file, {});
}

SampleMetadata SampleAnalysisService::analyzeSample (const juce::File& file, const AnalysisConfig& config)
{
    logLine ("Analyzing: " + file.getFileName());

    if (config.useCache && ! config.forceReanalyze)
    {
        if (const auto cached = store.load (file))
        {
            logSuccess ("Loaded from cache");
            return *cached;
        }
    }

    return analyzeAndStore (file, config).value_or (describeFile (file));
}

void SampleAnalysisService::analyzeSampleAsync (const juce::File& file, CompletionCallback onComplete)
{
    analyzeSampleAsync (file, std::move (onComplete), {});
}

void SampleAnalysisService::analyzeSampleAsync (const juce::File& file, CompletionCallback onComplete, const AnalysisConfig& config)
{
    AnalysisTask task { file, config, std::move (onComplete) };
    const std::lock_guard lock (queueMutex);

    if (worker != nullptr)
        handOver (std::move (task));
    else
        tasksBeforeStart.push_back (std::move (task));
}

void SampleAnalysisService::analyzeFiles (const juce::Array<juce::File>& files, CompletionCallback onComplete, ProgressCallback onProgress,
                                          FinishedCallback onFinished)
{
    analyzeFiles (files, std::move (onComplete), std::move (onProgress), std::move (onFinished), {});
}

void SampleAnalysisService::analyzeFiles (const juce::Array<juce::File>& files, CompletionCallback onComplete, ProgressCallback onProgress,
                                          FinishedCallback onFinished, const AnalysisConfig& config)
{
    if (files.isEmpty())
    {
        juce::NullCheckedInvocation::invoke (onFinished, 0, 0);
        return;
    }

    cancelRequested = false;
    const std::shared_ptr<Batch> batch (new Batch { std::move (onComplete), std::move (onProgress), std::move (onFinished) });

    for (const auto& file : files)
    {
        if (cancelRequested)
        {
            logWarning ("Analysis cancelled");
            break;
        }

        if (batch->onProgress != nullptr)
            juce::MessageManager::callAsync ([batch, total = files.size(), name = file.getFileName()]
                                             { batch->onProgress (batch->numCompleted, total, name); });

        ++batch->numOpen;
        analyzeSampleAsync (file, [batch] (const auto&... result) { batch->complete (result...); }, config);
    }

    juce::MessageManager::callAsync ([batch] { batch->closeOne(); });
}

void SampleAnalysisService::analyzeDirectory (const juce::File& folder, bool recursive, CompletionCallback onComplete,
                                              ProgressCallback onProgress, FinishedCallback onFinished)
{
    analyzeDirectory (folder, recursive, std::move (onComplete), std::move (onProgress), std::move (onFinished), {});
}

void SampleAnalysisService::analyzeDirectory (const juce::File& folder, bool recursive, CompletionCallback onComplete,
                                              ProgressCallback onProgress, FinishedCallback onFinished, const AnalysisConfig& config)
{
    logLine ("Analyzing directory: " + folder.getFullPathName());
    const auto files = SpotlightBrowser::getAudioFiles (folder, SpotlightBrowser::allAudioWildcard, recursive);
    logLine ("Found " + juce::String (files.size()) + " audio files");

    analyzeFiles (files, std::move (onComplete), std::move (onProgress), std::move (onFinished), config);
}

void SampleAnalysisService::cancelAnalysis()
{
    cancelRequested = true;
    logLine ("Cancel requested");
}

std::optional<SampleMetadata> SampleAnalysisService::analyzeAndStore (const juce::File& file, const AnalysisConfig& config)
{
    try
    {
        auto record = runAnalysis (file, config);

        if (record)
            store.store (file, *record);

        return record;
    }
    catch (const std::exception& error)
    {
        logFailure ("Exception: " + describeError (error));
        return {};
    }
}

void SampleAnalysisService::handOver (AnalysisTask taskToRun)
{
    worker->add ([this, task = std::move (taskToRun)] (const Worker::Job&)
                 {
                     const auto result = analyzeAndStore (task.file, task.config);

                     // Not through the job, whose posts end with the worker: the last analysis is still reported.
                     if (task.callback != nullptr)
                         juce::MessageManager::callAsync ([task, record = result.value_or (describeFile (task.file)), success = result.has_value()]
                                                          { task.callback (task.file, record, success); });
                 });
}

} // namespace kv5
