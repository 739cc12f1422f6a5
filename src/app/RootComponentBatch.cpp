#include "app/RootComponent.h"
#include "processing/SelectionFile.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logWindow { "[MainWindow] " };
constexpr TaggedLog logSeparation { "[BatchSeparation] " };
constexpr TaggedLog logProcessing { "[BatchFinalProcessing] " };

BatchProcessing::Item toBatchItem (const WavePreviewPage::BatchExportItem& item)
{
    return { item.songName, { item.exportedFile, (ProcessingMode) item.jobMode, item.beatGrid, item.slicePoints } };
}

juce::String withReasons (const juce::String& text, const BatchFailures& failures)
{
    return failures.isEmpty() ? text : text + "\n\n" + failures.describe();
}
} // namespace

void RootComponent::connectBatches()
{
    batchSeparation_.onSongStarted = [this] (const juce::File& song, int number, int numSongs)
    {
        if (shownWork_ != Work::songs)
            return;

        showBatchPosition (song, number, numSongs);
        showStatus (Work::songs, "Preparing audio for separation...");
    };
    batchSeparation_.onProgress = [this] (int percent, const juce::String& status)
    {
        showProgress (Work::songs, percent);
        showStatus (Work::songs, status);
    };
    batchSeparation_.onFinished = [this] (const auto& drumStems, const auto& failures)
    {
        results_.add ({ [this, drumStems, failures] { showSeparatedBatch (drumStems, failures); } });
    };

    batchProcessing_.onItemStarted = [this] (const BatchProcessing::Item& item, int number, int numItems)
    {
        if (shownWork_ != Work::slicing)
            return;

        showBatchPosition (item.job.input, number, numItems);
        showStatus (Work::slicing, "Slicing " + item.songName + "...");
        showProgress (Work::slicing, 0);
        processing_.jobMode = (int) item.job.mode;

        if (processing_.acceptsJobData())
            processing_.beatGrid = item.job.grid;
    };
    batchProcessing_.onFinished = [this] (const auto& folder, const auto& failures)
    {
        results_.add ({ [this, folder, failures] { showProcessedBatch (folder, failures); }, folder ? BackgroundResults::slicesOfBatch : BackgroundResults::anyOther });
    };
}

void RootComponent::showBatchPosition (const juce::File& file, int number, int numFiles)
{
    processing_.inputFile = file;
    processing_.currentFile = number;
    processing_.totalFiles = numFiles;
}

//==============================================================================
void RootComponent::takeFiles (const std::vector<juce::File>& files)
{
    logWindow ("Multiple files received: " + juce::String (files.size()) + " files - starting batch mode");
    const auto mode = initial_.getProcessMode();
    separationDone_ = false;

    if (mode == InitialPage::SMode)
    {
        logWindow ("S-Mode rejected " + juce::String (files.size()) + " files (single-file only)");
        showMessage (juce::MessageBoxIconType::InfoIcon, "S-Mode requires a single file",
                     "S-Mode separates one song into stems. Please drop or choose a single audio file.\n\n"
                     "Tip: switch to Drum Stem or Full Song mode for batch processing.");
    }
    else if (mode == InitialPage::FullSong)
    {
        startBatchSeparation (files);
    }
    else
    {
        logWindow ("Drum Stem batch mode - loading directly");
        openBatchInPreview (files);
    }
}

void RootComponent::startBatchSeparation (const std::vector<juce::File>& songs)
{
    if (songs.empty() || separation_.isRunning())
    {
        logSeparation ("Already active or empty file list - ignoring");

        if (! songs.empty())
            refuseSongs ("the " + juce::String (songs.size()) + " songs", Work::songs);

        return;
    }

    resetProcessingPage (Work::songs, songs.front(), ProcessingMode::FullSong);
    switchTo (processingPage);
    batchSeparation_.start (songs);
}

void RootComponent::showSeparatedBatch (const std::vector<juce::File>& drumStems, const BatchFailures& failures)
{
    if (drumStems.empty())
    {
        showWarning ("Batch Separation Failed", withReasons ("Could not extract drums from any of the songs.", failures));
        switchTo (startPage);
        return;
    }

    separationDone_ = true;
    openBatchInPreview (drumStems);

    if (! failures.isEmpty())
        showWarning ("Batch Separation Incomplete", withReasons ("Could not extract drums from some of the songs.", failures));
}

//==============================================================================
void RootComponent::processBatch (const std::vector<WavePreviewPage::BatchExportItem>& exported)
{
    if (batchProcessing_.isActive())
    {
        logProcessing ("Already active - ignoring");

        for (const auto& item : exported)
            SelectionFile::discard (item.exportedFile);

        showWarning ("Processing Failed", "Already processing - please wait");
        return;
    }

    logProcessing ("=== STARTING BATCH FINAL PROCESSING ===");
    logProcessing (juce::String (exported.size()) + " files to process");

    if (exported.empty())
    {
        logProcessing ("ERROR: No items to process");
        return;
    }

    std::vector<BatchProcessing::Item> items;
    std::transform (exported.begin(), exported.end(), std::back_inserter (items), toBatchItem);

    resetProcessingPage (Work::slicing, items.front().job.input, items.front().job.mode);
    switchTo (processingPage);
    batchProcessing_.start (std::move (items));
}

void RootComponent::showProcessedBatch (const std::optional<BatchFolder>& batch, const BatchFailures& failures)
{
    if (! batch || batch->filesBySong.empty())
    {
        showWarning ("Batch Processing Failed", withReasons (batch ? "No samples were generated." : "Could not process any of the files.", failures));
        switchTo (wavePreviewPage);
        return;
    }

    logProcessing ("Loading with direct song metadata");
    showBrowserWhenReady (logProcessing);
    browser_.loadBatchResults (batch->folder, batch->filesBySong);

    if (! failures.isEmpty())
        showWarning ("Batch Processing Incomplete", withReasons ("Could not process some of the files.", failures));
}

} // namespace kv5
