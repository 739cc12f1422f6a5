#include "classification/ml/DrumMLClassifier.h"

#include "core/TaggedLog.h"

namespace kv5::ml
{

namespace
{
constexpr TaggedLog logLine { "[DrumMLClassifier] " }, logQueue { "[DrumMLClassifier] [QUEUE] " };

constexpr size_t filesPerProgressLine = 50;

juce::String outOf (size_t part, size_t whole)
{
    return juce::String (part) + "/" + juce::String (whole);
}
} // namespace

/** Files to learn from: each as the class beside it, or all as one of the user's own categories. */
struct DrumMLClassifier::TrainingJob
{
    static TrainingJob forCustomCategory (const std::vector<juce::File>& customFiles, const juce::String& categoryId)
    {
        TrainingJob job { {}, categoryId };

        for (const auto& file : customFiles)
            job.files.emplace_back (file, DrumCategory::Custom);

        return job;
    }

    bool isCustom() const noexcept { return customCategoryId.has_value(); }
    juce::String describe() const { return juce::String (files.size()) + " files" + (isCustom() ? ", category: " + *customCategoryId : ""); }

    LabelledFiles files;
    std::optional<juce::String> customCategoryId;
};

void DrumMLClassifier::startWorkerThread()
{
    worker = std::make_unique<Worker> ("DrumMLClassifier");
    logLine ("Background training worker started");
    worker->add ([] (const Worker::Job&) { logLine ("Worker loop started"); });
}

void DrumMLClassifier::stopWorkerThread()
{
    std::unique_lock lock (workerMutex);
    auto stopping = std::move (worker);
    lock.unlock();

    if (stopping == nullptr)
        return;

    stopRequested = true;
    logLine ("Stopping background training worker...");
    stopping.reset();
    logLine ("Worker loop ended");
    logLine ("Background training worker stopped");
}

void DrumMLClassifier::enqueueBatchTraining (const LabelledFiles& files)
{
    if (! files.empty())
        enqueue ({ files, {} });
}

void DrumMLClassifier::enqueueCustomCategoryTraining (const std::vector<juce::File>& files, const juce::String& categoryId)
{
    if (! files.empty())
        enqueue (TrainingJob::forCustomCategory (files, categoryId));
}

void DrumMLClassifier::runInBackground (Worker::Work work)
{
    const std::lock_guard lock (workerMutex);

    if (worker == nullptr)
        return;

    ++pendingJobs;
    worker->add ([this, queued = std::move (work)] (const Worker::Job& job)
                 {
                     const juce::ScopeGuard countDown { [this] { --pendingJobs; } };
                     queued (job);
                 });
}

void DrumMLClassifier::enqueue (TrainingJob job)
{
    logLine ((job.isCustom() ? "Enqueued custom category training: " : "Enqueued batch training: ") + job.describe()
             + ", pending jobs: " + juce::String (pendingJobs + 1));

    runInBackground ([this, queued = std::move (job)] (const Worker::Job&) { processJob (queued); });
}

void DrumMLClassifier::processJob (const TrainingJob& job)
{
    if (stopRequested)
        return;

    logQueue ((job.isCustom() ? "Processing custom category batch: " : "Processing standard batch: ") + job.describe());
    const auto numFiles = job.files.size();
    size_t numRecorded = 0;

    for (size_t i = 0; i < numFiles && ! stopRequested; ++i)
    {
        if (recordFileOf (job, i))
            ++numRecorded;

        if ((i + 1) % filesPerProgressLine == 0)
            logQueue ("Progress: " + outOf (i + 1, numFiles));
    }

    // What a stopped job has recorded is written when the store is destroyed.
    if (numRecorded > 0 && ! stopRequested)
    {
        logQueue ("Saving " + juce::String (numRecorded) + (job.isCustom() ? " custom samples..." : " samples..."));
        trainingData->save();
        forceRetrain();
    }

    logQueue ((job.isCustom() ? "Custom category batch complete: " : "Standard batch complete: ") + outOf (numRecorded, numFiles));
}

int DrumMLClassifier::recordCorrectionBatch (const LabelledFiles& files, const Progress& onProgress)
{
    return recordBatch ({ files, {} }, onProgress);
}

int DrumMLClassifier::recordCustomCategoryBatch (const std::vector<juce::File>& files, const juce::String& categoryId, const Progress& onProgress)
{
    return recordBatch (TrainingJob::forCustomCategory (files, categoryId), onProgress);
}

int DrumMLClassifier::recordBatch (const TrainingJob& job, const Progress& onProgress)
{
    const juce::String heading (job.isCustom() ? "=== CUSTOM CATEGORY BATCH RECORDING" : "=== BATCH RECORDING");
    const auto numFiles = job.files.size();
    size_t numRecorded = 0;

    logLine (heading + " START ===");

    if (job.isCustom())
        logLine ("Category ID: " + *job.customCategoryId);

    logLine ("Files to process: " + juce::String (numFiles));

    for (size_t i = 0; i < numFiles; ++i)
    {
        if (! recordFileOf (job, i))
        {
            logLine ("Skipping non-existent file: " + job.files[i].first.getFileName());
            continue;
        }

        ++numRecorded;

        if (onProgress != nullptr)
            onProgress ((float) (i + 1) / (float) numFiles);

        if ((i + 1) % filesPerProgressLine == 0 || i + 1 == numFiles)
            logLine ((job.isCustom() ? "Custom batch progress: " : "Batch progress: ") + outOf (i + 1, numFiles) + " ("
                     + juce::String (numRecorded) + " recorded)");
    }

    logLine ("Saving " + juce::String (numRecorded) + (job.isCustom() ? " custom category samples..." : " samples..."));
    trainingData->save();
    logLine ("Retraining model...");
    forceRetrain();
    logLine (heading + " COMPLETE ===");
    logLine ("Recorded: " + outOf (numRecorded, numFiles));
    return (int) numRecorded;
}

bool DrumMLClassifier::recordFileOf (const TrainingJob& job, size_t index)
{
    const auto& [file, category] = job.files[index];

    if (! file.existsAsFile())
        return false;

    const auto features = extractor.extractFeatures (file);

    if (job.isCustom())
        trainingData->addCustomCategorySample (features, *job.customCategoryId, file.getFullPathName());
    else
        trainingData->addSample (features, (int) category, file.getFullPathName());

    return true;
}

} // namespace kv5::ml
