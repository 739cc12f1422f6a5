#include "pages/browser/SampleBrowserPage.h"
#include "core/ErrorText.h"
#include "core/TaggedLog.h"
#include "sequencer/StepSequencerComponent.h"
#include "pages/browser/SampleListing.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };

/** Lets the first tiles read their waveforms before the analysis wants the disk. */
static constexpr int analysisDelayMs = 200;

void SampleBrowserPage::loadFolder (const juce::File& folder, bool fresh)
{
    logLine ("=== loadFolder() START ===");
    logLine ("Folder: " + folder.getFullPathName() + (fresh ? " (bypassing Spotlight - freshly created files)" : ""));

    if (libraryMode_)
        hideLibrary();

    if (! folder.isDirectory())
    {
        logLine ("ERROR: Not a directory - " + folder.getFullPathName());
        return;
    }

    const auto loadId = beginLoad();
    currentFolder_ = folder;
    batchMode_ = batchMode_ && folder == batchFolder_;
    setSongFilter ({});

    if (batchMode_)
    {
        logLine ("Preserving batch metadata (" + juce::String (songIndexByName_.size()) + " songs, "
                 + juce::String (songByFilePath_.size()) + " file mappings)");
    }
    else
    {
        forgetSongs();
        logLine ("Song tracking reset for new folder (regular load)");
    }

    replaceListing ({});
    repaint();

    listInBackground (loadId,
                      [folder, fresh] (const auto& shouldStop) { return listSamples (folder, fresh, shouldStop); },
                      [this, loadId] (juce::Array<juce::File> files) { showLoadedFolder (std::move (files), loadId); });
}

void SampleBrowserPage::showLoadedFolder (juce::Array<juce::File> files, int loadId)
{
    logLine ("Showing " + juce::String (files.size()) + " files");
    replaceListing (std::move (files));
    updateVisible();
    updateBatchInfo();
    updateSelectionInfo();
    rebuildGridProgressive();

    juce::Timer::callAfterDelay (analysisDelayMs, [this, alive = alive_.token(), loadId]
                                 {
                                     if (! alive || loadId != loadId_)
                                         return;

                                     logMLStatus();
                                     startProgressiveEqDividerLoading();
                                 });

    logLine ("=== loadFolder() UI update scheduled ===");
}

void SampleBrowserPage::clearListing()
{
    if (libraryMode_)
        hideLibrary();

    beginLoad();
    batchMode_ = false;
    forgetSongs();
    startOnFirstPage ({}, {});
    refreshGrid();
}

void SampleBrowserPage::hideLibrary()
{
    libraryMode_ = false;
    libraryButton_.setButtonText ("DRUM LIBRARY");
    libraryButton_.setVisible (true);
    resized();
    repaint();
}

void SampleBrowserPage::loadBatchResults (const juce::File& combinedDir, const std::map<juce::String, std::vector<juce::File>>& filesBySong)
{
    logLine ("Batch results: " + combinedDir.getFullPathName() + ", " + juce::String (filesBySong.size()) + " songs");
    forgetSongs();
    setSongFilter ({});
    size_t numFiles = 0;

    for (const auto& [song, files] : filesBySong)
    {
        const auto songIndex = getSongIndex (song);
        logLine ("Song '" + song + "' (index " + juce::String (songIndex) + "): " + juce::String (files.size()) + " files");
        numFiles += files.size();

        for (const auto& file : files)
            songByFilePath_[file.getFullPathName()] = song;
    }

    logLine ("Total files mapped: " + juce::String (numFiles));
    batchMode_ = true;
    batchFolder_ = combinedDir;
    selectBySongButton_.setVisible (true);
    resized();
    loadFolder (combinedDir, true);
}

void SampleBrowserPage::setDetectedBPM (double bpm)
{
    juce::Logger::writeToLog ("[SampleBrowser] Setting detected BPM: " + juce::String (bpm, 1) + " BPM");
    stepSequencer_->setTempo (bpm);
}

//==============================================================================
int SampleBrowserPage::beginLoad()
{
    return ++loadId_;
}

void SampleBrowserPage::listInBackground (int loadId, FolderScan scan, std::function<void (juce::Array<juce::File>)> onListed)
{
    const auto deliver = [this, loadId, onListed] (juce::Array<juce::File> files)
    {
        if (loadId == loadId_)
            onListed (std::move (files));
        else
            logLine ("STALE CALLBACK IGNORED (loadId " + juce::String (loadId) + " != " + juce::String (loadId_.load()) + ")");
    };

    try
    {
        // The worker is joined before loadId_ goes. A stale scan ends early, so that the newest doesn't wait for it.
        listingWorker_.add ([&newestId = loadId_, loadId, scan, deliver] (const Worker::Job& job)
                            {
                                const auto shouldStop = [&] { return job.shouldStop() || newestId != loadId; };
                                auto files = shouldStop() ? juce::Array<juce::File>() : scan (shouldStop);
                                job.post ([deliver, listed = std::move (files)]() mutable { deliver (std::move (listed)); });
                            });
    }
    catch (const std::system_error& error)
    {
        logLine ("ERROR: Could not start the listing - " + describeError (error));
        deliver ({});
    }
}

void SampleBrowserPage::replaceListing (juce::Array<juce::File> files)
{
    stopAnalysis();
    stopPreview();
    clearTiles();
    closeVariationExpansion();

    for (const auto& [index, edited] : std::exchange (editedFilesByIndex_, {}))
        editedFilesByPath_[files_[index].getFullPathName()] = edited;

    files_ = std::move (files);

    for (int index = 0; index < files_.size() && ! editedFilesByPath_.empty(); ++index)
        if (const auto edit = editedFilesByPath_.extract (files_.getReference (index).getFullPathName()))
            editedFilesByIndex_[index] = edit.mapped();

    selectedIndices_.clear();
    showSelectedOnly_ = false;
    updateShowSelectedToggle();

    chosenEngines_.clear();
    engineColors_.sampleEngines_.clear();
    silentIndices_.clear();
    visibleIndices_.clear();
    analysisUnfinished_ = false;
    clearChart();
}

int SampleBrowserPage::indexOfFile (const juce::File& file) const
{
    return files_.indexOf (file);
}

juce::File SampleBrowserPage::shownFile (int index) const
{
    const auto edit = editedFilesByIndex_.find (index);
    return edit != editedFilesByIndex_.end() && edit->second.existsAsFile() ? edit->second : files_[index];
}

juce::File SampleBrowserPage::shownVersionOf (const juce::File& sample) const
{
    // By way of the few edits, not of the long listing.
    for (const auto& [index, edit] : editedFilesByIndex_)
        if (files_[index] == sample)
            return shownFile (index);

    const auto edit = editedFilesByPath_.find (sample.getFullPathName());
    return edit != editedFilesByPath_.end() && edit->second.existsAsFile() ? edit->second : sample;
}

} // namespace kv5
