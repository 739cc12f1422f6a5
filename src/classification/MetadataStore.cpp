#include "classification/MetadataStore.h"
#include "core/Json.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"

namespace kv5
{

namespace
{
    constexpr TaggedLog logLine { "💾 [MetadataStore] " };
    constexpr TaggedLog logSuccess { "✅ [MetadataStore] " };
    constexpr TaggedLog logWarning { "⚠️ [MetadataStore] " };
    constexpr TaggedLog logFailure { "❌ [MetadataStore] " };

    constexpr const char* sidecarExtension = "kv5meta";

    juce::File getMetadataFile (const juce::File& audioFile)
    {
        return audioFile == juce::File() ? juce::File() : juce::File (audioFile.getFullPathName() + "." + sidecarExtension);
    }

    bool isMetadataValid (const juce::File& audioFile, const SampleMetadata& record)
    {
        return audioFile.existsAsFile() && audioFile.getSize() == record.fileSize
            && audioFile.getLastModificationTime().toMilliseconds() == record.lastModified;
    }

    bool writeMetadataFile (const juce::File& sidecar, const SampleMetadata& record)
    {
        if (sidecar != juce::File() && saveTextSafely (sidecar, juce::JSON::toString (record.toVar(), true)))
            return true;

        logFailure ("Failed to write: " + sidecar.getFullPathName());
        return false;
    }

    std::optional<SampleMetadata> readMetadataFile (const juce::File& sidecar)
    {
        const auto text = sidecar.loadFileAsString();

        if (text.isEmpty())
            return {};

        const auto json = parseJson (text);

        if (json.isVoid())
        {
            logWarning ("Failed to parse JSON: " + sidecar.getFileName());
            return {};
        }

        if (auto record = SampleMetadata::fromVar (json); record.version == SampleMetadata::currentVersion)
            return record;

        logWarning ("Outdated metadata version: " + sidecar.getFileName());
        return {};
    }
} // namespace

MetadataStore::MetadataStore()
{
    logLine ("Initialized");
}

bool MetadataStore::store (const juce::File& audioFile, const SampleMetadata& record)
{
    logLine ("Storing metadata for: " + audioFile.getFileName());
    const auto sidecar = getMetadataFile (audioFile);

    if (! writeMetadataFile (sidecar, record))
    {
        logFailure ("Failed to write metadata file");
        return false;
    }

    addToCache (audioFile, record);
    logSuccess ("Metadata stored: " + sidecar.getFileName());
    return true;
}

void MetadataStore::storeBatch (const RecordsByPath& records)
{
    const auto numStored = std::count_if (records.begin(), records.end(), [this] (const auto& entry) { return store (entry.first, entry.second); });
    logLine ("Batch stored " + juce::String (numStored) + "/" + juce::String (records.size()) + " metadata entries");
}

std::optional<SampleMetadata> MetadataStore::load (const juce::File& audioFile)
{
    if (auto cached = getFromCache (audioFile))
    {
        if (isMetadataValid (audioFile, *cached))
            return cached;

        logLine ("Cache invalidated for: " + audioFile.getFileName());
        removeFromCache (audioFile);
    }

    auto record = readMetadataFile (getMetadataFile (audioFile));

    if (! record)
        return {};

    if (! isMetadataValid (audioFile, *record))
    {
        logLine ("Metadata outdated for: " + audioFile.getFileName());
        return {};
    }

    addToCache (audioFile, *record);
    return record;
}

MetadataStore::RecordsByPath MetadataStore::loadBatch (const juce::Array<juce::File>& audioFiles)
{
    RecordsByPath records;

    for (const auto& audioFile : audioFiles)
        if (auto record = load (audioFile))
            records[audioFile.getFullPathName()] = std::move (*record);

    logLine ("Batch loaded " + juce::String (records.size()) + "/" + juce::String (audioFiles.size()) + " metadata entries");
    return records;
}

void MetadataStore::preloadDirectory (const juce::File& folder, bool recursive)
{
    logLine ("Preloading directory: " + folder.getFullPathName());
    int numLoaded = 0;

    for (const auto& sidecar : listFiles (folder, { sidecarExtension }, recursive))
    {
        const juce::File audioFile (sidecar.getFullPathName().upToLastOccurrenceOf (".", false, false));

        if (! audioFile.existsAsFile())
            continue;

        if (const auto record = readMetadataFile (sidecar); record && isMetadataValid (audioFile, *record))
        {
            addToCache (audioFile, *record);
            ++numLoaded;
        }
    }

    logLine ("Preloaded " + juce::String (numLoaded) + " metadata entries from directory");
}

bool MetadataStore::hasValidMetadata (const juce::File& audioFile) const
{
    const auto sidecar = getMetadataFile (audioFile);
    return sidecar.existsAsFile() && sidecar.getLastModificationTime() >= audioFile.getLastModificationTime();
}

bool MetadataStore::remove (const juce::File& audioFile)
{
    removeFromCache (audioFile);
    return getMetadataFile (audioFile).deleteFile();
}

void MetadataStore::clearCache()
{
    const std::lock_guard lock (mutex);
    cache.clear();
    logLine ("Cache cleared");
}

size_t MetadataStore::getCacheSize() const
{
    const std::lock_guard lock (mutex);
    return cache.size();
}

std::vector<juce::String> MetadataStore::findByDrumType (DrumAnalyzer::DrumSubType subType) const
{
    return findInCache ([=] (const SampleMetadata& record) { return record.drumType == subType; });
}

std::vector<juce::String> MetadataStore::findLoops() const
{
    return findInCache (&SampleMetadata::isLoop);
}

std::vector<juce::String> MetadataStore::findByTempoRange (float minBpm, float maxBpm) const
{
    return findInCache ([=] (const SampleMetadata& record) { return record.bpm >= minBpm && record.bpm <= maxBpm; });
}

void MetadataStore::addToCache (const juce::File& audioFile, const SampleMetadata& record)
{
    const std::lock_guard lock (mutex);
    cache[audioFile.getFullPathName()] = record;
}

std::optional<SampleMetadata> MetadataStore::getFromCache (const juce::File& audioFile) const
{
    const std::lock_guard lock (mutex);
    const auto found = cache.find (audioFile.getFullPathName());
    return found != cache.end() ? std::optional (found->second) : std::nullopt;
}

void MetadataStore::removeFromCache (const juce::File& audioFile)
{
    const std::lock_guard lock (mutex);
    cache.erase (audioFile.getFullPathName());
}

std::vector<juce::String> MetadataStore::findInCache (const std::function<bool (const SampleMetadata&)>& matches) const
{
    const std::lock_guard lock (mutex);
    std::vector<juce::String> paths;

    for (const auto& [path, record] : cache)
        if (matches (record))
            paths.push_back (path);

    return paths;
}

} // namespace kv5
