#include "separation/FullSongService.h"
#include "core/DataPaths.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "separation/OnnxSeparationProvider.h"
#include "separation/StemCacheEntry.h"

#if JUCE_LINUX
#include <malloc.h>
#endif

namespace kv5
{

static constexpr TaggedLog logLine { "[FullSongService] " };
static constexpr auto modelNotFound = "ONNX model not found: ";
static constexpr auto cancelled = "Cancelled by user";
static constexpr int percentWithStems = 80; // of a song that is sliced next

static FullSongService::Result failure (const juce::String& error)
{
    FullSongService::Result result;
    result.error = error;
    return result;
}

static FullSongService::Result logFailure (const juce::String& error)
{
    logLine (error);
    return failure (error);
}

static void publishProgress (int percent, const juce::String& message, const FullSongService::Config& config)
{
    if (config.onProgress != nullptr)
        config.onProgress (percent, message);

    logLine (juce::String (percent) + "% - " + message);
}

//==============================================================================
FullSongService::FullSongService (EventBus&) {}
FullSongService::~FullSongService() = default;

void FullSongService::initialise()
{
    logLine ("initialise (ONNX backend)");
}

void FullSongService::shutdown()
{
    logLine ("shutdown");
}

//==============================================================================
FullSongService::Result FullSongService::separateDrums (const juce::File& song, const Config& config, const juce::String& folderPrefix)
{
    if (! song.existsAsFile())
        return logFailure ("Input file not found");

    logLine ("=== separateDrums START: " + song.getFileName() + " ===");
    const auto result = separateAudioOnnx (song, config, folderPrefix, 100);

    if (result.error.isNotEmpty())
    {
        logLine ("separateDrums FAILED: " + result.error);
        return result;
    }

    publishProgress (100, "Separation complete", config);
    logLine ("=== separateDrums DONE: " + result.drumStemFile.getFullPathName() + " ===");
    return result;
}

FullSongService::Result FullSongService::process (const juce::File& song, const Config& config, const juce::String& folderPrefix)
{
    if (! song.existsAsFile())
        return logFailure ("Input file not found");

    logLine ("=== process START: " + song.getFileName() + " ===");
    const auto separation = separateAudioOnnx (song, config, folderPrefix, percentWithStems);

    if (separation.error.isNotEmpty())
        return separation;

    publishProgress (percentWithStems, "Detecting drum samples...", config);
    const auto result = isCancelled() ? failure (cancelled) : processDrumStem (separation.drumStemFile, config, folderPrefix);

    if (result.error.isEmpty())
    {
        publishProgress (100, "Complete", config);
        logLine ("=== process DONE: " + result.outputDir.getFullPathName() + " ===");
    }
    else if (! StemCacheEntry::isEntryFolder (separation.outputDir))
    {
        separation.outputDir.deleteRecursively();
    }

    return result;
}

FullSongService::Result FullSongService::processDrumStem (const juce::File& drumStem, const Config& config, const juce::String& folderPrefix)
{
    logLine ("Processing drum stem: " + drumStem.getFileName());

    DrumSliceService slicer;
    slicer.onVisualizationEvent = onVisualizationEvent;
    const auto slices = slicer.process (drumStem, config.sliceConfig, folderPrefix);

    if (slices.error.isNotEmpty())
        return logFailure ("Drum slicing failed: " + slices.error);

    logLine ("Drum stem processing complete: " + juce::String (slices.files.size()) + " samples generated");
    return { {}, slices.outputDir, slices.files, drumStem, slices.numUnwritten };
}

//==============================================================================
/** Only one song is separated at a time, whoever asks: each takes gigabytes, and two take as long side by side as in turn. */
std::unique_lock<std::mutex> FullSongService::waitForTurn (const Config& config) const
{
    static std::mutex separating;
    std::unique_lock turn (separating, std::try_to_lock);

    if (! turn)
        publishProgress (5, "Waiting for another song", config);

    while (! turn && ! isCancelled() && ! turn.try_lock())
        std::this_thread::sleep_for (std::chrono::milliseconds (10)); // before a batch takes the next turn too

    return turn;
}

FullSongService::Result FullSongService::separateAudioOnnx (const juce::File& song, const Config& config, const juce::String& folderPrefix, int lastPercent)
{
    publishProgress (0, "Queued", config);
    publishProgress (5, "Loading ONNX model", config);

    const StemCacheEntry cache (song, config.modelFileName);
    auto cached = cache.find();
    const juce::String drumsOnly (config.drumsOnly ? "true" : "false");
    std::unique_lock<std::mutex> turn;

    if (! cached.canServe (config.drumsOnly))
    {
        turn = waitForTurn (config);

        if (! turn)
            return failure (cancelled);

        cached = cache.find(); // may hold the song by now
    }

    if (cached.canServe (config.drumsOnly))
    {
        logLine ("STEM CACHE HIT: " + cache.getShortName() + " (" + juce::String (cached.files.size())
                 + " stems available; drumsOnly=" + drumsOnly + ")  dir=" + cache.getFolder().getFullPathName());
        publishProgress (10, "Stem cache hit", config);
        publishProgress (80, "Stem cache hit", config);
        return { {}, cache.getFolder(), {}, cached.drums };
    }

    if (! cached.files.isEmpty())
        logLine ("STEM CACHE PARTIAL: " + cache.getShortName() + " has " + juce::String (cached.files.size())
                 + " file(s) but cannot satisfy drumsOnly=" + drumsOnly + utf8 (" — re-running and overwriting"));

    const auto result = separateStems (song, config, folderPrefix, lastPercent);

#if JUCE_LINUX
    malloc_trim (0); // the system's library would keep hundreds of megabytes of what the model has freed
#endif

    if (result.error.isNotEmpty())
        return result;

    if (const auto numSaved = cache.save (result.outputDir))
        logLine ("STEM CACHE SAVE: " + cache.getShortName() + " (" + juce::String (*numSaved) + " stems saved)");

    const auto saved = cache.find();

    if (! saved.canServe (false))
        return result;

    result.outputDir.deleteRecursively();
    return { {}, cache.getFolder(), {}, saved.drums };
}

FullSongService::Result FullSongService::separateStems (const juce::File& song, const Config& config, const juce::String& folderPrefix, int lastPercent)
{
    juce::String error;
    const auto provider = loadModel (config, error);

    if (provider == nullptr)
        return failure (error);

    const auto folder = nextFreeFile (juce::File::getSpecialLocation (juce::File::tempDirectory),
                                      folderPrefix + juce::String (juce::Time::currentTimeMillis()), {});

    if (! folder.createDirectory())
        return failure ("Failed to create output dir: " + folder.getFullPathName());

    const auto onProgress = [&config, lastPercent] (float fraction, const juce::String& message)
    {
        publishProgress ((int) std::lround (juce::jmap (juce::jlimit (0.0f, 1.0f, fraction), 10.0f, (float) lastPercent)), message, config);
    };

    if (! provider->separate (song, folder, false, onProgress, shouldCancel))
        error = provider->lastError.isNotEmpty() ? provider->lastError : "ONNX separation failed (unknown error)";
    else if (! provider->drumsStem.existsAsFile())
        error = "ONNX completed but drum stem missing: " + provider->drumsStem.getFullPathName();
    else
        return { {}, folder, {}, provider->drumsStem };

    folder.deleteRecursively();
    return failure (error);
}

//==============================================================================
static juce::File getUserModelFolder()
{
    return DataPaths::getUserDataDirectory().getChildFile ("models");
}

/** Anew for each song, since a model that has run holds gigabytes until it is deleted. Null after a failure. */
std::unique_ptr<OnnxSeparationProvider> FullSongService::loadModel (const Config& config, juce::String& error)
{
    const auto model = locateModelFile (config.modelFileName);
    logLine ("=== locateModelFile diag ===");
    logLine ("  currentApplicationFile: " + DataPaths::getApplicationFile().getFullPathName());
    logLine ("  currentExecutableFile : " + DataPaths::getExecutableFile().getFullPathName());
    logLine ("  model lookup result   : " + (model == juce::File() ? "<not found>" : model.getFullPathName()));

    if (model == juce::File())
    {
        error = modelNotFound + config.modelFileName
              + " (searched next to app/exe, bundle Contents, AppData/models, ProgramData, dev paths)";
        logLine (error);
        return nullptr;
    }

    auto provider = std::make_unique<OnnxSeparationProvider> (model);

    if (! provider->ready)
    {
        error = "ONNX session init failed: " + provider->lastError;
        return nullptr;
    }

    logLine ("ONNX provider ready (EP=" + provider->executionProvider + ")");
    return provider;
}

juce::String FullSongService::withAdvice (const juce::String& text)
{
    if (! text.contains (modelNotFound))
        return text;

    const auto folder = getUserModelFolder();
    folder.createDirectory(); // for the user to find
    return text + "\n\nPut the model into this folder:\n" + folder.getFullPathName() + "\n\nDRUM STEM works without a model.";
}

juce::File FullSongService::locateModelFile (const juce::String& modelFileName)
{
    const auto application = DataPaths::getApplicationFile();
    const auto applicationFolder = application.isDirectory() ? application : application.getParentDirectory();
    const auto executableFolder = DataPaths::getExecutableFile().getParentDirectory();
    const auto machineFolder = juce::File::getSpecialLocation (juce::File::commonApplicationDataDirectory);

    std::vector<juce::File> folders {
        applicationFolder.getChildFile ("models"),
        applicationFolder.getChildFile ("Contents/x86_64-win/models"),
        applicationFolder.getChildFile ("Contents/Resources/models"),
        applicationFolder,
        executableFolder.getChildFile ("models"),
        getUserModelFolder(),
        machineFolder.getChildFile ("Korvane/models"),
        machineFolder.getChildFile ("Korvane5/models"),
    };

    // A program run from its build folder finds the model among the sources above it.
    for (auto folder : { applicationFolder, executableFolder })
    {
        for (int level = 0; level < 8 && folder.exists(); ++level, folder = folder.getParentDirectory())
        {
            folders.push_back (folder.getChildFile ("tools/onnx_benchmark/models"));
            folders.push_back (folder.getChildFile ("resources/models"));
        }
    }

    for (const auto& folder : folders)
        if (const auto model = folder.getChildFile (modelFileName); model.existsAsFile())
            return model;

    return {};
}

} // namespace kv5
