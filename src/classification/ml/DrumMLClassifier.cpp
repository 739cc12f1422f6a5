#include "classification/ml/DrumMLClassifier.h"

#include "core/DataPaths.h"
#include "core/TaggedLog.h"
#include "core/Text.h"

namespace kv5::ml
{

namespace
{
constexpr TaggedLog logLine { "[DrumMLClassifier] " };

constexpr float confidenceOfRules = 0.6f;

std::atomic<DrumMLClassifier*> livingInstance { nullptr };

juce::String classNumber (DrumCategory category)
{
    return "class " + juce::String ((int) category);
}

/** Not through juce::File: a source may be a bare name. */
juce::String describeSource (const juce::String& path)
{
    return path.isEmpty() ? "(no path)" : path.fromLastOccurrenceOf (juce::File::getSeparatorString(), false, false);
}
} // namespace

DrumMLClassifier& DrumMLClassifier::getInstance()
{
    juce::StringPool::getGlobalPool(); // made first, so destroyed last: the saves at exit need it

    static DrumMLClassifier instance (DataPaths::getUserDataDirectory());
    livingInstance = &instance;
    return instance;
}

void DrumMLClassifier::stopBackgroundWork()
{
    if (auto* instance = livingInstance.load())
        instance->stopWorkerThread();
}

DrumMLClassifier::DrumMLClassifier (const juce::File& dataFolder) : modelStorage (dataFolder.getChildFile ("drum_ml_model.json"))
{
    logLine ("=== INITIALIZING ===");
    trainingData = std::make_unique<TrainingDataStore> (dataFolder);
    loadModel();
    startWorkerThread();
    logLine ("  Training samples: " + juce::String (getTrainingSampleCount()));
    logLine ("  ML ready: " + yesOrNo (isMLReady()));

    if (! isMLReady() && getSamplesNeededForTraining() == 0)
    {
        logLine ("Training data exists but no model - starting training on startup...");
        checkAndRetrain();
    }

    logLine ("=== INITIALIZED ===");
}

DrumMLClassifier::~DrumMLClassifier()
{
    if (livingInstance == this)
        livingInstance = nullptr;

    stopWorkerThread();

    const std::lock_guard lock (trainMutex);

    if (isModelUnsaved)
        saveModel();
}

//==============================================================================
DrumMLClassifier::ClassificationResult DrumMLClassifier::classify (const juce::File& file) const
{
    if (! file.existsAsFile())
    {
        logLine ("File not found: " + file.getFileName());
        return {};
    }

    const auto result = classifyFeatures (extractor.extractFeatures (file));
    const juce::String confidence (result.confidence, 2);

    if (result.usedML)
        logLine ("ML prediction: " + classNumber (result.category) + " (conf=" + confidence + ")");
    else if (result.mlReady)
        logLine ("ML low confidence (" + confidence + "), using rules: " + classNumber (result.ruleCategory));
    else
        logLine ("ML not ready, using rules: " + classNumber (result.ruleCategory));

    return result;
}

DrumMLClassifier::ClassificationResult DrumMLClassifier::classify (const juce::AudioBuffer<float>& buffer, double sampleRate) const
{
    return classifyFeatures (extractor.extractFeatures (buffer, sampleRate));
}

DrumMLClassifier::ClassificationResult DrumMLClassifier::classifyFeatures (const DrumFeatures& features) const
{
    ClassificationResult result;
    result.features = features;
    result.ruleCategory = convertAnalyzerResult (features);
    result.ruleConfidence = confidenceOfRules;

    if (const auto current = getModel(); current->isTrained)
    {
        const auto prediction = current->predict (features);
        result.mlReady = true;
        result.category = (DrumCategory) prediction.predictedClass;
        result.confidence = prediction.confidence;
        result.usedML = prediction.confidence >= confidenceThreshold;
    }

    return result;
}

DrumCategory DrumMLClassifier::convertAnalyzerResult (const DrumFeatures& features) noexcept
{
    const auto dominantHz = features.dominantFrequency;
    const auto transientHz = features.transientCentroid;
    const auto flatness = features.spectralFlatness;

    if (dominantHz < 200.0f || transientHz < 250.0f)
        return DrumCategory::Kick;

    if ((transientHz > 4000.0f || dominantHz > 4000.0f) && flatness > 0.5f)
        return DrumCategory::HiHat;

    if (dominantHz > 3000.0f || (transientHz > 3000.0f && flatness < 0.5f))
        return DrumCategory::Cymbal;

    if (dominantHz < 1000.0f && flatness > 0.35f)
        return DrumCategory::Snare;

    if (dominantHz < 1500.0f && flatness < 0.4f)
        return DrumCategory::Tom;

    return dominantHz >= 800.0f ? DrumCategory::Perc : DrumCategory::Other;
}

//==============================================================================
void DrumMLClassifier::recordCorrection (const juce::File& file, DrumCategory category)
{
    if (file.existsAsFile())
        recordCorrection (extractor.extractFeatures (file), category, file.getFullPathName());
}

void DrumMLClassifier::recordCorrection (const DrumFeatures& features, DrumCategory category, const juce::String& sourcePath)
{
    logLine ("Recording correction: " + classNumber (category) + " for " + describeSource (sourcePath));
    trainingData->addSample (features, (int) category, sourcePath);
    saveAndCheck();
}

void DrumMLClassifier::recordCorrectionWithTags (const juce::AudioBuffer<float>& buffer, double sampleRate, HitTags tags,
                                                 const juce::String& sourcePath)
{
    recordCorrectionWithTags (extractor.extractFeatures (buffer, sampleRate), tags, sourcePath);
}

void DrumMLClassifier::recordCorrectionWithTags (const DrumFeatures& features, HitTags tags, const juce::String& sourcePath)
{
    addSampleWithTags (features, tags, sourcePath);
    saveAndCheck();
}

void DrumMLClassifier::recordCorrectionsWithTags (const std::vector<TaggedSound>& sounds, double sampleRate)
{
    for (const auto& sound : sounds)
        addSampleWithTags (extractor.extractFeatures (sound.audio, sampleRate), sound.tags, sound.sourcePath);

    saveAndCheck();
}

void DrumMLClassifier::addSampleWithTags (const DrumFeatures& features, HitTags tags, const juce::String& sourcePath)
{
    logLine ("Recording correction with tags: " + getTagString (tags) + " for " + describeSource (sourcePath));
    trainingData->addSampleWithTags (features, tags, sourcePath);
}

void DrumMLClassifier::recordCustomCategoryCorrection (const juce::File& file, const juce::String& categoryId)
{
    if (file.existsAsFile())
        recordCustomCategoryCorrection (extractor.extractFeatures (file), categoryId, file.getFullPathName());
}

void DrumMLClassifier::recordCustomCategoryCorrection (const juce::AudioBuffer<float>& buffer, double sampleRate,
                                                       const juce::String& categoryId, const juce::String& sourcePath)
{
    recordCustomCategoryCorrection (extractor.extractFeatures (buffer, sampleRate), categoryId, sourcePath);
}

void DrumMLClassifier::recordCustomCategoryCorrection (const DrumFeatures& features, const juce::String& categoryId,
                                                       const juce::String& sourcePath)
{
    logLine ("Recording custom category correction: " + categoryId + " for " + describeSource (sourcePath));
    trainingData->addCustomCategorySample (features, categoryId, sourcePath);
    saveAndCheck();
}

void DrumMLClassifier::forgetCorrections (const std::vector<juce::File>& files)
{
    std::unordered_set<juce::String> paths;

    for (const auto& file : files)
        paths.insert (file.getFullPathName());

    if (! trainingData->removeSamplesForFiles (paths))
        return;

    trainingData->save();
    const std::lock_guard lock (trainMutex);

    if (! isMLReady() || trainWhileLocked())
        return;

    if (knowsForgottenClass())
    {
        setModel ({});
        saveModel();
        return;
    }

    auto remaining = *getModel();
    remaining.examples = trainingData->getSamples();
    setModel (std::move (remaining));
}

bool DrumMLClassifier::knowsForgottenClass() const
{
    const auto current = getModel();
    const auto counts = trainingData->getClassCounts();

    for (size_t label = 0; label < counts.size(); ++label)
        if (counts[label] == 0 && current->knowsClass ((int) label))
            return true;

    return false;
}

void DrumMLClassifier::followMovedFiles (const std::vector<std::pair<juce::File, juce::File>>& moves)
{
    trainingData->followMovedFiles (moves);
    trainingData->save();
}

void DrumMLClassifier::saveAndCheck()
{
    trainingData->save();
    checkAndRetrain();
}

//==============================================================================
void DrumMLClassifier::checkAndRetrain()
{
    const auto isDue = [this]
    {
        return isMLReady() ? trainingData->getNewSamplesSinceTraining() >= retrainInterval : getSamplesNeededForTraining() == 0;
    };

    logLine ("New samples since training: " + juce::String (trainingData->getNewSamplesSinceTraining()));

    if (! isDue())
        return;

    const std::lock_guard lock (trainMutex);

    if (! isDue()) // the training that we waited for has done it
        return;

    logLine (isMLReady() ? "Retraining - " + juce::String (trainingData->getNewSamplesSinceTraining()) + " new corrections"
                         : "First training - enough samples collected");
    trainWhileLocked();
}

bool DrumMLClassifier::forceRetrain()
{
    const std::lock_guard lock (trainMutex);
    return trainWhileLocked();
}

bool DrumMLClassifier::trainWhileLocked()
{
    logLine ("=== TRAINING MODEL ===");
    const auto snapshot = trainingData->getSnapshot();
    GradientBoostingModel trained;

    if (! trained.train (snapshot.samples))
    {
        logLine ("Training failed");
        return false;
    }

    setModel (std::move (trained));
    trainingData->markTrainedOn (snapshot);
    saveModel();
    logLine ("Training complete!");
    return true;
}

bool DrumMLClassifier::clearTrainingData()
{
    const std::lock_guard lock (trainMutex);
    trainingData->clear();
    setModel ({});

    isModelUnsaved = ! modelStorage.remove();
    return trainingData->deleteStorageFile() && ! isModelUnsaved;
}

//==============================================================================
int DrumMLClassifier::getSamplesNeededForTraining() const
{
    return std::max (0, GradientBoostingModel::minTrainingSamples - getTrainingSampleCount());
}

juce::String DrumMLClassifier::getStatusString() const
{
    if (isMLReady())
        return "ML Active (" + juce::String (getTrainingSampleCount()) + " samples)";

    const auto numNeeded = getSamplesNeededForTraining();
    return numNeeded == 0 ? "Ready to train" : "Need " + juce::String (numNeeded) + " more samples";
}

std::shared_ptr<const GradientBoostingModel> DrumMLClassifier::getModel() const
{
    const std::lock_guard lock (modelMutex);
    return model;
}

void DrumMLClassifier::setModel (GradientBoostingModel newModel)
{
    auto shared = std::make_shared<const GradientBoostingModel> (std::move (newModel));

    const std::lock_guard lock (modelMutex);
    model.swap (shared);
}

void DrumMLClassifier::loadModel()
{
    GradientBoostingModel loaded;
    const auto outcome = modelStorage.load ([&] (const juce::var& json) { return loaded.fromJson (json); });
    loaded.examples = trainingData->getSamples();
    setModel (std::move (loaded));

    if (outcome == JsonStoreFile::Outcome::missing)
        logLine ("No saved model found");
    else if (outcome == JsonStoreFile::Outcome::loaded)
        logLine ("Loaded model from: " + getModelFile().getFullPathName());
}

void DrumMLClassifier::saveModel()
{
    isModelUnsaved = ! modelStorage.saveText (juce::JSON::toString (getModel()->toJson(), true));
    logLine ((isModelUnsaved ? "ERROR: Could not save model to: " : "Saved model to: ") + getModelFile().getFullPathName());
}

} // namespace kv5::ml
