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
    setSongFilter ({});

    if (! songs_.keepForFolder (folder))
        selectBySongButton_.setVisible (false);

    replaceListing ({});
    listingUnfinished_ = true;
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
    songs_.startBatch (combinedDir, filesBySong);
    setSongFilter ({});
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
    analyser_.stopAnalysis();
    stopPreview();
    clearTiles();
    closeVariationExpansion();

    files_ = std::move (files);
    pages_.clear();
    updateShowSelectedToggle();

    chosenEngines_.clear();
    engineColors_.sampleEngines_.clear();
    listingUnfinished_ = analysisUnfinished_ = false;
    clearChart();
}

int SampleBrowserPage::indexOfFile (const juce::File& file) const
{
    return files_.indexOf (file);
}

} // namespace kv5
