#include "variations/GeneratorService.h"
#include "core/ErrorText.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"
#include "audio/AudioFileIO.h"
#include "audio/AudioFormats.h"
#include "variations/EngineFactory.h"

namespace kv5
{

namespace
{

constexpr TaggedLog logLine { "[GeneratorService] " };
constexpr TaggedLog logMarked { "[TARGET] [GeneratorService] " };

constexpr unsigned maxWorkers = 4;
constexpr size_t maxWaitingJobs = 100;
constexpr auto patienceAtShutdown = std::chrono::seconds (2);
constexpr int sessionLifetimeHours = 24;
constexpr int bitsPerSample = 32;
constexpr float estimatedSecondsPerFile = 0.1f;

juce::File sessionsFolder()
{
    return juce::File::getSpecialLocation (juce::File::tempDirectory).getChildFile ("variations_kv5");
}

/** A folder that can't be made shows when the first file is written. */
juce::File ensureSessionDir (const juce::String& sessionId)
{
    logLine ("Step 2: Ensuring session dir for: " + sessionId);
    const auto folder = sessionId.isEmpty() ? sessionsFolder() : childNamed (sessionsFolder(), sessionId);

    // In two steps: where another worker makes the parent at the same moment, a single call gives up before the child.
    sessionsFolder().createDirectory();
    folder.createDirectory();
    logLine ("Session dir: " + folder.getFullPathName());
    return folder;
}

void removeOldSessions()
{
    const auto oldest = juce::Time::getCurrentTime() - juce::RelativeTime::hours (sessionLifetimeHours);

    for (const auto& session : sessionsFolder().findChildFiles (juce::File::findDirectories, false))
    {
        if (session.getLastModificationTime() < oldest)
        {
            logLine ("Cleaning old temp dir: " + session.getFullPathName());
            session.deleteRecursively();
        }
    }
}

juce::Result readSource (const juce::File& file, LoadedAudio& source)
{
    const auto reader = openAudioFile (file);

    if (reader == nullptr)
        return juce::Result::fail ("Failed to open input reader");

    logLine ("Step 3: Loaded input: ch=" + juce::String (reader->numChannels) + ", n=" + juce::String (reader->lengthInSamples)
             + ", sr=" + juce::String (reader->sampleRate));

    if (reader->lengthInSamples == 0)
        source = { juce::AudioBuffer<float> ((int) reader->numChannels, 0), reader->sampleRate };
    else if (auto audio = readWholeFile (*reader))
        source = std::move (*audio);
    else
        return juce::Result::fail ("Failed to read input samples");

    logLine ("Step 3c: Buffer read OK");
    return juce::Result::ok();
}

/** The files of one job: an engine's variations or, where the key names no engine, copies of the source. */
class JobOutput
{
public:
    JobOutput (const GeneratorService::Job& job, LoadedAudio source)
        : factory (EngineFactory::find (job.engine)), sampleRate (source.sampleRate)
    {
        if (factory == nullptr)
        {
            logStep ("Step 4: Using fallback copy-writer for engine='" + job.engine + "'");
            buffers.push_back (std::move (source.buffer));
            numFiles = job.count;
            return;
        }

        logStep ("Step 4: Using " + juce::String (factory->nameInLog));
        buffers = factory->run (std::move (source.buffer), sampleRate, { job.count, job.mutationRate, job.mutationStrength, job.params, job.toggles });
        numFiles = (int) buffers.size();
    }

    int getNumFiles() const noexcept { return numFiles; }

    /** Once for each index: a variation is freed when it is written, since those of a whole song are large. */
    juce::Result write (int index, const juce::File& file)
    {
        return factory != nullptr ? writeBuffer (std::exchange (buffers[(size_t) index], {}), file) : writeBuffer (buffers.front(), file);
    }

    void logReady() const { logStep ("Step 5: Publishing READY (" + juce::String (factory != nullptr ? factory->key : "fallback") + ")"); }

private:
    juce::Result writeBuffer (const juce::AudioBuffer<float>& buffer, const juce::File& file) const
    {
        logFileStep ("Step 4a: Writing file: " + file.getFileName());

        if (const auto folder = file.getParentDirectory(); ! folder.isDirectory() || ! folder.hasWriteAccess() || ! file.deleteFile())
            return juce::Result::fail ("Failed to open output: " + file.getFullPathName());

        logFileStep ("Step 4b: Writing samples n=" + juce::String (buffer.getNumSamples()));

        if (! writeWav (file, buffer, 0, buffer.getNumSamples(), sampleRate, bitsPerSample, std::max (1, buffer.getNumChannels())))
            return juce::Result::fail ("Failed to write output: " + file.getFullPathName());

        logFileStep ("Step 4c: Wrote file OK");
        return juce::Result::ok();
    }

    bool logs (EngineFactory::Logging logging) const { return factory != nullptr && factory->logging == logging; }
    void logStep (const juce::String& text) const { (logs (EngineFactory::Logging::everyFileMarked) ? logMarked : logLine) (text); }

    void logFileStep (const juce::String& text) const
    {
        if (! logs (EngineFactory::Logging::jobOnly))
            logStep (text);
    }

    const EngineFactory* const factory;
    const double sampleRate;
    std::vector<juce::AudioBuffer<float>> buffers;
    int numFiles = 0;
};

} // namespace

//==============================================================================
GeneratorService::GeneratorService (EventBus& busToUse) : bus (busToUse) {}

GeneratorService::~GeneratorService()
{
    stopWorkers();
}

void GeneratorService::initialise()
{
    logLine ("=== INITIALISE ===");

    const auto numWorkers = (int) std::clamp (std::thread::hardware_concurrency(), 1u, maxWorkers);
    numWorkersRunning = numWorkers;

    for (int i = 0; i < numWorkers; ++i)
        workers.emplace_back (
            [this, isFirst = i == 0]
            {
                if (isFirst)
                    removeOldSessions();

                workerLoop();
            });

    logLine ("Started " + juce::String (numWorkers) + " worker threads");
}

void GeneratorService::shutdown()
{
    logLine ("=== SHUTDOWN ===");
    logLine ("Waiting for " + juce::String (workers.size()) + " workers to finish...");
    stopWorkers();
    logLine ("All workers handled");
    removeOldSessions();
    logLine ("Shutdown complete");
}

void GeneratorService::stopWorkers()
{
    {
        std::unique_lock lock (mutex);
        stopping = true;
        queue.clear();
        changed.notify_all();

        if (! changed.wait_for (lock, patienceAtShutdown, [this] { return numWorkersRunning == 0; }))
            logLine ("WARNING: Worker thread timed out, forcing shutdown");
    }

    for (auto& worker : workers)
        worker.join();

    workers.clear();
}

void GeneratorService::enqueue (const Job& job)
{
    const std::lock_guard lock (mutex);

    if (stopping)
    {
        logLine ("enqueue: Rejected - service is stopping");
        return;
    }

    logLine ("enqueue: ENTER");
    logLine ("Job: idx=" + juce::String (job.sampleIndex) + ", engine=" + job.engine + ", count=" + juce::String (job.count)
             + ", session=" + job.sessionId + ", path=" + job.samplePath);

    if (queue.size() >= maxWaitingJobs)
    {
        logLine ("WARNING: Queue full (" + juce::String (queue.size()) + "/" + juce::String (maxWaitingJobs) + "), dropping oldest job");
        queue.pop_front();
    }

    queue.push_back (job);
    logLine ("Job queued (queue size: " + juce::String (queue.size()) + ")");
    changed.notify_one();
}

void GeneratorService::workerLoop()
{
    logLine ("Worker thread started");
    std::unique_lock lock (mutex);

    for (;;)
    {
        changed.wait (lock, [this] { return stopping || ! queue.empty(); });

        if (stopping)
            break;

        const auto job = std::move (queue.front());
        queue.pop_front();

        lock.unlock();
        logLine ("Starting job (active: " + juce::String (++numActiveJobs) + "/" + juce::String (maxWorkers) + ")");

        try
        {
            workerCopyJob (job);
        }
        catch (...)
        {
            logLine ("ERROR: a subscriber threw when it was told why a job failed");
        }

        logLine ("Job completed (active: " + juce::String (--numActiveJobs) + ")");
        lock.lock();
    }

    logLine ("Worker thread exiting");
    --numWorkersRunning;
    changed.notify_all();
}

void GeneratorService::workerCopyJob (const Job& job)
{
    auto result = juce::Result::ok();

    try
    {
        result = runJob (job);
    }
    catch (const std::exception& error)
    {
        logLine ("EXCEPTION: " + describeError (error));
        result = juce::Result::fail ("Generator exception: " + describeError (error));
    }
    catch (...)
    {
        logLine ("UNKNOWN EXCEPTION in workerCopyJob");
        result = juce::Result::fail ("Unknown generator exception");
    }

    if (result.failed())
        publishError (job, result.getErrorMessage());
}

juce::Result GeneratorService::runJob (const Job& job)
{
    logLine ("Step 1: Validating input file: " + job.samplePath);

    if (! juce::File::isAbsolutePath (job.samplePath) || ! juce::File (job.samplePath).existsAsFile())
        return juce::Result::fail ("Input file not found");

    const auto folder = ensureSessionDir (job.sessionId);
    LoadedAudio source;

    if (const auto read = readSource (job.samplePath, source); read.failed())
        return read;

    JobOutput output (job, std::move (source));
    juce::StringArray paths;

    for (int i = 0; i < output.getNumFiles() && ! stopping; ++i)
    {
        publishProgress (job, i, job.count);
        const auto file = folder.getChildFile (juce::String::formatted ("var_%02d.wav", i));

        if (const auto written = output.write (i, file); written.failed())
            return written;

        paths.add (file.getFullPathName());
    }

    publishProgress (job, job.count, job.count);
    output.logReady();
    publishReady (job, paths);
    return juce::Result::ok();
}

//==============================================================================
void GeneratorService::publishProgress (const Job& job, int current, int total)
{
    bus.publish ("kv5.variation.progress", makePayload ({ { "sampleIndex", job.sampleIndex },
                                                          { "sessionId", job.sessionId },
                                                          { "current", current },
                                                          { "total", total },
                                                          { "progress", total > 0 ? (double) ((float) current / (float) total) : 0.0 },
                                                          { "etaSeconds", (int) ((float) (total - current) * estimatedSecondsPerFile) } }));
}

void GeneratorService::publishReady (const Job& job, const juce::StringArray& paths)
{
    bus.publish ("kv5.variation.ready", makePayload ({ { "sampleIndex", job.sampleIndex },
                                                       { "sessionId", job.sessionId },
                                                       { "engine", job.engine },
                                                       { "files", paths } }));
}

void GeneratorService::publishError (const Job& job, const juce::String& message)
{
    bus.publish ("kv5.variation.error", makePayload ({ { "sampleIndex", job.sampleIndex },
                                                       { "sessionId", job.sessionId },
                                                       { "error", message },
                                                       { "recoverable", false } }));
}

} // namespace kv5
