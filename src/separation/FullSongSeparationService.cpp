#include "separation/FullSongSeparationService.h"
#include "core/ErrorText.h"
#include "core/EventBus.h"
#include "core/TaggedLog.h"

namespace kv5
{

static const std::string progressTopic = "fullSong.separation.progress";
static const std::string messageTopic = "fullSong.separation.message";
static const std::string cancelledTopic = "fullSong.separation.cancelled";
static const std::string errorTopic = "fullSong.separation.error";
static const std::string completeTopic = "fullSong.separation.complete";
static const std::string batchCompleteTopic = "fullSong.separation.batch.complete";

static constexpr TaggedLog logLine { "[FullSongSep] " };

static bool hasDrumStem (const FullSongService::Result& separation)
{
    return separation.error.isEmpty() && separation.drumStemFile.existsAsFile();
}

FullSongSeparationService::FullSongSeparationService (EventBus& bus)
    : eventBus (bus)
{
}

FullSongSeparationService::~FullSongSeparationService()
{
    logLine ("=== dtor START ===");
    alive.expire();
    cancelRequested = true;
    joinWorker();
    logLine ("=== dtor END ===");
}

void FullSongSeparationService::initialise()
{
    logLine ("=== initialise ===");
}

void FullSongSeparationService::shutdown()
{
    logLine ("=== shutdown START ===");
    cancelRequested = true;
    joinWorker();
    logLine ("=== shutdown END ===");
}

//==============================================================================
bool FullSongSeparationService::startSeparation (const juce::File& song)
{
    logLine ("=== startSeparation ===");
    logLine ("  source: " + song.getFullPathName());

    if (! start (song, {}, "Starting separation...", [this, song] { separateOne (song); }))
        return false;

    logLine ("  worker thread launched");
    return true;
}

bool FullSongSeparationService::startBatchSeparation (const std::vector<juce::File>& songs)
{
    logLine ("=== startBatchSeparation === (" + juce::String (songs.size()) + " files)");

    if (songs.empty())
    {
        logLine ("  empty source list - ignored");
        return false;
    }

    if (! start (songs.front(), songs, "Starting batch separation...", [this, songs] { separateBatch (songs); }))
        return false;

    logLine ("  batch worker thread launched");
    return true;
}

/** The batch is empty for a run of one song. */
bool FullSongSeparationService::start (const juce::File& firstSong,
                                       const std::vector<juce::File>& batch,
                                       const juce::String& message,
                                       std::function<void()> work)
{
    const juce::ScopedLock oneStartAtATime (workerLock);

    if (state == running)
    {
        logLine ("  ALREADY RUNNING - request ignored");
        return false;
    }

    joinWorker();

    {
        const juce::ScopedLock scope (lock);
        currentSourceFile = firstSong;
        currentMessage = message;
        result = {};
        batchSources = batch;
        batchResults.clear();
    }

    cancelRequested = false;
    resultConsumed = true;
    batchResultConsumed = true;
    state = running;
    publishLater ({ { progressTopic, 0 }, { messageTopic, message } });

    try
    {
        worker = std::thread ([this, work = std::move (work)] { runGuarded (work); });
        return true;
    }
    catch (const std::exception& e)
    {
        logLine ("  worker thread not launched: " + describeError (e));
        finishFailed (describeError (e));
        return false;
    }
}

void FullSongSeparationService::joinWorker()
{
    const juce::ScopedLock oneStartAtATime (workerLock);

    if (! worker.joinable())
        return;

    logLine ("joinWorker: waiting for worker to exit...");
    worker.join();
    logLine ("joinWorker: worker joined");
}

void FullSongSeparationService::runGuarded (const std::function<void()>& work)
{
    juce::String error;

    try
    {
        work();
        return;
    }
    catch (const std::exception& e)
    {
        error = describeError (e);
    }
    catch (...)
    {
        error = "Unknown error";
    }

    logLine ("[worker] FAILED: " + error);
    finishFailed (error);
}

//==============================================================================
void FullSongSeparationService::separateOne (const juce::File& song)
{
    logLine ("[worker] thread started");
    FullSongService engine (eventBus);
    engine.initialise();

    logLine ("[worker] calling FullSongService::separateDrums...");
    const auto separation = engine.separateDrums (song, makeConfig (0, 1), "fullSong_");
    logLine ("[worker] separateDrums returned");
    engine.shutdown();

    if (cancelRequested)
    {
        logLine ("[worker] cancelled");
        finishCancelled();
        return;
    }

    if (! hasDrumStem (separation))
    {
        const auto error = separation.error.isNotEmpty() ? separation.error : "Drum stem file missing after separation";
        logLine ("[worker] FAILED: " + error);
        finishFailed (error);
        return;
    }

    const auto drumStemPath = separation.drumStemFile.getFullPathName();
    logLine ("[worker] SUCCESS - drum stem: " + drumStemPath);

    {
        const juce::ScopedLock scope (lock);
        result = { song, separation.drumStemFile, {} };
    }

    resultConsumed = false;
    state = done;
    publishLater ({ { progressTopic, 100 }, { completeTopic, drumStemPath } });
}

void FullSongSeparationService::separateBatch (const std::vector<juce::File>& songs)
{
    const auto numSongs = (int) songs.size();
    logLine ("[batch worker] thread started, " + juce::String (numSongs) + " files");

    FullSongService engine (eventBus);
    engine.initialise();
    std::vector<juce::File> drumStems;

    for (int index = 0; index < numSongs && ! cancelRequested; ++index)
        if (const auto drumStem = separateBatchSong (engine, songs[(size_t) index], index, numSongs); drumStem != juce::File())
            drumStems.push_back (drumStem);

    engine.shutdown();

    if (cancelRequested)
    {
        logLine ("[batch worker] cancelled");
        finishCancelled();
        return;
    }

    if (drumStems.empty())
    {
        logLine ("[batch worker] no stems produced");
        finishFailed ("No drum stems were extracted from the batch.");
        return;
    }

    logLine ("[batch worker] DONE - " + juce::String (drumStems.size()) + " stems extracted");
    juce::Array<juce::var> paths;

    for (const auto& stem : drumStems)
        paths.add (stem.getFullPathName());

    {
        const juce::ScopedLock scope (lock);
        batchResults = std::move (drumStems);
    }

    batchResultConsumed = false;
    state = done;
    publishLater ({ { progressTopic, 100 }, { batchCompleteTopic, paths } });
}

/** Returns the drum stem, or an empty file when the song failed or the batch was cancelled meanwhile. */
juce::File FullSongSeparationService::separateBatchSong (FullSongService& engine, const juce::File& song, int index, int numSongs)
{
    const juce::String number (index + 1);

    {
        const juce::ScopedLock scope (lock);
        currentSourceFile = song;
    }

    publishWhileRunning ({ { messageTopic, "File " + number + " of " + juce::String (numSongs) + ": " + song.getFileName() } });
    logLine ("[batch worker] file " + number + "/" + juce::String (numSongs) + ": " + song.getFileName());

    const auto separation = engine.separateDrums (song, makeConfig (index, numSongs), "batch_" + juce::String (index) + "_");

    if (cancelRequested)
        return {};

    if (! hasDrumStem (separation))
    {
        logLine ("[batch worker] file " + number + " FAILED: " + separation.error);
        return {};
    }

    logLine ("[batch worker] file " + number + " ok: " + separation.drumStemFile.getFileName());
    return separation.drumStemFile;
}

FullSongService::Config FullSongSeparationService::makeConfig (int songIndex, int numSongs)
{
    FullSongService::Config config;
    config.onProgress = [this, songIndex, numSongs] (int percent, const juce::String& message)
    {
        if (cancelRequested)
            return;

        {
            const juce::ScopedLock scope (lock);
            currentMessage = message;
        }

        publishWhileRunning ({ { progressTopic, (songIndex * 100 + percent) / numSongs }, { messageTopic, message } });
    };

    return config;
}

//==============================================================================
// Each run stores its state last: whoever sees it may take the outcome at once.

void FullSongSeparationService::finishCancelled()
{
    state = cancelled;
    publishLater ({ { cancelledTopic, {} } });
}

void FullSongSeparationService::finishFailed (const juce::String& error)
{
    {
        const juce::ScopedLock scope (lock);

        if (batchSources.empty())
            result = { currentSourceFile, {}, error };
    }

    state = failed;
    publishLater ({ { errorTopic, error } });
}

void FullSongSeparationService::publishLater (Events events)
{
    // A subscriber may delete this service, so only the bus is touched from the first event on.
    callAsyncWhileAlive (alive, [&bus = eventBus, events = std::move (events)]
                         {
                             for (const auto& [topic, payload] : events)
                                 bus.publish (topic, payload);
                         });
}

/** For news of a run that nobody needs once its outcome stands. */
void FullSongSeparationService::publishWhileRunning (Events events)
{
    callAsyncWhileAlive (alive, [this, &bus = eventBus, events = std::move (events)]
                         {
                             if (state != running)
                                 return;

                             for (const auto& [topic, payload] : events)
                                 bus.publish (topic, payload);
                         });
}

//==============================================================================
void FullSongSeparationService::cancelSeparation()
{
    if (state != running)
        return;

    logLine ("cancel requested");
    cancelRequested = true;
}

bool FullSongSeparationService::hasUnconsumedResult() const
{
    return state == done && ! resultConsumed;
}

FullSongSeparationService::Result FullSongSeparationService::consumeResult()
{
    const juce::ScopedLock scope (lock);

    if (! resultConsumed.exchange (true))
        returnToIdle();

    return result;
}

bool FullSongSeparationService::hasUnconsumedBatchResult() const
{
    return state == done && ! batchResultConsumed;
}

std::vector<juce::File> FullSongSeparationService::consumeBatchResult()
{
    const juce::ScopedLock scope (lock);

    if (! batchResultConsumed.exchange (true))
        returnToIdle();

    return batchResults;
}

/** Only a finished run becomes idle, so a run started meanwhile stays what it is. */
void FullSongSeparationService::returnToIdle()
{
    int expected = done;
    state.compare_exchange_strong (expected, idle);
}

juce::String FullSongSeparationService::getCurrentMessage() const
{
    const juce::ScopedLock scope (lock);
    return currentMessage;
}

juce::File FullSongSeparationService::getCurrentSourceFile() const
{
    const juce::ScopedLock scope (lock);
    return currentSourceFile;
}

std::vector<juce::File> FullSongSeparationService::getCurrentBatchSources() const
{
    const juce::ScopedLock scope (lock);
    return batchSources;
}

} // namespace kv5
