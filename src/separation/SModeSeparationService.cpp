#include "separation/SModeSeparationService.h"
#include "core/ErrorText.h"
#include "core/EventBus.h"
#include "core/Text.h"
#include "separation/FullSongService.h"
#include "separation/StemFiles.h"

namespace kv5
{

namespace
{
constexpr auto modelFileName = "htdemucs.onnx";

void log (const char* symbol, const juce::String& text)
{
    juce::Logger::writeToLog (utf8 (symbol) + " [SModeSeparation] " + text);
}

void logFileNames (const std::vector<juce::File>& files)
{
    for (const auto& file : files)
        juce::Logger::writeToLog (utf8 ("  📁 ") + file.getFileName());
}

std::vector<juce::File> listAudioFiles (const juce::File& folder)
{
    const auto files = listStemFiles (folder, true);
    return { files.begin(), files.end() };
}

/** What the model may call a stem. */
juce::StringArray aliasesOf (const juce::String& stemName)
{
    return stemName == "Melody" ? juce::StringArray { stemName, "Other" } : juce::StringArray { stemName };
}

bool endsWithName (const juce::String& fileStem, const juce::String& name)
{
    return fileStem.endsWithIgnoreCase ("_" + name);
}

bool containsName (const juce::String& fileStem, const juce::String& name)
{
    return fileStem.containsIgnoreCase ("(" + name + ")") || fileStem.containsIgnoreCase ("_" + name + "_");
}

juce::File findStem (const std::vector<juce::File>& files, const juce::String& stemName)
{
    // The ending decides first: a song may have a stem's name in its own, and then all its files contain it.
    for (const auto& matches : { endsWithName, containsName })
        for (const auto& alias : aliasesOf (stemName))
            for (const auto& file : files)
                if (matches (file.getFileNameWithoutExtension(), alias))
                    return file;

    return {};
}
} // namespace

SModeSeparationService::SModeSeparationService (EventBus& bus) : eventBus (bus) {}

void SModeSeparationService::initialise()
{
    log ("🎵", "=== initialise ===");
}

void SModeSeparationService::shutdown()
{
    log ("🎵", "=== shutdown ===");
    cancelSeparation();
}

void SModeSeparationService::cancelSeparation()
{
    if (! running)
        return;

    log ("🎵", "Cancel requested");
    cancelRequested = true;
}

juce::StringArray SModeSeparationService::getStemNames() const
{
    return { "Vocals", "Bass", "Drums", "Melody" };
}

//==============================================================================
void SModeSeparationService::startSeparation (const juce::File& song)
{
    if (running)
    {
        log ("❌", "Already separating, ignoring request");
        return;
    }

    sourceFile = song;
    running = true;
    cancelRequested = false;
    stemFiles.clear();

    log ("🎵", "=== startSeparation ===");
    log ("📁", "Source: " + song.getFullPathName());
    log ("🎵", "Model: " + juce::String (modelFileName) + " (4 stems)");

    publishProgress (0, "Queued");

    try
    {
        worker.emplace ("SModeSeparation").add ([this, song] (const Worker::Job& job) { job.post ([this, outcome = run (song, job)] { finish (outcome); }); });
    }
    catch (const std::exception& error)
    {
        finish ({ describeError (error), {} });
    }
}

SModeSeparationService::Outcome SModeSeparationService::run (const juce::File& song, const Worker::Job& job)
{
    log ("🎵", "Background thread started");
    juce::String error = "Unknown error";

    try
    {
        return separate (song, job);
    }
    catch (const std::exception& exception)
    {
        error = describeError (exception);
    }
    catch (...)
    {
    }

    log ("❌", "Separation failed: " + error);
    return { error, {} };
}

SModeSeparationService::Outcome SModeSeparationService::separate (const juce::File& song, const Worker::Job& job)
{
    const auto isCancelled = [this, &job] { return cancelRequested || job.shouldStop(); };

    FullSongService engine (eventBus);
    engine.initialise();
    engine.shouldCancel = isCancelled;

    FullSongService::Config config;
    config.modelFileName = modelFileName;
    config.drumsOnly = false;
    config.onProgress = [this, &job] (int percent, const juce::String& message) { job.post ([this, percent, message] { relayProgress (percent, message); }); };

    log ("🎵", "Calling FullSongService::separateDrums (all stems mode)...");
    const auto result = engine.separateDrums (song, config, "smode_");
    engine.shutdown();

    if (isCancelled())
    {
        log ("🎵", "Cancelled during separation");
        return { "Cancelled", {} };
    }

    if (result.error.isNotEmpty())
    {
        log ("❌", "Separation failed: " + result.error);
        return { result.error, {} };
    }

    log ("🎵", "Separation done, scanning for stem files...");
    log ("📁", "Output dir: " + result.outputDir.getFullPathName());
    auto stems = findStemOutputFiles (result.outputDir);

    if (stems.empty() && result.drumStemFile.existsAsFile())
    {
        log ("⚠️", "Only drums stem found, checking output dir more broadly...");
        const auto files = listAudioFiles (result.outputDir);
        log ("🎵", "Found " + juce::String ((int) files.size()) + " audio stem files total:");
        logFileNames (files);

        if (files.size() > 1)
            stems = files;
    }

    if (stems.empty())
    {
        log ("❌", "No stem files found in output");
        return { "No stems produced", {} };
    }

    log ("✅", "Found " + juce::String ((int) stems.size()) + " stems:");
    logFileNames (stems);

    if (onStemsFound != nullptr)
        onStemsFound (stems);

    return { {}, stems };
}

std::vector<juce::File> SModeSeparationService::findStemOutputFiles (const juce::File& folder) const
{
    log ("🎵", "Scanning for stems in: " + folder.getFullPathName());
    const auto files = listAudioFiles (folder);
    log ("🎵", "Total audio stem files found: " + juce::String ((int) files.size()));

    std::vector<juce::File> stems;

    for (const auto& name : getStemNames())
    {
        const auto file = findStem (files, name);

        if (file == juce::File())
        {
            juce::Logger::writeToLog (utf8 ("  ❌ ") + name + utf8 (" — not found"));
            continue;
        }

        juce::Logger::writeToLog (utf8 ("  ✅ ") + name + utf8 (" → ") + file.getFileName());
        stems.push_back (file);
    }

    if (stems.empty() && files.size() >= 4)
    {
        log ("⚠️", "Name matching failed, using all " + juce::String ((int) files.size()) + " files in order");
        return files;
    }

    return stems;
}

//==============================================================================
void SModeSeparationService::relayProgress (int percent, const juce::String& message)
{
    if (! running)
        return;

    publishProgress (percent, message);
    log ("🎵", "Progress: " + juce::String (percent) + "% - " + message);
}

void SModeSeparationService::finish (const Outcome& outcome)
{
    running = false;

    if (outcome.error.isNotEmpty())
    {
        eventBus.publish ("smode.separation.error", outcome.error);
        return;
    }

    stemFiles = outcome.stems;
    publishProgress (100, "Stems ready");

    juce::Array<juce::var> paths;

    for (const auto& file : outcome.stems)
        paths.add (file.getFullPathName());

    eventBus.publish ("smode.separation.complete", paths);
}

void SModeSeparationService::publishProgress (int percent, const juce::String& message)
{
    eventBus.publish ("smode.separation.progress", percent);
    eventBus.publish ("smode.separation.message", message);
}

} // namespace kv5
