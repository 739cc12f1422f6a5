#pragma once

#include "classification/ml/TrainingSample.h"
#include "core/JsonStoreFile.h"

#include <unordered_set>

namespace kv5::ml
{

/** Every example the learning classifier has been given, one for each file. Loads when made and saves when destroyed.

    Any thread may call anything; asking for counts never waits for the disk.
*/
class TrainingDataStore
{
public:
    /** All samples, and how many adds and updates no model has been trained on yet. */
    struct Snapshot
    {
        std::vector<TrainingSample> samples;
        int numNew = 0;
    };

    TrainingDataStore();
    explicit TrainingDataStore (const juce::File& dataFolder);
    ~TrainingDataStore();

    void load();

    /** Writes the file when there are unsaved changes: another running program may have written it meanwhile. */
    bool save();

    /** These replace the sample of the same path, unless the path is empty. They don't save. */
    void addSample (const DrumFeatures& features, int label, const juce::String& filePath);
    void addSampleWithTags (const DrumFeatures& features, HitTags tags, const juce::String& filePath);
    void addCustomCategorySample (const DrumFeatures& features, const juce::String& categoryId, const juce::String& filePath);

    /** False when there was none. */
    bool removeSamplesForFiles (const std::unordered_set<juce::String>& filePaths);
    void removeSamplesForFile (const juce::String& filePath) { removeSamplesForFiles ({ filePath }); }

    /** A sample whose path another file has taken stays, without a path. */
    void followMovedFiles (const std::vector<std::pair<juce::File, juce::File>>& moves);

    void clear();
    bool deleteStorageFile();

    std::vector<TrainingSample> getSamples() const { return getSnapshot().samples; }
    Snapshot getSnapshot() const;

    /** What was added since the snapshot was taken still counts as new. */
    void markTrainedOn (const Snapshot& snapshot);
    int getNewSamplesSinceTraining() const;

    int getSampleCount() const;
    bool hasEnoughSamples (int minimum) const { return getSampleCount() >= minimum; }
    std::array<int, numModelClasses> getClassCounts() const;

    /** A sample without tags counts under the tag of its class, or under HitTag::None. */
    std::map<HitTags, int> getCountsByTag() const;
    std::map<juce::String, int> getCountsByCustomCategory() const;

    juce::File getStorageFile() const { return storage.getFile(); }

private:
    /** Returns the number of samples when one was appended, nothing when one was replaced. */
    std::optional<int> put (TrainingSample sample);
    bool fromJson (const juce::var& json);
    void indexPaths();

    /** Returns what it was. */
    bool setHasUnsavedChanges (bool isUnsaved);

    std::mutex fileMutex; ///< Taken before `mutex`, so that an older state is never written after a newer one.
    JsonStoreFile storage;

    mutable std::mutex mutex;
    std::vector<TrainingSample> samples;
    std::unordered_map<juce::String, size_t> indexOfPath;
    int newSamplesSinceTraining = 0;
    bool hasUnsavedChanges = false;

    JUCE_DECLARE_NON_COPYABLE (TrainingDataStore)
};

} // namespace kv5::ml
