#include "pages/browser/SampleBrowserPage.h"
#include "core/TaggedLog.h"
#include "sequencer/StepSequencerComponent.h"
#include "pages/browser/files/SampleListing.h"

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

    stepSequencer_->setExpanded (false); // it would hide the samples
    const auto loadId = listingWorker_.beginLoad();
    currentFolder_ = folder;
    setSongFilter ({});

    if (! songs_.keepForFolder (folder))
        selectBySongButton_.setVisible (false);

    replaceListing ({});
    listingStage_ = ListingStage::readingFolder;
    repaint();

    listingWorker_.list (loadId,
                         [folder, fresh] (const auto& shouldStop) { return listSamples (folder, fresh, shouldStop); },
                         [this, loadId] (juce::Array<juce::File> files) { showLoadedFolder (std::move (files), loadId); });
}

void SampleBrowserPage::showLoadedFolder (juce::Array<juce::File> files, int loadId)
{
    logLine ("Showing " + juce::String (files.size()) + " files");
    replaceListing (std::move (files));
    listingStage_ = ListingStage::awaitingAnalysis;
    updateVisible();
    updateBatchInfo();
    updateSelectionInfo();
    rebuildGridProgressive();

    juce::Timer::callAfterDelay (analysisDelayMs, [this, alive = alive_.token(), loadId]
                                 {
                                     if (! alive || ! listingWorker_.isNewest (loadId))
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

    listingWorker_.beginLoad();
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

void SampleBrowserPage::forgetPredecessorsOf (const std::vector<juce::File>& samples)
{
    listingWorker_.runBeforeNextList ([samples] (const Worker::Job&) { std::for_each (samples.begin(), samples.end(), forgetEditsOfDeleted); });
    loadClassifications(); // another running program may have marked the deleted ones
    MovedFiles arrivals;

    for (const auto& sample : samples)
    {
        markings_.forgetPredecessorOf (sample.getFullPathName());
        arrivals.emplace_back (juce::File(), sample);
    }

    analyser_.moveCorrections (arrivals); // what was taught of the deleted ones stays, but without their paths
    saveClassifications();
}

//==============================================================================
void SampleBrowserPage::replaceListing (juce::Array<juce::File> files)
{
    analyser_.stopAnalysis();
    stopPreview();
    grid_.clear();
    closeVariationExpansion();

    files_ = std::move (files);
    pages_.clear();
    updateShowSelectedToggle();

    engines_.forgetSamples();
    listingStage_ = ListingStage::complete;
    clearChart();
}

int SampleBrowserPage::indexOfFile (const juce::File& file) const
{
    return files_.indexOf (file);
}

} // namespace kv5
