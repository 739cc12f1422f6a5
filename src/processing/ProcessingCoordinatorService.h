#pragma once

#include "analysis/BeatGrid.h"
#include "analysis/TempoAnalyzer.h"
#include "core/EventBus.h"
#include "core/ServiceRegistry.h"
#include "slicing/BeatAlignedSlicer.h"
#include "slicing/LoopDivider.h"
#include "separation/FullSongService.h"

namespace kv5
{

enum class ProcessingMode
{
    DrumSlice = 1, ///< hits of a drum stem
    FullSong = 2,  ///< separation, then the hits of its drum stem
    TempoFirst = 3, ///< hits and loops of a drum selection
    GridSlice = 4  ///< loops and slices at places the user has fixed
};

/** Turns one prepared audio file at a time into a folder of drum material.

    A request comes in over the bus as "processing.enqueue"; the job runs on a thread of its own and tells of itself
    on "processing.progress", "processing.viz", "processing.result" and "processing.error", all published on that
    thread. Subscribers must not wait there for the message thread: shutdown() waits on it for the job.
*/
class ProcessingCoordinatorService : public IService
{
public:
    explicit ProcessingCoordinatorService (EventBus&);
    ~ProcessingCoordinatorService() override;

    void initialise() override;

    /** Tells the running job to stop and waits for it; it ends without a result. */
    void shutdown() override;

    void enqueue (const juce::File& input, int mode);

    /** The grid's loops are in seconds of the source audio, of which the input is the selection from selectionOffset on. */
    void enqueue (const juce::File& input, int mode, const BeatGridInfo& grid);

    /** The slice points are in seconds from the start of the input. */
    void enqueue (const juce::File& input, int mode, const BeatGridInfo& grid, const std::vector<double>& slicePoints);

    void publishProgress (int percent, const juce::String& message);
    void publishError (const juce::String& code, const juce::String& message);
    void publishResult (const juce::Array<juce::File>& files);

private:
    struct JobThread
    {
        std::thread thread;
        std::shared_ptr<std::atomic<bool>> finished;
    };

    /** Clears `busy` when it goes. */
    using Claim = std::unique_ptr<std::atomic<bool>, void (*) (std::atomic<bool>*)>;

    void publishRequest (const juce::File& input, int mode);
    void handleEnqueue (const juce::var& payload);
    void reject (const juce::String& reason, const juce::String& code, const juce::String& message);
    void startJob (const juce::File& input, int mode, Claim);
    void cleanupFinishedThreads();

    // On the job thread
    void runJob (const juce::File& input, int mode);
    void processDrumSlice (const juce::File& input);
    void processFullSong (const juce::File& input);
    void processTempoFirst (const juce::File& input);
    void processGridSlice (const juce::File& input);

    class GridSlicer;

    struct TempoAndLoops
    {
        float bpm = 0.0f; ///< 0 when none was found
        juce::Array<juce::File> files;
        int numUnwritten = 0;
    };

    /** Nothing when the input can't be read, which it has told. */
    std::optional<TempoAndLoops> cutLoopsOfGrid (const juce::File& input, const juce::File& folder);
    std::optional<TempoAndLoops> cutEstimatedLoops (const juce::File& input, const juce::File& folder);
    void publishTempo (float bpm, const juce::String& message);

    /** The slicer's files and folder, or nothing when it failed, which it has told, or the service is stopping. */
    std::optional<DrumSliceService::Result> sliceHits (const juce::File& input);
    std::function<void (const juce::var&)> visualisationForwarder();

    /** Publishes the end and the result of a job, with the number of samples that the disk didn't take, unless the
        service is stopping.
    */
    void finish (juce::DynamicObject::Ptr result, int numUnwritten);

    EventBus& bus;
    EventBus::HandlerId enqueueSubscriptionId = 0;
    std::unique_ptr<FullSongService> fullSongService;

    // No job uses these; they write their lines to the log when the service is made.
    TempoAnalyzer tempoAnalyzer;
    LoopDivider loopDivider;
    BeatAlignedSlicer beatAlignedSlicer;

    // What the last request brought, and the copies that the running job reads: a rejected request replaces only the first.
    std::mutex requestMutex;
    std::optional<BeatGridInfo> beatGrid;
    std::vector<double> gridSlicePoints;
    std::optional<BeatGridInfo> jobGrid;
    std::vector<double> jobPoints;

    std::mutex threadsMutex;
    std::vector<JobThread> jobThreads;
    std::atomic<bool> stopping { false };
    std::atomic<bool> busy { false };
    bool running = false; ///< between initialise() and shutdown()

    JUCE_DECLARE_NON_COPYABLE (ProcessingCoordinatorService)
};

} // namespace kv5
