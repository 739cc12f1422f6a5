#pragma once

#include "classification/SampleMetadata.h"

namespace kv5
{

/** Keeps each audio file's record in a sidecar beside it ("kick.wav.kv5meta"), and those it has seen in memory.

    A record is valid while its audio file has the size and the time that it names. Any thread may call it.
*/
class MetadataStore
{
public:
    using RecordsByPath = std::map<juce::String, SampleMetadata>;

    MetadataStore();

    /** After a false, sidecar and cache are as they were. */
    bool store (const juce::File& audioFile, const SampleMetadata& record);
    void storeBatch (const RecordsByPath& records);

    /** Valid records only. */
    std::optional<SampleMetadata> load (const juce::File& audioFile);
    RecordsByPath loadBatch (const juce::Array<juce::File>& audioFiles);
    void preloadDirectory (const juce::File& folder, bool recursive);

    /** A quick guess that reads nothing: whether there is a sidecar that is no older than the audio file. */
    bool hasValidMetadata (const juce::File& audioFile) const;

    /** True when no sidecar is left. */
    bool remove (const juce::File& audioFile);

    void clearCache();
    size_t getCacheSize() const;

    /** Paths in ascending order, from the cache alone and whether valid or not. */
    std::vector<juce::String> findByDrumType (DrumAnalyzer::DrumSubType subType) const;
    std::vector<juce::String> findLoops() const;
    std::vector<juce::String> findByTempoRange (float minBpm, float maxBpm) const;

private:
    void addToCache (const juce::File& audioFile, const SampleMetadata& record);
    std::optional<SampleMetadata> getFromCache (const juce::File& audioFile) const;
    void removeFromCache (const juce::File& audioFile);
    std::vector<juce::String> findInCache (const std::function<bool (const SampleMetadata&)>& matches) const;

    mutable std::mutex mutex;
    RecordsByPath cache;
};

} // namespace kv5
