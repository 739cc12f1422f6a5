#include "app/SeparationRunner.h"
#include "audio/AudioFormats.h"
#include "core/DataPaths.h"
#include "core/ErrorText.h"

namespace kv5
{

namespace
{
/** Writes to the program's log and to a file that outlasts it: every line is flushed, for the run that crashes. */
class SeparationLog
{
public:
    explicit SeparationLog (bool isWanted)
    {
        if (isWanted)
            stream.emplace (getLogDirectory().getChildFile ("kv5_separation.log"), bufferSize);
    }

    void write (const juce::String& message)
    {
        if (! stream)
            return;

        juce::Logger::writeToLog (message);

        if (stream->openedOk())
        {
            *stream << juce::Time::getCurrentTime().toString (true, true, true, true) << " " << message << "\n";
            stream->flush();
        }
    }

private:
    static constexpr size_t bufferSize = 32768;
    std::optional<juce::FileOutputStream> stream;
};

/** Whether it holds no more than what the model leaves of a song without drums. */
bool isSilent (const juce::File& stem)
{
    constexpr auto faintestDrums = 0.01;
    const auto reader = openAudioFile (stem);
    return reader != nullptr && reader->searchForLevel (0, reader->lengthInSamples, faintestDrums, 1.0, 1) < 0;
}
} // namespace

void SeparationRunner::start (Request request)
{
    jassert (! running);
    running = true;

    worker.add ([this, request = std::move (request)] (const Worker::Job& job)
                {
                    if (job.shouldStop())
                        return;

                    job.post ([this, onDone = request.onDone, result = separate (request, job)]
                              {
                                  running = false;
                                  onDone (result);
                              });
                });
}

FullSongService::Result SeparationRunner::separate (const Request& request, const Worker::Job& job)
{
    FullSongService engine (bus);
    engine.initialise();
    engine.shouldCancel = job.stopCheck();
    juce::Logger::writeToLog ("[MainWindow] FullSongService initialized");

    SeparationLog log (request.keepsLogFile);
    log.write ("[MainWindow] Separation thread started");
    log.write ("[MainWindow] Input file: " + request.song.getFullPathName());
    log.write ("[MainWindow] About to call separateDrums...");

    FullSongService::Config config;
    config.onProgress = [&] (int percent, const juce::String& message)
    {
        log.write ("[Progress] " + juce::String (percent) + "% - " + message);
        job.post ([onProgress = request.onProgress, percent, message] { onProgress (percent, message); });
    };

    FullSongService::Result result;

    try
    {
        result = engine.separateDrums (request.song, config, request.folderPrefix);

        if (result.error.isEmpty() && isSilent (result.drumStemFile))
            result.error = "No drums were found.";
    }
    catch (const std::exception& error)
    {
        const auto reason = describeError (error);
        result.error = reason.isNotEmpty() ? reason : "Unknown error";
    }
    catch (...)
    {
        result.error = "Unknown error";
    }

    log.write ("[MainWindow] separateDrums returned");
    log.write ("[MainWindow] Result error: " + (result.error.isEmpty() ? "NONE" : result.error));

    if (result.drumStemFile.existsAsFile())
        log.write ("[MainWindow] Drum stem: " + result.drumStemFile.getFullPathName());

    return result;
}

} // namespace kv5
