#include "app/BatchSeparation.h"
#include "core/TaggedLog.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[BatchSeparation] " };

static juce::String describePhase (int percent)
{
    constexpr std::pair<int, const char*> phasesUpTo[] = { { 9, "Loading and preparing audio..." },
                                                           { 29, "Encoding audio features..." },
                                                           { 69, "Separating drums with AI model..." },
                                                           { 89, "Decoding separated sources..." } };

    for (const auto& [lastPercent, text] : phasesUpTo)
        if (percent <= lastPercent)
            return text;

    return "Finalizing drum stem...";
}

/** Without the file's path, which would make a reason of its own of each song's, and only a few are shown. */
static juce::String withoutPath (const juce::String& error)
{
    return error.upToFirstOccurrenceOf (" to: /", false, false).upToFirstOccurrenceOf (": /", false, false);
}

void BatchSeparation::start (const std::vector<juce::File>& songsToSeparate)
{
    logLine ("=== STARTING BATCH SEPARATION FOR " + juce::String (songsToSeparate.size()) + " FILES ===");
    songs = songsToSeparate;
    index = 0;
    separateNext();
}

void BatchSeparation::separateNext()
{
    const auto numSongs = (int) songs.size();

    if (index >= numSongs)
    {
        finish();
        return;
    }

    const auto song = songs[(size_t) index];
    logLine ("Separating file " + juce::String (index + 1) + "/" + juce::String (numSongs) + ": " + song.getFileName());
    onSongStarted (song, index + 1, numSongs);

    SeparationRunner::Request request;
    request.song = song;
    request.folderPrefix = "batch_" + juce::String (index) + "_";
    request.onProgress = [this] (int percent, const juce::String&) { reportProgress (percent); };
    request.onDone = [this] (const FullSongService::Result& result) { takeResult (result); };
    runner.start (std::move (request));
}

void BatchSeparation::reportProgress (int songPercent)
{
    const auto numSongs = (int) songs.size();
    onProgress (index * 100 / numSongs + songPercent / numSongs, describePhase (songPercent) + " (" + juce::String (songPercent) + "%)");
}

void BatchSeparation::takeResult (const FullSongService::Result& result)
{
    if (result.error.isNotEmpty())
    {
        const auto name = songs[(size_t) index].getFileName();
        logLine ("FAILED for " + name + ": " + result.error);
        failures.add (name, withoutPath (result.error));
    }
    else
    {
        logLine ("SUCCESS: " + result.drumStemFile.getFileName());
        drumStems.push_back (result.drumStemFile);
    }

    ++index;
    separateNext();
}

void BatchSeparation::finish()
{
    logLine ("=== ALL SEPARATIONS COMPLETE ===");
    logLine (juce::String (drumStems.size()) + " drum stems extracted");
    songs.clear();
    onFinished (std::exchange (drumStems, {}), std::exchange (failures, {}));
}

} // namespace kv5
