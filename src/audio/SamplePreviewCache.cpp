#include "audio/SamplePreviewCache.h"

#include "core/TaggedLog.h"
#include "core/Text.h"
#include "audio/AudioFileIO.h"

namespace kv5
{

static constexpr size_t bytesPerMegabyte = 1024 * 1024;

static constexpr TaggedLog logLine { "[SamplePreviewCache] " };

static size_t sizeInBytes (const juce::AudioBuffer<float>& buffer)
{
    return (size_t) buffer.getNumChannels() * (size_t) buffer.getNumSamples() * sizeof (float);
}

static juce::String inKilobytes (const juce::AudioBuffer<float>& buffer)
{
    return juce::String (sizeInBytes (buffer) / 1024) + " KB";
}

//==============================================================================
SamplePreviewCache::SamplePreviewCache (juce::AudioFormatManager& formats)
    : SamplePreviewCache (formats, Config())
{
}

SamplePreviewCache::SamplePreviewCache (juce::AudioFormatManager& formats, const Config& configToUse)
    : Thread ("SamplePreviewCacheLoader"), config (configToUse), formatManager (formats)
{
    logLine ("=== INITIALIZED ===");
    logLine ("Max cache size: " + juce::String (config.maxCacheBytes / bytesPerMegabyte) + " MB");
    startThread (Priority::low);
}

SamplePreviewCache::~SamplePreviewCache()
{
    logLine ("=== SHUTTING DOWN ===");

    // Without a time limit, after which the thread would be killed, perhaps inside a lock. It leaves at the next block.
    stopThread (-1);
    clearAll();
    logLine ("Shutdown complete");
}

juce::String SamplePreviewCache::makeKey (const juce::File& file)
{
    return juce::File::areFileNamesCaseSensitive() ? file.getFullPathName() : file.getFullPathName().toLowerCase();
}

//==============================================================================
void SamplePreviewCache::dropIfOutdated (const juce::File& file)
{
    const auto present = FileVersion::of (file);
    SharedBuffer removed; // freed after the lock

    const std::lock_guard<std::mutex> lock (cacheLock);

    if (const auto entry = entries.find (makeKey (file)); entry != entries.end() && present.exists() && present != entry->second.version)
        removed = removeEntry (makeKey (file));
}

bool SamplePreviewCache::isCached (const juce::File& file)
{
    dropIfOutdated (file);

    const std::lock_guard<std::mutex> lock (cacheLock);
    return entries.count (makeKey (file)) > 0;
}

std::optional<SamplePreviewCache::CacheEntry> SamplePreviewCache::use (const juce::File& file)
{
    dropIfOutdated (file);

    const std::lock_guard<std::mutex> lock (cacheLock);
    const auto entry = entries.find (makeKey (file));

    if (entry == entries.end())
    {
        ++misses;
        return {};
    }

    ++hits;
    recentlyUsed.splice (recentlyUsed.begin(), recentlyUsed, entry->second.lruPosition);
    return entry->second;
}

std::unique_ptr<SamplePreviewCache::CachedSample> SamplePreviewCache::getCachedSample (const juce::File& file)
{
    const auto entry = use (file);

    if (! entry)
        return nullptr;

    logLine ("CACHE HIT: " + file.getFileName());
    return std::make_unique<CachedSample> (CachedSample { *entry->sharedBuffer, entry->sampleRate, std::max<juce::int64> (entry->version.size, 0) });
}

std::pair<SamplePreviewCache::SharedBuffer, double> SamplePreviewCache::getSharedBuffer (const juce::File& file)
{
    if (const auto entry = use (file))
        return { entry->sharedBuffer, entry->sampleRate };

    return { nullptr, 0.0 };
}

SamplePreviewCache::Stats SamplePreviewCache::getStats() const
{
    Stats stats;
    stats.maxBytes = config.maxCacheBytes;
    stats.hits = hits;
    stats.misses = misses;

    {
        const std::lock_guard<std::mutex> lock (cacheLock);
        stats.totalBytes = totalBytes;
        stats.numEntries = (int) entries.size();
    }

    const std::lock_guard<std::mutex> lock (queueLock);
    stats.queueLength = (int) loadQueue.size();
    return stats;
}

//==============================================================================
SamplePreviewCache::SharedBuffer SamplePreviewCache::removeEntry (const juce::String& key)
{
    const auto entry = entries.find (key);

    if (entry == entries.end())
        return nullptr;

    const auto buffer = entry->second.sharedBuffer;
    totalBytes -= sizeInBytes (*buffer);
    recentlyUsed.erase (entry->second.lruPosition);
    entries.erase (entry);
    return buffer;
}

void SamplePreviewCache::insertEntry (const juce::String& key, SharedBuffer buffer, double sampleRate, FileVersion version)
{
    totalBytes += sizeInBytes (*buffer);
    recentlyUsed.push_front (key);
    entries[key] = { std::move (buffer), sampleRate, version, recentlyUsed.begin() };
}

bool SamplePreviewCache::evictLeastRecentlyUsed (size_t bytesNeeded, Evicted& evicted)
{
    const auto fits = [&] { return bytesNeeded <= config.maxCacheBytes && totalBytes <= config.maxCacheBytes - bytesNeeded; };

    while (! fits() && ! recentlyUsed.empty())
    {
        const auto key = recentlyUsed.back();
        evicted.emplace_back (key, removeEntry (key));
    }

    return fits();
}

void SamplePreviewCache::logEvicted (const Evicted& evicted)
{
    for (const auto& [key, buffer] : evicted)
        logLine ("LRU evicted: " + key + " (freed " + inKilobytes (*buffer) + ")");
}

//==============================================================================
void SamplePreviewCache::cacheBuffer (const juce::File& file, const juce::AudioBuffer<float>& buffer, double sampleRate)
{
    logLine ("=== cacheBuffer START === file: " + file.getFileName());

    if (buffer.getNumSamples() == 0 || buffer.getNumChannels() == 0)
    {
        logLine ("ERROR: Empty buffer, cannot cache");
        return;
    }

    logLine ("Buffer: " + juce::String (buffer.getNumChannels()) + " ch, " + juce::String (buffer.getNumSamples()) + " samples, "
             + juce::String (juce::roundToInt (sampleRate)) + " Hz, " + inKilobytes (buffer));

    const auto key = makeKey (file);
    const auto version = FileVersion::of (file);
    const auto bytesNeeded = sizeInBytes (buffer);

    // Copied before the lock is taken, so that no reader waits for it.
    auto copy = bytesNeeded <= config.maxCacheBytes ? std::make_shared<const juce::AudioBuffer<float>> (buffer) : nullptr;

    SharedBuffer replaced;
    Evicted evicted;
    bool fits = false;
    size_t newTotal = 0;

    {
        const std::lock_guard<std::mutex> lock (cacheLock);
        replaced = removeEntry (key);
        fits = evictLeastRecentlyUsed (bytesNeeded, evicted);

        if (fits)
            insertEntry (key, std::move (copy), sampleRate, version);

        newTotal = totalBytes;
    }

    if (replaced != nullptr)
        logLine ("Replaced existing cache entry");

    logEvicted (evicted);

    if (! fits)
    {
        logLine ("Not enough cache space for buffer");
        return;
    }

    logLine (utf8 ("✅ Cached buffer for: ") + file.getFileName() + " (total cache: " + juce::String (newTotal / bytesPerMegabyte) + " MB)");
    notifyListeners (file);
}

void SamplePreviewCache::invalidateFile (const juce::File& file)
{
    SharedBuffer removed;

    {
        const std::lock_guard<std::mutex> lock (cacheLock);
        removed = removeEntry (makeKey (file));
    }

    if (removed != nullptr)
        logLine ("Invalidated: " + file.getFileName());
}

void SamplePreviewCache::clearAll()
{
    std::map<juce::String, CacheEntry> removed;

    {
        const std::lock_guard<std::mutex> lock (cacheLock);
        removed.swap (entries);
        recentlyUsed.clear();
        totalBytes = 0;
    }

    if (! removed.empty())
        logLine ("Cleared all (" + juce::String (removed.size()) + " samples)");
}

//==============================================================================
void SamplePreviewCache::requestPreload (const juce::Array<juce::File>& files, bool hasPriority)
{
    int numQueued = 0;

    {
        const std::lock_guard<std::mutex> lock (queueLock);

        for (const auto& file : files)
        {
            if (isCached (file) || ! queuedKeys.insert (makeKey (file)).second)
                continue;

            loadQueue.insert (hasPriority ? loadQueue.begin() : loadQueue.end(), file);
            ++numQueued;
        }
    }

    if (numQueued == 0)
        return;

    logLine ("Queued " + juce::String (numQueued) + " files for preload (priority=" + (hasPriority ? "true" : "false") + ")");
    notify();
}

void SamplePreviewCache::stopLoading()
{
    {
        const std::lock_guard<std::mutex> lock (queueLock);
        loadQueue.clear();
        queuedKeys.clear();
    }

    logLine ("Load queue cleared");
}

std::optional<juce::File> SamplePreviewCache::takeNextFile()
{
    const std::lock_guard<std::mutex> lock (queueLock);

    if (loadQueue.empty())
        return {};

    auto file = loadQueue.front();
    loadQueue.pop_front();
    queuedKeys.erase (makeKey (file));
    return file;
}

//==============================================================================
void SamplePreviewCache::run()
{
    logLine ("Background loader thread started");

    while (! threadShouldExit())
    {
        wait (-1);
        const auto numLoaded = loadQueuedFiles();

        if (numLoaded > 0)
        {
            logLine ("Batch loaded: " + juce::String (numLoaded) + " samples");
            callAsyncWhileAlive (alive, [this, numLoaded]
                                 { listeners.call ([numLoaded] (Listener& listener) { listener.loadingComplete (numLoaded); }); });
        }
    }

    logLine ("Background loader thread exiting");
}

int SamplePreviewCache::loadQueuedFiles()
{
    int numLoaded = 0;

    while (! threadShouldExit())
    {
        const auto file = takeNextFile();

        if (! file)
            break;

        try
        {
            if (file->existsAsFile() && ! isCached (*file) && loadSample (*file))
                ++numLoaded;
        }
        catch (const std::exception&) // no memory, or a decoder that chokes on the file
        {
            logLine ("Failed to read audio: " + file->getFileName());
        }

        if (numLoaded % 3 == 0)
            yield();
    }

    return numLoaded;
}

bool SamplePreviewCache::loadSample (const juce::File& file)
{
    const auto startMs = juce::Time::getMillisecondCounterHiRes();
    const auto version = FileVersion::of (file); // first, so that a change during the reading shows
    auto audio = decode (file);

    if (! audio)
        return false;

    const auto buffer = std::make_shared<const juce::AudioBuffer<float>> (std::move (audio->buffer));

    {
        const std::lock_guard<std::mutex> lock (cacheLock);
        const auto key = makeKey (file);

        if (entries.count (key) > 0)
            return false; // somebody handed in the audio meanwhile, which may be newer

        insertEntry (key, buffer, audio->sampleRate, version);
    }

    logLine ("Loaded: " + file.getFileName() + " (" + inKilobytes (*buffer) + ", "
             + juce::String (juce::Time::getMillisecondCounterHiRes() - startMs, 1) + "ms)");
    notifyListeners (file);
    return true;
}

std::optional<LoadedAudio> SamplePreviewCache::decode (const juce::File& file)
{
    const std::unique_ptr<juce::AudioFormatReader> reader (formatManager.createReaderFor (file));

    if (reader == nullptr)
    {
        logLine ("Failed to create reader: " + file.getFileName());
        return {};
    }

    const auto seconds = (double) reader->lengthInSamples / reader->sampleRate;

    if (isTooLong (seconds))
    {
        logLine ("Sample too long, skipping: " + file.getFileName() + " (" + juce::String (seconds, 1) + "s)");
        return {};
    }

    if (! makeRoomFor (*reader))
    {
        logLine ("Not enough cache space for: " + file.getFileName());
        return {};
    }

    auto audio = readWholeFile (*reader, [this] { return threadShouldExit(); });

    if (! audio)
        logLine ("Failed to read audio: " + file.getFileName());

    return audio;
}

bool SamplePreviewCache::makeRoomFor (const juce::AudioFormatReader& reader)
{
    const auto numFrames = (size_t) juce::jmax ((juce::int64) 0, reader.lengthInSamples);
    Evicted evicted;
    bool fits = false;

    {
        const std::lock_guard<std::mutex> lock (cacheLock);
        fits = evictLeastRecentlyUsed (reader.numChannels * numFrames * sizeof (float), evicted);
    }

    logEvicted (evicted);
    return fits;
}

//==============================================================================
void SamplePreviewCache::addListener (Listener* listener)
{
    if (listener != nullptr)
        listeners.add (listener);
}

void SamplePreviewCache::removeListener (Listener* listener)
{
    listeners.remove (listener);
}

void SamplePreviewCache::notifyListeners (const juce::File& file)
{
    callAsyncWhileAlive (alive, [this, file]
                         { listeners.call ([&file] (Listener& listener) { listener.sampleLoaded (file); }); });
}

} // namespace kv5
