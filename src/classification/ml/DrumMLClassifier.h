#pragma once

#include "classification/DrumCategory.h"
#include "classification/ml/FeatureExtractor.h"
#include "classification/ml/GradientBoostingModel.h"
#include "classification/ml/TrainingDataStore.h"
#include "core/Worker.h"

namespace kv5::ml
{

/** Tells what drum a sample is, and learns from the user's corrections: the model is first trained at 50 samples and
    again after every 20 corrections. Until then fixed rules answer.

    Any thread may call anything. Classifying and the status never wait for a training. The record functions write all
    samples to disk and may train before they return, so they belong on a worker.
*/
class DrumMLClassifier
{
public:
    struct ClassificationResult
    {
        DrumCategory category = DrumCategory::Other; ///< The model's answer, however unsure.
        float confidence = 0.0f;
        bool mlReady = false;
        DrumCategory ruleCategory = DrumCategory::Other;
        float ruleConfidence = 0.5f;
        bool usedML = false; ///< The model's confidence reaches the threshold; else ruleCategory is the better answer.
        DrumFeatures features;
    };

    using LabelledFiles = std::vector<std::pair<juce::File, DrumCategory>>;
    using Progress = std::function<void (float fraction)>;

    /** The program's classifier, with its files in the user data folder. */
    static DrumMLClassifier& getInstance();

    /** Ends the worker of the program's classifier, if there is one. The instance outlives the loggers; its worker must not. */
    static void stopBackgroundWork();

    explicit DrumMLClassifier (const juce::File& dataFolder);
    ~DrumMLClassifier();

    //==============================================================================
    /** The default result when the file doesn't exist. */
    ClassificationResult classify (const juce::File& file) const;
    ClassificationResult classify (const juce::AudioBuffer<float>& buffer, double sampleRate) const;

    /** For callers that keep the features of their samples. Never null; a training makes a new one. */
    std::shared_ptr<const GradientBoostingModel> getModel() const;

    /** The class by the fixed rules. */
    static DrumCategory convertAnalyzerResult (const DrumFeatures& features) noexcept;

    void setConfidenceThreshold (float threshold) noexcept { confidenceThreshold = threshold; }

    std::atomic<float> confidenceThreshold { 0.7f };
    std::atomic<int> retrainInterval { 20 }; ///< The number of corrections after which a trained model is trained again.

    //==============================================================================
    /** A correction replaces an earlier one of the same path, unless the path is empty. Missing files are ignored. */
    void recordCorrection (const juce::File& file, DrumCategory category);
    void recordCorrection (const DrumFeatures& features, DrumCategory category, const juce::String& sourcePath);

    void recordCorrectionWithTags (const juce::AudioBuffer<float>& buffer, double sampleRate, HitTags tags, const juce::String& sourcePath);
    void recordCorrectionWithTags (const DrumFeatures& features, HitTags tags, const juce::String& sourcePath);

    struct TaggedSound
    {
        juce::AudioBuffer<float> audio;
        HitTags tags;
        juce::String sourcePath;
    };

    /** Saves once, since that writes all that was ever taught. */
    void recordCorrectionsWithTags (const std::vector<TaggedSound>& sounds, double sampleRate);

    void recordCustomCategoryCorrection (const juce::File& file, const juce::String& categoryId);
    void recordCustomCategoryCorrection (const DrumFeatures& features, const juce::String& categoryId, const juce::String& sourcePath);
    void recordCustomCategoryCorrection (const juce::AudioBuffer<float>& buffer, double sampleRate, const juce::String& categoryId,
                                         const juce::String& sourcePath);

    /** Takes back the corrections of these files and trains without them. When too few are left for that, the model only
        loses these examples, unless it knows a class of which no sample is left: then it goes.
    */
    void forgetCorrections (const std::vector<juce::File>& files);

    /** Lets the corrections stay with their files, each moved from the first path to the second. */
    void followMovedFiles (const std::vector<std::pair<juce::File, juce::File>>& moves);

    /** Return at once. The classifier's worker records the files, then saves and trains once. */
    void enqueueBatchTraining (const LabelledFiles& files);
    void enqueueCustomCategoryTraining (const std::vector<juce::File>& files, const juce::String& categoryId);
    int getNumPendingJobs() const noexcept { return pendingJobs; }

    /** Runs other work on that worker, after what is queued: for callers that may be gone before a training ends.
        Unlike a queued folder, it still runs when the program quits first, told to stop.
    */
    void runInBackground (Worker::Work work);

    /** The work of the queued jobs on the calling thread; they return the number of files recorded. */
    int recordCorrectionBatch (const LabelledFiles& files, const Progress& onProgress = {});
    int recordCustomCategoryBatch (const std::vector<juce::File>& files, const juce::String& categoryId, const Progress& onProgress = {});

    /** Trains on all samples, on the calling thread. False when they don't suffice; the old model then stays. */
    bool forceRetrain();

    /** Forgets all samples and the model, after a running training has ended. False when one of their files is left. */
    bool clearTrainingData();

    //==============================================================================
    bool isMLReady() const { return getModel()->isTrained; }
    int getTrainingSampleCount() const { return trainingData->getSampleCount(); }
    int getSamplesNeededForTraining() const;
    juce::String getStatusString() const;

    std::map<HitTags, int> getCountsByTag() const { return trainingData->getCountsByTag(); }
    std::map<juce::String, int> getCountsByCustomCategory() const { return trainingData->getCountsByCustomCategory(); }

    juce::File getModelFile() const { return modelStorage.getFile(); }
    juce::File getTrainingDataFile() const { return trainingData->getStorageFile(); }

private:
    struct TrainingJob;

    ClassificationResult classifyFeatures (const DrumFeatures& features) const;

    void setModel (GradientBoostingModel newModel);
    void loadModel();
    void saveModel();

    bool knowsForgottenClass() const;

    void addSampleWithTags (const DrumFeatures& features, HitTags tags, const juce::String& sourcePath);
    void saveAndCheck();
    void checkAndRetrain();
    bool trainWhileLocked();

    void startWorkerThread();
    void stopWorkerThread();
    void enqueue (TrainingJob job);
    void processJob (const TrainingJob& job);
    int recordBatch (const TrainingJob& job, const Progress& onProgress);
    bool recordFileOf (const TrainingJob& job, size_t index);

    const FeatureExtractor extractor {};
    std::unique_ptr<TrainingDataStore> trainingData;

    std::mutex trainMutex; ///< Held for a whole training, and for every use of the model's file.
    JsonStoreFile modelStorage;
    bool isModelUnsaved = false;

    mutable std::mutex modelMutex; ///< Guards only the pointer: a model never changes once it is in use.
    std::shared_ptr<const GradientBoostingModel> model;

    std::atomic<int> pendingJobs { 0 };
    std::atomic<bool> stopRequested { false };
    std::mutex workerMutex;
    std::unique_ptr<Worker> worker; ///< Null once stopped.

    JUCE_DECLARE_NON_COPYABLE (DrumMLClassifier)
};

} // namespace kv5::ml
