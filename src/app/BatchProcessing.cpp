#include "app/BatchProcessing.h"
#include "core/TaggedLog.h"
#include "processing/SelectionFile.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[BatchFinalProcessing] " };

/** The coordinator is still busy for a moment after it has answered. */
static constexpr int pauseMs = 200;

/** A job with slice points writes beside its input, which may be the user's song; any other makes a temporary folder. */
static juce::File findTemporaryFolder (const ProcessingJob& job, const juce::File& slices)
{
    if (job.mode == ProcessingMode::GridSlice)
        return SelectionFile::isOne (job.input) ? job.input.getParentDirectory() : juce::File();

    return slices.getParentDirectory() == juce::File::getSpecialLocation (juce::File::tempDirectory) ? slices : juce::File();
}

void BatchProcessing::start (std::vector<Item> itemsToProcess)
{
    jassert (! isActive() && ! itemsToProcess.empty());
    items = std::move (itemsToProcess);
    index = 0;
    processCurrent();
}

void BatchProcessing::timerCallback()
{
    stopTimer();
    processCurrent();
}

void BatchProcessing::processCurrent()
{
    const auto item = items[index]; // a copy: the last job may fail, and end the batch, inside enqueue()
    logLine ("Processing file " + juce::String (index + 1) + "/" + juce::String (items.size()) + ": " + item.songName);
    onItemStarted (item, (int) index + 1, (int) items.size());

    logLine (item.job.mode == ProcessingMode::GridSlice ? "Using GridSlice mode with " + juce::String (item.job.slicePoints.size()) + " slice points"
                                                        : "Using TempoFirst mode");
    awaitingAnswer = true;
    item.job.enqueue();
}

void BatchProcessing::jobSucceeded (const juce::File& outputFolder, int numUnwritten)
{
    logLine ("File " + juce::String (index + 1) + " complete, output: " + outputFolder.getFullPathName());

    if (numUnwritten > 0)
        failures.add (items[index].songName, "Not all samples could be written. Is the disk full?");

    outputs.push_back ({ items[index].songName, outputFolder, findTemporaryFolder (items[index].job, outputFolder) });
    advance();
}

void BatchProcessing::jobFailed (const juce::String& reason)
{
    logLine ("File " + juce::String (index + 1) + " FAILED: " + reason);
    failures.add (items[index].songName, reason);
    advance();
}

void BatchProcessing::jobRefused()
{
    awaitingAnswer = false;
    startTimer (pauseMs);
}

void BatchProcessing::advance()
{
    awaitingAnswer = false;

    if (++index == items.size())
    {
        collect();
        return;
    }

    logLine ("Waiting 200ms before next file to avoid isProcessing_ race condition");
    startTimer (pauseMs);
}

void BatchProcessing::collect()
{
    logLine ("=== ALL FILES PROCESSED ===");

    if (outputs.empty())
    {
        finish ({}, std::exchange (failures, {}));
        return;
    }

    collector.add ([this, songs = std::exchange (outputs, {}), allFailures = std::exchange (failures, {})] (const Worker::Job& job) mutable
                   {
                       const auto folder = collectBatchFolder (songs, allFailures, job.stopCheck());
                       job.post ([this, folder, allFailures] { finish (folder, allFailures); });
                   });
}

void BatchProcessing::finish (const std::optional<BatchFolder>& folder, const BatchFailures& allFailures)
{
    items.clear();
    onFinished (folder, allFailures);
}

} // namespace kv5
