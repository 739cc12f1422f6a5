#include "slicing/DrumSliceService.h"

#include "core/SafeFiles.h"
#include "audio/AudioFileIO.h"
#include "audio/AudioFormats.h"
#include "audio/MonoMix.h"
#include "slicing/AttackCuts.h"
#include "slicing/DrumSliceEvents.h"

namespace kv5
{

namespace
{
constexpr double lowestFullRate = 40000.0;
constexpr int channelsForHits = 2; // what the search for them takes

juce::String reasonForNoAudio (const juce::File& input)
{
    const auto reader = openAudioFile (input);

    if (reader == nullptr)
        return "Unsupported format";

    if (reader->lengthInSamples == 0)
        return "No slices produced";

    if (reader->lengthInSamples > std::numeric_limits<int>::max())
        return "File too long";

    return "Cannot read file";
}

void sendSlicePositions (const DrumSliceEvents& events, const juce::Array<double>& onsets, double sampleRate, int numSamples)
{
    if (! events.areWanted())
        return;

    juce::Array<juce::var> positions;
    positions.add (0);

    for (const auto onset : onsets)
    {
        const auto position = (int) std::lround (onset * sampleRate);
        if (position > (int) positions.getLast())
            positions.add (position);
    }

    positions.add (numSamples);

    logDrumSlice (juce::String::formatted ("Publishing %d slice positions to UI", positions.size()));
    events.send ("slices", { { "positions", positions } });
    logDrumSlice ("Slice positions published successfully");
}

/** Returns a folder that this call has made; when even the fallback fails, that one's path, missing on disk. */
juce::File createOutputFolder (const juce::String& prefix)
{
    static std::mutex naming; // two slicers that finish together must not share a folder
    const std::scoped_lock lock (naming);

    const auto temporary = juce::File::getSpecialLocation (juce::File::tempDirectory);
    const auto name = cleanFileName (prefix + juce::Time::getCurrentTime().formatted ("%Y%m%d_%H%M%S"));
    const auto dated = nextFreeFile (temporary, name, {});
    if (dated.createDirectory())
        return dated;

    logDrumSlice ("Failed to create output dir: " + dated.getFullPathName());

    const auto fallback = childNamed (temporary,
                                      prefix + juce::String (juce::Time::getMillisecondCounter()) + "_"
                                          + juce::String (juce::Random::getSystemRandom().nextInt (100000)));
    logDrumSlice (fallback.createDirectory() ? "Using fallback output dir: " + fallback.getFullPathName()
                                             : juce::String ("FATAL: Cannot create any output directory in temp."));
    return fallback;
}

/** Halves the frames of low rates, so that they last no longer than at 44.1 kHz. Else hits run together in them. */
DrumSliceService::Config fitToRate (DrumSliceService::Config config, double sampleRate)
{
    for (auto rate = sampleRate; rate > 0.0 && rate < lowestFullRate && config.hopSize > 1; rate *= 2.0)
    {
        config.hopSize /= 2;
        config.windowSize /= 2;
    }

    return config;
}

void sliceFile (DrumSliceService& slicer,
                const juce::File& input,
                const DrumSliceService::Config& givenConfig,
                const juce::String& folderPrefix,
                DrumSliceService::Result& result)
{
    if (! input.existsAsFile())
    {
        result.error = "Input not found";
        logDrumSlice (result.error + ": " + input.getFullPathName());
        return;
    }

    const auto audio = readWholeFile (input, {}, channelsForHits);
    if (! audio)
    {
        result.error = reasonForNoAudio (input);
        logDrumSlice (result.error + ": " + input.getFileName());
        return;
    }

    const auto& [buffer, sampleRate] = *audio;
    const auto numSamples = buffer.getNumSamples();
    logDrumSlice ("File " + input.getFileName()
                  + juce::String::formatted (" | sr=%.1f ch=%d samples=%d dur=%.3fs",
                                             sampleRate,
                                             buffer.getNumChannels(),
                                             numSamples,
                                             numSamples / sampleRate));

    const auto config = fitToRate (givenConfig, sampleRate);
    const auto mono = mixFirstTwoChannels (buffer);
    DrumSliceService::BandFrames bands;
    const auto detected = slicer.detectOnsets (mono, sampleRate, config, &bands);
    logDrumSlice (juce::String::formatted ("Detected onsets: %d", detected.size()));

    const auto onsets = slicer.supervise (bands, sampleRate, detected, config);
    logDrumSlice (juce::String::formatted ("Supervised onsets: %d", onsets.size()));

    const auto cuts = moveCutsBeforeAttacks (buffer, sampleRate, dropCutsInQuietPassages (buffer, sampleRate, onsets));
    sendSlicePositions (DrumSliceEvents (slicer.onVisualizationEvent), cuts, sampleRate, numSamples);

    result.outputDir = createOutputFolder (folderPrefix);
    if (! result.outputDir.isDirectory())
    {
        result.error = "Cannot create output directory";
        return;
    }

    result.files = slicer.exportSlices (buffer, sampleRate, cuts, result.outputDir, &result.numUnwritten);
    logDrumSlice (juce::String::formatted ("Exported slices: %d", result.files.size()));

    if (result.files.isEmpty())
        result.error = result.numUnwritten > 0 ? "Could not write slices to " + result.outputDir.getFullPathName() : "No slices produced";
}
} // namespace

DrumSliceService::Result DrumSliceService::process (const juce::File& input,
                                                    const Config& config,
                                                    const juce::String& folderPrefix)
{
    Result result;
    const auto fail = [&] (const juce::String& reason)
    {
        result.error = reason;
        logDrumSlice ("Failed on " + input.getFileName() + ": " + reason);
    };

    // Callers run this on threads of their own, where an exception would end the application.
    try
    {
        sliceFile (*this, input, config, folderPrefix, result);
    }
    catch (const std::bad_alloc&)
    {
        fail ("Not enough memory to slice " + input.getFileName());
    }
    catch (const std::exception& exception)
    {
        fail (exception.what());
    }
    catch (...)
    {
        fail ("Slicing failed");
    }

    return result;
}

} // namespace kv5
