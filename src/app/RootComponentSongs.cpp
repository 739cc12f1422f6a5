#include "app/RootComponent.h"
#include "core/TaggedLog.h"
#include "core/Text.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[MainWindow] " };

void RootComponent::takeFile (const juce::File& file)
{
    const auto mode = initial_.getProcessMode();
    logLine ("=== FILE DROPPED ===");
    logLine ("File: " + file.getFullPathName());
    logLine ("ProcessMode: " + juce::String (mode));
    separationDone_ = false;

    if (mode == InitialPage::SMode)
    {
        startSMode (file);
    }
    else if (mode == InitialPage::FullSong)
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
        refuseSongs (song.getFileName(), Work::songs);
        return;
    }

    resetProcessingPage (Work::songs, song, ProcessingMode::FullSong);
    switchTo (processingPage);
    logLine ("Switched to ProcessingPage, launching separation thread...");

    SeparationRunner::Request request;
    request.song = song;
    request.folderPrefix = "fullSong_";
    request.keepsLogFile = true;
    request.onDone = [this] (const FullSongService::Result& result) { results_.add ({ [this, result] { showSeparatedSong (result); } }); };
    request.onProgress = [this] (int percent, const juce::String& message)
    {
        showProgress (Work::songs, percent);
        showStatus (Work::songs, message);
        juce::Logger::writeToLog ("[Separation] " + juce::String (percent) + "% - " + message);
    };

    separation_.start (std::move (request));
}

void RootComponent::refuseSongs (const juce::String& which, Work running)
{
    const auto percentDone = percentDone_[running];
    showMessage (juce::MessageBoxIconType::InfoIcon, "Separation in Progress",
                 "Could not load " + which + ": a song is still being separated (" + juce::String (percentDone) + "%).\nPlease try again when it is done.");

    if (shownWork_ != running)
        return;

    // No button leads back there.
    processing_.resumeJob();
    processing_.setProgress (percentDone);
    switchTo (processingPage);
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
