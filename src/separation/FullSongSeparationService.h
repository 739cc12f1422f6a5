#pragma once

#include "core/EventBus.h"
#include "core/Juce.h"
#include "core/Liveness.h"
#include "core/ServiceRegistry.h"
#include "separation/FullSongService.h"

namespace kv5
{

/** Extracts the drum stem of one song, or of each song of a list, in the background and keeps the outcome until it is taken.

    One run goes on at a time. Every operation may be called from any thread. On the message thread the service
    publishes "fullSong.separation.progress" (percent), ".message", ".cancelled", ".error" (text), ".complete"
    (path of the drum stem) and ".batch.complete" (array of paths).
*/
class FullSongSeparationService : public IService
{
public:
    struct Result
    {
        juce::File sourceFile;
        juce::File drumStemFile; ///< Empty unless the run succeeded.
        juce::String error;      ///< Empty on success.
    };

    explicit FullSongSeparationService (EventBus& bus);

    /** Waits, like shutdown(), until the song in progress is separated. */
    ~FullSongSeparationService() override;

    void initialise() override;
    void shutdown() override;

    /** False while another run goes on. An earlier result that nobody took is dropped. */
    bool startSeparation (const juce::File& song);
    bool startBatchSeparation (const std::vector<juce::File>& songs);

    /** Takes effect when the song in progress is separated. */
    void cancelSeparation();

    bool hasUnconsumedResult() const;
    Result consumeResult();

    bool hasUnconsumedBatchResult() const;

    /** The drum stems in the order of the songs, without those of songs that failed. */
    std::vector<juce::File> consumeBatchResult();

    juce::String getCurrentMessage() const;
    juce::File getCurrentSourceFile() const;
    std::vector<juce::File> getCurrentBatchSources() const;

private:
    enum State
    {
        idle,
        running,
        done,
        failed,
        cancelled
    };

    using Events = std::vector<std::pair<std::string, juce::var>>;

    bool start (const juce::File& firstSong,
                const std::vector<juce::File>& batch,
                const juce::String& message,
                std::function<void()> work);
    void joinWorker();
    void runGuarded (const std::function<void()>& work);

    void separateOne (const juce::File& song);
    void separateBatch (const std::vector<juce::File>& songs);
    juce::File separateBatchSong (FullSongService& engine, const juce::File& song, int index, int numSongs);
    FullSongService::Config makeConfig (int songIndex, int numSongs);

    void finishCancelled();
    void finishFailed (const juce::String& error);
    void publishLater (Events events);
    void publishWhileRunning (Events events);
    void returnToIdle();

    EventBus& eventBus;
    std::atomic<int> state { idle };
    std::atomic<bool> cancelRequested { false };
    std::atomic<bool> resultConsumed { true };
    std::atomic<bool> batchResultConsumed { true };

    juce::CriticalSection lock; // guards the outcome and the description of the current run
    juce::String currentMessage;
    juce::File currentSourceFile;
    Result result;
    std::vector<juce::File> batchSources;
    std::vector<juce::File> batchResults;

    juce::CriticalSection workerLock; // held while a run is started or its thread joined
    std::thread worker;
    Liveness alive;

    JUCE_DECLARE_NON_COPYABLE (FullSongSeparationService)
};

} // namespace kv5
