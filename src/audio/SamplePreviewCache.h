#pragma once

#include "core/FileVersion.h"
#include "core/Liveness.h"
#include "audio/AudioFileIO.h"

#include <deque>
#include <list>
#include <set>

namespace kv5
{

/** Keeps decoded samples in memory, so that they can be played at once and without touching the disk.

    A background thread decodes the files that are asked for. When the byte budget is full, the samples that
    were not used for longest make room. An entry goes by the full path and is dropped when it is asked for and
    the file there has another size or time; one whose file is away, with its drive perhaps, plays on.
    All functions may be called on any thread but the audio thread, listeners are
    added, removed and called on the message thread, and the cache is destroyed there.
*/
class SamplePreviewCache : public juce::Thread
{
public:
    struct Config
    {
        size_t maxCacheBytes = 256 * 1024 * 1024;
        int maxSampleDurationMs = 10000;
        int numLoaderThreads = 1; ///< Not read: a single thread keeps the disk reading in sequence.
    };

    struct CachedSample
    {
        juce::AudioBuffer<float> buffer;
        double sampleRate = 0.0;
        juce::int64 fileSize = 0; ///< In bytes, 0 when there was no such file.
    };

    struct Stats
    {
        size_t totalBytes = 0;
        size_t maxBytes = 0;
        int numEntries = 0;
        int queueLength = 0;
        int hits = 0;
        int misses = 0;
    };

    class Listener
    {
    public:
        virtual ~Listener() = default;

        virtual void sampleLoaded (const juce::File& file) = 0;

        /** The loader has worked off its queue and loaded this many files, at least one. */
        virtual void loadingComplete (int count) { juce::ignoreUnused (count); }
    };

    using SharedBuffer = std::shared_ptr<const juce::AudioBuffer<float>>;

    /** The manager is one filled by registerAudioFormats(), and outlives the cache. */
    explicit SamplePreviewCache (juce::AudioFormatManager& formats);
    SamplePreviewCache (juce::AudioFormatManager& formats, const Config& config);
    ~SamplePreviewCache() override;

    /** Whether a file of this length is left out by the loader. */
    bool isTooLong (double seconds) const noexcept { return seconds * 1000.0 > config.maxSampleDurationMs; }

    /** Counts as no use of the sample. */
    bool isCached (const juce::File& file);

    /** A copy for callers that change the audio, or null. */
    std::unique_ptr<CachedSample> getCachedSample (const juce::File& file);

    /** The cached audio itself with its sample rate, or null and 0. */
    std::pair<SharedBuffer, double> getSharedBuffer (const juce::File& file);

    /** Queues the files that are neither cached nor queued yet, with priority in front of all others, last file first. */
    void requestPreload (const juce::Array<juce::File>& files, bool hasPriority);

    void invalidateFile (const juce::File& file);

    /** Takes audio that is already decoded. What was cached for the file goes, even if the new audio doesn't fit. */
    void cacheBuffer (const juce::File& file, const juce::AudioBuffer<float>& buffer, double sampleRate);

    void clearAll();

    /** Forgets the files that wait; the one being decoded is finished. */
    void stopLoading();

    Stats getStats() const;

    void addListener (Listener* listener);
    void removeListener (Listener* listener);

private:
    struct CacheEntry
    {
        SharedBuffer sharedBuffer;
        double sampleRate = 0.0;
        FileVersion version;
        std::list<juce::String>::iterator lruPosition;
    };

    /** What left the cache under its lock, to be logged and freed once the lock is released. */
    using Evicted = std::vector<std::pair<juce::String, SharedBuffer>>;

    static juce::String makeKey (const juce::File& file);
    static void logEvicted (const Evicted& evicted);

    void dropIfOutdated (const juce::File& file);

    /** Counts a hit or a miss and makes the entry the newest. */
    std::optional<CacheEntry> use (const juce::File& file);

    void run() override;
    int loadQueuedFiles();
    std::optional<juce::File> takeNextFile();
    bool loadSample (const juce::File& file);
    std::optional<LoadedAudio> decode (const juce::File& file);
    bool makeRoomFor (const juce::AudioFormatReader& reader);
    void notifyListeners (const juce::File& file);

    // The caller of these holds the cache lock.
    SharedBuffer removeEntry (const juce::String& key);
    void insertEntry (const juce::String& key, SharedBuffer buffer, double sampleRate, FileVersion version);
    bool evictLeastRecentlyUsed (size_t bytesNeeded, Evicted& evicted);

    const Config config;
    juce::AudioFormatManager& formatManager;

    mutable std::mutex cacheLock; // never held while taking queueLock
    std::map<juce::String, CacheEntry> entries;
    std::list<juce::String> recentlyUsed; // newest first
    size_t totalBytes = 0;

    mutable std::mutex queueLock;
    std::deque<juce::File> loadQueue;
    std::set<juce::String> queuedKeys;

    std::atomic<int> hits { 0 }, misses { 0 };
    juce::ListenerList<Listener> listeners;
    Liveness alive;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (SamplePreviewCache)
};

} // namespace kv5
