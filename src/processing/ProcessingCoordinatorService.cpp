#include "processing/ProcessingCoordinatorService.h"
#include "core/ErrorText.h"
#include "core/Text.h"
#include "processing/ResultPayload.h"
#include "processing/SelectionFile.h"

namespace kv5
{

static void log (const juce::String& message)
{
    juce::Logger::writeToLog (message);
}

ProcessingCoordinatorService::ProcessingCoordinatorService (EventBus& eventBus) : bus (eventBus) {}

ProcessingCoordinatorService::~ProcessingCoordinatorService()
{
    if (running)
        shutdown();
}

void ProcessingCoordinatorService::initialise()
{
    stopping = false;
    running = true;
    enqueueSubscriptionId = bus.subscribe ("processing.enqueue", [this] (const juce::var& payload) { handleEnqueue (payload); });

    fullSongService = std::make_unique<FullSongService> (bus);
    fullSongService->shouldCancel = [this] { return stopping.load(); };
    fullSongService->initialise();

    log ("[ProcessingCoordinator] Tempo-First pipeline initialized");
}

void ProcessingCoordinatorService::shutdown()
{
    log ("[ProcessingCoordinator] === SHUTDOWN ===");
    running = false;
    stopping = true;

    std::vector<JobThread> toJoin;

    {
        const std::lock_guard lock (threadsMutex);
        toJoin.swap (jobThreads);
    }

    log ("[ProcessingCoordinator] Waiting for " + juce::String (toJoin.size()) + " processing threads...");

    for (auto& job : toJoin)
        job.thread.join();

    log ("[ProcessingCoordinator] All processing threads joined");

    if (fullSongService != nullptr)
    {
        fullSongService->shutdown();
        fullSongService.reset();
    }

    if (const auto id = std::exchange (enqueueSubscriptionId, 0); id != 0)
        bus.unsubscribe ("processing.enqueue", id);

    log ("[ProcessingCoordinator] Shutdown complete");
}

//==============================================================================
void ProcessingCoordinatorService::enqueue (const juce::File& input, int mode)
{
    log ("[TRACE] [TRACE] ProcessingCoordinatorService::enqueue called");
    log ("[TRACE] [TRACE] Input file: " + input.getFullPathName());
    log ("[TRACE] [TRACE] Mode: " + juce::String (mode));

    {
        const std::lock_guard lock (requestMutex);
        beatGrid.reset();
    }

    log ("[TRACE] [TRACE] Publishing enqueue event to event bus");
    publishRequest (input, mode);
    log ("[TRACE] [TRACE] ProcessingCoordinatorService::enqueue COMPLETED");
}

void ProcessingCoordinatorService::enqueue (const juce::File& input, int mode, const BeatGridInfo& grid)
{
    {
        const std::lock_guard lock (requestMutex);
        beatGrid = grid;
        gridSlicePoints.clear();
    }

    log (utf8 ("🎵 [ProcessingCoordinator] enqueue with BeatGridInfo"));
    log (utf8 ("🎵 [ProcessingCoordinator] BPM: ") + juce::String (grid.bpmResult.bpm, 2) + ", Downbeat: " + juce::String (grid.downbeatTime, 3)
         + "s, Loops: " + juce::String (grid.loops.size()));
    log ("[TRACE] [TRACE] Publishing enqueue event to event bus (with beat grid)");
    publishRequest (input, mode);
    log ("[TRACE] [TRACE] ProcessingCoordinatorService::enqueue with BeatGrid COMPLETED");
}

void ProcessingCoordinatorService::enqueue (const juce::File& input, int mode, const BeatGridInfo& grid, const std::vector<double>& slicePoints)
{
    {
        const std::lock_guard lock (requestMutex);
        beatGrid = grid;
        gridSlicePoints = slicePoints;
    }

    log (utf8 ("🎵 [ProcessingCoordinator] enqueue with GridSlicePoints (Mode 4)"));
    log (utf8 ("🎵 [ProcessingCoordinator] BPM: ") + juce::String (grid.bpmResult.bpm, 2) + ", Slice points: " + juce::String (slicePoints.size())
         + ", Detected Loops: " + juce::String (grid.loops.size()));
    log ("[TRACE] Publishing enqueue event for GridSlice mode");
    publishRequest (input, mode);
    log ("[TRACE] ProcessingCoordinatorService::enqueue with GridSlicePoints COMPLETED");
}

void ProcessingCoordinatorService::publishRequest (const juce::File& input, int mode)
{
    const auto request = makePayload ({ { "file", input.getFullPathName() }, { "mode", mode } });

    // After shutdown() nobody listens to requests, and this one is owed its refusal.
    if (stopping)
        handleEnqueue (request);
    else
        bus.publish ("processing.enqueue", request);
}

//==============================================================================
void ProcessingCoordinatorService::handleEnqueue (const juce::var& payload)
{
    log ("[Processing] handleEnqueue called");

    if (stopping)
        return reject ("Rejected - service is stopping", "shutting_down", "Service is shutting down");

    if (busy.exchange (true))
        return reject ("Rejected - already processing a job", "busy", "Already processing - please wait");

    // Whatever ends this request before a job has taken over, a subscriber that throws too, frees the service.
    Claim claim (&busy, [] (std::atomic<bool>* flag) { *flag = false; });

    if (! payload.isObject())
    {
        claim.reset();
        return reject ("ERROR: Payload is not an object", "bad_payload", "Enqueue payload must be object");
    }

    const auto path = payload["file"].toString();
    const auto input = juce::File::isAbsolutePath (path) ? juce::File (path) : juce::File();
    const auto mode = (int) payload["mode"];
    log ("[Processing] Input file: " + path);
    log ("[Processing] Mode: " + juce::String (mode));

    if (! input.existsAsFile())
    {
        claim.reset();
        return reject ("ERROR: Input file does not exist!", "no_input", "Input file not found");
    }

    {
        const std::lock_guard lock (requestMutex);
        jobGrid = beatGrid;
        jobPoints = gridSlicePoints;
    }

    publishProgress (5, "Queued");
    log ("[Processing] Enqueued: " + input.getFileName());
    startJob (input, mode, std::move (claim));
}

void ProcessingCoordinatorService::reject (const juce::String& reason, const juce::String& code, const juce::String& message)
{
    log ("[Processing] " + reason);
    publishError (code, message);
}

void ProcessingCoordinatorService::startJob (const juce::File& input, int mode, Claim claim)
{
    cleanupFinishedThreads();

    juce::String error;

    {
        const std::lock_guard lock (threadsMutex);

        if (! stopping) // else nobody would join the thread
        {
            try
            {
                auto finished = std::make_shared<std::atomic<bool>> (false);
                jobThreads.reserve (jobThreads.size() + 1);
                jobThreads.push_back ({ std::thread ([this, input, mode, finished]
                                                     {
                                                         runJob (input, mode);
                                                         SelectionFile::discard (input);
                                                         *finished = true;
                                                         busy = false; // last: from here on the next request is accepted
                                                     }),
                                        finished });
                claim.release(); // the job's thread gives it back
                return;
            }
            catch (const std::exception& exception)
            {
                error = describeError (exception);
            }
        }
    }

    claim.reset();

    if (error.isEmpty())
        reject ("Rejected - service is stopping", "shutting_down", "Service is shutting down");
    else
        reject ("ERROR: Cannot start a job thread: " + error, "job_start_failed", error);
}

void ProcessingCoordinatorService::cleanupFinishedThreads()
{
    const std::lock_guard lock (threadsMutex);
    const auto firstFinished = std::stable_partition (jobThreads.begin(), jobThreads.end(), [] (const JobThread& job) { return ! job.finished->load(); });

    for (auto job = firstFinished; job != jobThreads.end(); ++job)
        job->thread.join();

    jobThreads.erase (firstFinished, jobThreads.end());
}

//==============================================================================
void ProcessingCoordinatorService::runJob (const juce::File& input, int mode)
{
    if (stopping)
        return;

    const auto fail = [&] (const juce::String& reason)
    {
        log ("[Processing] Error: " + reason);

        try
        {
            publishError (mode == (int) ProcessingMode::FullSong ? "full_song_failed" : "slice_failed", reason);
        }
        catch (...)
        {
            log ("[Processing] Error: a subscriber threw when it was told of that");
        }
    };

    try
    {
        switch ((ProcessingMode) mode)
        {
            case ProcessingMode::DrumSlice:  processDrumSlice (input); break;
            case ProcessingMode::FullSong:   processFullSong (input); break;
            case ProcessingMode::TempoFirst: processTempoFirst (input); break;
            case ProcessingMode::GridSlice:  processGridSlice (input); break;
            default:                         publishError ("invalid_mode", "Unknown processing mode: " + juce::String (mode)); break;
        }
    }
    catch (const std::exception& exception)
    {
        fail (describeError (exception));
    }
    catch (...)
    {
        fail ("Processing failed");
    }
}

std::function<void (const juce::var&)> ProcessingCoordinatorService::visualisationForwarder()
{
    return [this] (const juce::var& event)
    {
        if (! stopping)
            bus.publish ("processing.viz", event);
    };
}

std::optional<DrumSliceService::Result> ProcessingCoordinatorService::sliceHits (const juce::File& input)
{
    publishProgress (10, "Analyzing drum stem...");

    DrumSliceService slicer;
    slicer.onVisualizationEvent = visualisationForwarder();
    auto slices = slicer.process (input, {}, "korvane_");

    if (stopping)
        return {};

    if (slices.error.isNotEmpty())
    {
        publishError ("slice_failed", slices.error);
        log ("[Processing] Error: " + slices.error);
        return {};
    }

    return slices;
}

void ProcessingCoordinatorService::processDrumSlice (const juce::File& input)
{
    log ("[Processing] DrumSlice begin");

    if (const auto slices = sliceHits (input))
    {
        publishProgress (90, "Finalizing...");
        finish (makeResultPayload (slices->files, slices->outputDir), slices->numUnwritten);
        log ("[Processing] DrumSlice done: " + slices->outputDir.getFullPathName());
    }
}

void ProcessingCoordinatorService::processFullSong (const juce::File& input)
{
    publishProgress (0, "Queued");
    log ("[Processing] FullSong begin");

    FullSongService::Config config;
    config.onProgress = [this] (int percent, const juce::String& message)
    {
        if (! stopping)
            publishProgress (percent, message);
    };

    fullSongService->onVisualizationEvent = visualisationForwarder();
    const auto song = fullSongService->process (input, config, "fullSong_");

    if (stopping)
        return;

    if (song.error.isNotEmpty())
    {
        publishError ("full_song_failed", song.error);
        log ("[Processing] FullSong Error: " + song.error);
        return;
    }

    const auto result = makeResultPayload (song.outputFiles, song.outputDir);
    result->setProperty ("drumStemFile", song.drumStemFile.getFullPathName());
    finish (result, song.numUnwritten);
    log ("[Processing] FullSong done: " + song.outputDir.getFullPathName());
}

//==============================================================================
void ProcessingCoordinatorService::publishProgress (int percent, const juce::String& message)
{
    const auto* step = percent < 80 ? "separate" : percent < 100 ? "detect" : "done";
    bus.publish ("processing.progress", makePayload ({ { "pct", percent }, { "msg", message }, { "step", step } }));
}

void ProcessingCoordinatorService::publishError (const juce::String& code, const juce::String& message)
{
    bus.publish ("processing.error", makePayload ({ { "code", code }, { "msg", message } }));
}

void ProcessingCoordinatorService::publishResult (const juce::Array<juce::File>& files)
{
    bus.publish ("processing.result", makePayload ({ { "outputs", pathsOf (files) } }));
}

void ProcessingCoordinatorService::finish (juce::DynamicObject::Ptr result, int numUnwritten)
{
    if (stopping)
        return;

    if (numUnwritten > 0)
        result->setProperty ("unwritten", numUnwritten);

    publishProgress (100, "Done");
    bus.publish ("processing.result", result.get());
}

} // namespace kv5
