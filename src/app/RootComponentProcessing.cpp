#include "app/RootComponent.h"
#include "app/SlicerEventLog.h"
#include "core/Json.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "processing/SelectionFile.h"

namespace kv5
{

static constexpr TaggedLog logWindow { "[MainWindow] " };
static constexpr TaggedLog logProcessing { "[Processing] " };
static constexpr TaggedLog logTrace { "???? [TRACE] " };
static constexpr TaggedLog logSlicer { "[UI] ???? " };

/** From the end of the search for hits to the browser, which may thus show while the slices are being written. */
static constexpr int earlyBrowserDelayMs = 1000;

void RootComponent::resetProcessingPage (Work work, const juce::File& file, ProcessingMode mode)
{
    earlyBrowser_.reset();
    shownWork_ = work;
    processing_.resetForNewJob();
    processing_.inputFile = file;
    processing_.jobMode = (int) mode;
}

void RootComponent::showProgress (Work work, int percent)
{
    percentDone_[work] = percent;

    if (work == shownWork_)
        processing_.setProgress (percent);
}

void RootComponent::showStatus (Work work, const juce::String& text)
{
    if (work != shownWork_)
        return;

    processing_.statusText = text;
    processing_.repaint();
}

void RootComponent::processSelection (const juce::File& exportedFile)
{
    // Refused here, where the file stays in view. And between two jobs of a batch the coordinator would take it, and the
    // batch would take its answer.
    if (isSingleJobRunning_ || batchProcessing_.isActive())
    {
        SelectionFile::discard (exportedFile);
        showWarning ("Processing Failed", "Already processing - please wait");
        return;
    }

    PreparedSelection selection;
    selection.exportedFile = exportedFile;
    selection.isDrumStem = previewIsDrumStem_;
    selection.grid = preview_.getBeatGrid();
    selection.slicesAutomatically = preview_.isAutoSliceMode();
    selection.slicePoints = preview_.getActiveSlicePoints();
    selection.startSeconds = preview_.getLockedSelectionStart();
    selection.endSeconds = preview_.getLockedSelectionEnd();
    selection.speed = preview_.getSpeed();
    const auto job = planJob (selection);

    resetProcessingPage (Work::slicing, exportedFile, job.mode);
    processing_.beatGrid = selection.grid;
    processing_.slicePoints = job.slicePoints;
    juce::Logger::writeToLog (utf8 ("🎵 [TEMPO] Transferred beat grid from WavePreviewPage to ProcessingPage"));

    isSingleJobRunning_ = true;
    switchTo (processingPage); // before the answer, which may come at once
    job.enqueue();
}

//==============================================================================
void RootComponent::subscribeProcessing()
{
    subscriptions_.add (bus_, "processing.viz", [this] (const juce::var& event) { handleSlicerEvent (event); });
    subscriptions_.add (bus_, "processing.progress", [this] (const juce::var& payload) { handleJobProgress (payload); });
    subscriptions_.add (bus_, "processing.result", [this] (const juce::var& payload) { handleJobResult (payload); });
    subscriptions_.add (bus_, "processing.error", [this] (const juce::var& payload) { handleJobError (payload); });
}

void RootComponent::handleJobProgress (const juce::var& payload)
{
    const auto isOfUnnamedFile = isSingleJobRunning_ && batchProcessing_.isActive(); // the batch that waits for it is named

    if (isOfUnnamedFile || ! payload.hasProperty ("pct"))
        return;

    showProgress (Work::slicing, payload["pct"]);

    if (payload.hasProperty ("msg"))
        showStatus (Work::slicing, payload["msg"].toString());
}

void RootComponent::handleSlicerEvent (const juce::var& event)
{
    logSlicerEvent (event);

    if (event["type"].toString() != "phase_complete" || event["phase"].toString() != "supervision")
        return;

    if (batchProcessing_.isActive())
    {
        logSlicer ("Batch mode: skipping premature switchTo(3) - waiting for all files");
        return;
    }

    logSlicer ("All processing complete - switching to Sample Browser");
    juce::Timer::callAfterDelay (earlyBrowserDelayMs, [this, isDue = earlyBrowser_.emplace().token()]
                                 {
                                     if (! isDue || ! userHasNothingToLose())
                                         return;

                                     browser_.clearListing(); // or it would pass for the job's result
                                     switchTo (browserPage);
                                 });
}

bool RootComponent::claimAnswerForBatch()
{
    // Answers come in the order of their jobs, and a single job can only have begun before the batch.
    return ! std::exchange (isSingleJobRunning_, false) && batchProcessing_.isAwaitingAnswer();
}

void RootComponent::handleJobResult (const juce::var& payload)
{
    logTrace ("Processing result received - scheduling UI update");

    if (! payload.isObject())
        logTrace ("ERROR: Processing result is not an object!");

    const auto isForBatch = claimAnswerForBatch();
    const auto path = payload["outputDir"].toString();

    if (! juce::File::isAbsolutePath (path))
    {
        logTrace ("ERROR: Output directory is empty!");

        if (isForBatch)
            batchProcessing_.jobFailed ("No samples were generated");

        return;
    }

    const int numUnwritten = payload["unwritten"];
    logProcessing ("Job complete; outputs ready at: " + path);
    browser_.forgetPredecessorsOf (filesAt (payload["outputs"])); // now and not when they are shown, which may be later and again

    if (isForBatch)
    {
        logProcessing ("Batch mode - calling onBatchFileProcessed");
        batchProcessing_.jobSucceeded (path, numUnwritten);
        return;
    }

    earlyBrowser_.reset(); // or it would clear the listing that now comes
    results_.add ({ [this, path, numUnwritten, bpm = (double) payload["bpm"]]
                    {
                        showSlices (path, bpm);

                        if (numUnwritten > 0)
                            showWarning ("Processing Incomplete", countOf ((size_t) numUnwritten, "sample") + " could not be written to " + path + ". Is the disk full?");
                    } });
}

void RootComponent::showSlices (const juce::File& folder, double bpm)
{
    if (bpm > 0.0)
    {
        logWindow ("Passing detected BPM to browser: " + juce::String (bpm, 1));
        browser_.setDetectedBPM (bpm);
    }

    showBrowserWhenReady (logWindow);
    browser_.loadFolder (folder, true);
}

void RootComponent::handleJobError (const juce::var& payload)
{
    const auto reason = payload["msg"].toString();

    if (payload["code"].toString() == "busy" && batchProcessing_.isAwaitingAnswer())
    {
        batchProcessing_.jobRefused();
    }
    else if (claimAnswerForBatch())
    {
        batchProcessing_.jobFailed (reason);
    }
    else
    {
        earlyBrowser_.reset();
        results_.add ({ [this, reason] { showJobFailure (reason); } });
    }
}

void RootComponent::showJobFailure (const juce::String& reason)
{
    if (currentPage_ == browserPage)
        switchTo (processingPage); // the slices that the browser was shown for won't come

    showStatus (Work::slicing, reason);
    showWarning ("Processing Failed", reason);
}

void RootComponent::showBrowserWhenReady (TaggedLog logLine)
{
    if (currentPage_ != processingPage)
        return switchTo (browserPage); // at once, or the user would begin something meanwhile

    browser_.onGridReady = [this, logLine]
    {
        logLine ("Grid ready - switching to Sample Browser");
        switchTo (browserPage);
        browser_.onGridReady = nullptr;
    };
}

} // namespace kv5
