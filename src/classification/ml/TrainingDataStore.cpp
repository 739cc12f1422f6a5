#include "classification/ml/TrainingDataStore.h"

#include "classification/DrumCategory.h"
#include "core/DataPaths.h"
#include "core/Json.h"
#include "core/TaggedLog.h"

namespace kv5::ml
{

namespace
{
constexpr TaggedLog logLine { "[TrainingDataStore] " };

constexpr int oldestFileVersion = 1, fileVersion = 2;
constexpr int customCategoryLabel = -1;

/** By label. Of several tags on one hit, the first here decides its class. */
constexpr std::array tagOfClass { HitTag::K, HitTag::S, HitTag::H, HitTag::T, HitTag::C, HitTag::P };

int labelForTags (HitTags tags)
{
    for (size_t label = 0; label < tagOfClass.size(); ++label)
        if ((tags & tagOfClass[label]) != 0)
            return (int) label;

    return (int) DrumCategory::Other;
}

HitTags tagsToCountUnder (const TrainingSample& sample)
{
    const auto classHasTag = sample.label >= 0 && sample.label < (int) tagOfClass.size();
    return sample.tags == HitTag::None && classHasTag ? tagOfClass[(size_t) sample.label] : sample.tags;
}

/** Training sorts by the features, which a NaN makes impossible. */
DrumFeatures madeFinite (DrumFeatures features)
{
    for (const auto& field : drumFeatureFields)
        if (! std::isfinite (features.*field.member))
            features.*field.member = DrumFeatures().*field.member;

    return features;
}

TrainingSample sampleFromJson (const juce::var& json)
{
    DrumFeatures features;

    if (const auto& stored = json["features"]; isJsonObject (stored))
        for (const auto& field : drumFeatureFields)
            features.*field.member = stored[field.key];

    return { madeFinite (features),
             json["label"],
             (HitTags) (int) json["tags"],
             json["filePath"].toString(),
             juce::Time ((juce::int64) json["timestamp"]),
             json["customCategoryId"].toString() };
}

void writeMember (juce::OutputStream& out, const char* before, const char* key, const juce::var& value)
{
    out << before << '"' << key << "\": ";
    juce::JSON::writeToStream (out, value, true);
}

void writeSample (juce::OutputStream& out, const TrainingSample& sample)
{
    const auto* before = "{\"features\": {";

    for (const auto& field : drumFeatureFields)
        writeMember (out, std::exchange (before, ", "), field.key, sample.features.*field.member);

    writeMember (out, "}, ", "label", sample.label);
    writeMember (out, ", ", "tags", (int) sample.tags);
    writeMember (out, ", ", "filePath", sample.filePath);
    writeMember (out, ", ", "timestamp", sample.timestamp.toMilliseconds());

    if (sample.customCategoryId.isNotEmpty())
        writeMember (out, ", ", "customCategoryId", sample.customCategoryId);

    out << '}';
}

/** Without a tree of objects in between: a large library is megabytes, written after every correction. */
juce::String toJsonText (const std::vector<TrainingSample>& samples)
{
    juce::MemoryOutputStream out;
    out << "{\"version\": " << fileVersion << ", \"samples\": [";
    const auto* before = "";

    for (const auto& sample : samples)
    {
        out << std::exchange (before, ", ");
        writeSample (out, sample);
    }

    out << "]}";
    return out.toUTF8();
}
} // namespace

TrainingDataStore::TrainingDataStore() : TrainingDataStore (DataPaths::getUserDataDirectory()) {}

TrainingDataStore::TrainingDataStore (const juce::File& dataFolder) : storage (dataFolder.getChildFile ("ml_training_data.json"))
{
    load();
}

TrainingDataStore::~TrainingDataStore()
{
    save();
}

void TrainingDataStore::load()
{
    const std::lock_guard fileLock (fileMutex);
    logLine (getStorageFile().existsAsFile() ? "Loading from: " + getStorageFile().getFullPathName() : "No existing training data file");

    const auto outcome = storage.load ([this] (const juce::var& json) { return fromJson (json); });

    if (outcome == JsonStoreFile::Outcome::loaded)
        logLine ("Loaded " + juce::String (getSampleCount()) + " samples");
    else if (outcome != JsonStoreFile::Outcome::missing)
        logLine ("ERROR: Failed to parse training data");
}

bool TrainingDataStore::fromJson (const juce::var& json)
{
    if (! isJsonObject (json))
        return false;

    const int version = json["version"];

    if (version < oldestFileVersion || version > fileVersion)
    {
        logLine ("Unknown version: " + juce::String (version));
        return false;
    }

    logLine ("Loading version " + juce::String (version) + " data");
    std::vector<TrainingSample> loaded;

    for (const auto& sample : jsonElements (json["samples"]))
        if (isJsonObject (sample))
            loaded.push_back (sampleFromJson (sample));

    const std::lock_guard lock (mutex);
    samples = std::move (loaded);
    hasUnsavedChanges = false;
    indexPaths();
    return true;
}

bool TrainingDataStore::save()
{
    const std::lock_guard fileLock (fileMutex);

    if (! setHasUnsavedChanges (false))
        return true;

    const auto current = getSamples();
    logLine ("Saving " + juce::String (current.size()) + " samples to: " + getStorageFile().getFullPathName());

    const auto isSaved = storage.saveText (toJsonText (current));
    logLine (isSaved ? "Save complete" : "ERROR: Could not open file for writing");

    if (! isSaved)
        setHasUnsavedChanges (true);

    return isSaved;
}

bool TrainingDataStore::setHasUnsavedChanges (bool isUnsaved)
{
    const std::lock_guard lock (mutex);
    return std::exchange (hasUnsavedChanges, isUnsaved);
}

void TrainingDataStore::addSample (const DrumFeatures& features, int label, const juce::String& filePath)
{
    if (const auto count = put ({ features, label, HitTag::None, filePath, {}, {} }))
        logLine ("Added sample #" + juce::String (*count) + " (class " + juce::String (label) + ")");
    else
        logLine ("Updated sample for: " + filePath);
}

void TrainingDataStore::addSampleWithTags (const DrumFeatures& features, HitTags tags, const juce::String& filePath)
{
    if (const auto count = put ({ features, labelForTags (tags), tags, filePath, {}, {} }))
        logLine ("Added sample #" + juce::String (*count) + " with tags: " + getTagString (tags));
    else
        logLine ("Updated sample with tags: " + getTagString (tags) + " for: " + filePath);
}

void TrainingDataStore::addCustomCategorySample (const DrumFeatures& features, const juce::String& categoryId, const juce::String& filePath)
{
    if (const auto count = put ({ features, customCategoryLabel, HitTag::CUSTOM, filePath, {}, categoryId }))
        logLine ("Added custom category sample #" + juce::String (*count) + " category: " + categoryId);
    else
        logLine ("Updated custom category sample: " + categoryId + " for: " + filePath);
}

std::optional<int> TrainingDataStore::put (TrainingSample sample)
{
    sample.features = madeFinite (sample.features);
    sample.timestamp = juce::Time::getCurrentTime();

    const std::lock_guard lock (mutex);
    ++newSamplesSinceTraining;
    hasUnsavedChanges = true;

    if (const auto known = indexOfPath.find (sample.filePath); known != indexOfPath.end())
    {
        auto& stored = samples[known->second];

        if (sample.label != customCategoryLabel)
            sample.customCategoryId = stored.customCategoryId;

        stored = std::move (sample);
        return {};
    }

    samples.push_back (sample);

    if (sample.filePath.isNotEmpty())
        indexOfPath.emplace (sample.filePath, samples.size() - 1);

    return (int) samples.size();
}

void TrainingDataStore::indexPaths()
{
    indexOfPath.clear();

    for (size_t i = 0; i < samples.size(); ++i)
        if (samples[i].filePath.isNotEmpty())
            indexOfPath.emplace (samples[i].filePath, i);
}

bool TrainingDataStore::removeSamplesForFiles (const std::unordered_set<juce::String>& filePaths)
{
    const std::lock_guard lock (mutex);
    const auto removed = std::remove_if (samples.begin(), samples.end(), [&] (const auto& sample) { return filePaths.count (sample.filePath) > 0; });

    if (removed == samples.end())
        return false;

    samples.erase (removed, samples.end());
    hasUnsavedChanges = true;
    indexPaths();
    logLine ("Removed samples for: " + (filePaths.size() == 1 ? *filePaths.begin() : juce::String (filePaths.size()) + " files"));
    return true;
}

void TrainingDataStore::followMovedFiles (const std::vector<std::pair<juce::File, juce::File>>& moves)
{
    const std::lock_guard lock (mutex);

    const auto changePath = [this] (const juce::File& from, const juce::String& to)
    {
        if (const auto known = indexOfPath.find (from.getFullPathName()); known != indexOfPath.end())
        {
            samples[known->second].filePath = to;
            hasUnsavedChanges = true;
        }
    };

    // In two rounds over the old index, since one file may have moved to where another lay.
    for (const auto& move : moves)
        changePath (move.second, {});

    for (const auto& [oldFile, newFile] : moves)
        changePath (oldFile, newFile.getFullPathName());

    indexPaths();
}

void TrainingDataStore::clear()
{
    const std::lock_guard lock (mutex);
    samples.clear();
    indexOfPath.clear();
    newSamplesSinceTraining = 0;
    hasUnsavedChanges = true;
    logLine ("Cleared all training data");
}

bool TrainingDataStore::deleteStorageFile()
{
    const std::lock_guard fileLock (fileMutex);

    if (! storage.remove())
        return false;

    const std::lock_guard lock (mutex);
    hasUnsavedChanges = ! samples.empty();
    return true;
}

TrainingDataStore::Snapshot TrainingDataStore::getSnapshot() const
{
    const std::lock_guard lock (mutex);
    return { samples, newSamplesSinceTraining };
}

void TrainingDataStore::markTrainedOn (const Snapshot& snapshot)
{
    const std::lock_guard lock (mutex);
    newSamplesSinceTraining = std::max (0, newSamplesSinceTraining - snapshot.numNew);
}

int TrainingDataStore::getNewSamplesSinceTraining() const
{
    const std::lock_guard lock (mutex);
    return newSamplesSinceTraining;
}

int TrainingDataStore::getSampleCount() const
{
    const std::lock_guard lock (mutex);
    return (int) samples.size();
}

std::array<int, numModelClasses> TrainingDataStore::getClassCounts() const
{
    const std::lock_guard lock (mutex);
    std::array<int, numModelClasses> counts {};

    for (const auto& sample : samples)
        if (isModelClass (sample.label))
            ++counts[(size_t) sample.label];

    return counts;
}

std::map<HitTags, int> TrainingDataStore::getCountsByTag() const
{
    const std::lock_guard lock (mutex);
    std::map<HitTags, int> counts;

    for (const auto& sample : samples)
        ++counts[tagsToCountUnder (sample)];

    return counts;
}

std::map<juce::String, int> TrainingDataStore::getCountsByCustomCategory() const
{
    const std::lock_guard lock (mutex);
    std::map<juce::String, int> counts;

    for (const auto& sample : samples)
        if ((sample.tags & HitTag::CUSTOM) != 0 && sample.customCategoryId.isNotEmpty())
            ++counts[sample.customCategoryId];

    return counts;
}

} // namespace kv5::ml
