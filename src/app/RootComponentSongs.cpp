#include "app/RootComponent.h"
#include "core/TaggedLog.h"
#include "core/Text.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[MainWindow] " };

void RootComponent::takeFile (const juce::File& file)
{
    processMode_ = initial_.getProcessMode();
    logLine ("=== FILE DROPPED ===");
    logLine ("File: " + file.getFullPathName());
    logLine ("ProcessMode: " + juce::String (processMode_));
    separationDone_ = false;

    if (processMode_ == InitialPage::SMode)
    {
        startSMode (file);
    }
    else if (processMode_ == InitialPage::FullSong)
    {
        separateSong (file);
    }
    else
    {
        logLine (utf8 ("DrumStem mode — loading file: ") + file.getFullPathName());
        openInPreview (file);
    }
}

void RootComponent::separateSong (const juce::File& song)
{
    logLine ("Full Song mode - starting drum separation...");

    if (separation_.isRunning())
    {
        logLine ("Separation already in progress, ignoring");
        return;
    }

    resetProcessingPage (song, ProcessingMode::FullSong);
    switchTo (processingPage);
    logLine ("Switched to ProcessingPage, launching separation thread...");

    SeparationRunner::Request request;
    request.song = song;
    request.folderPrefix = "fullSong_";
    request.keepsLogFile = true;
    request.onDone = [this] (const FullSongService::Result& result) { showSeparatedSong (result); };
    request.onProgress = [this] (int percent, const juce::String& message)
    {
        processing_.setProgress (percent);
        juce::Logger::writeToLog ("[Separation] " + juce::String (percent) + "% - " + message);
    };

    separation_.start (std::move (request));
}

void RootComponent::showSeparatedSong (const FullSongService::Result& result)
{
    if (result.error.isNotEmpty())
    {
        logLine ("Separation failed: " + result.error);
        showWarning ("Separation Failed", "Could not extract drums from the song:\n" + result.error);
        switchTo (startPage);
        return;
    }

    logLine ("Separation complete, loading drums stem: " + result.drumStemFile.getFullPathName());
    separationDone_ = true;
    openInPreview (result.drumStemFile);
}

} // namespace kv5
