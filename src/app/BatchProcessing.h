#pragma once

#include "app/BatchFolder.h"
#include "app/ProcessingJob.h"
#include "core/Worker.h"

namespace kv5
{

/** Sends the jobs of several songs to the coordinator in turn, passing over those that fail, and gathers their
    slices in one folder. Its owner hands it the coordinator's answers. Message thread only.
*/
class BatchProcessing : private juce::Timer
{
public:
    struct Item
    {
        juce::String songName;
        ProcessingJob job;
    };

    BatchProcessing() = default;

    /** The number counts from 1. */
    std::function<void (const Item&, int number, int numItems)> onItemStarted;

    /** There is no folder when every job has failed. */
    std::function<void (const std::optional<BatchFolder>&, const BatchFailures&)> onFinished;

    /** True until the last slice has been copied. */
    bool isActive() const noexcept { return ! items.empty(); }

    /** True while the next answer of the coordinator may be meant for this batch. */
    bool isAwaitingAnswer() const noexcept { return awaitingAnswer; }

    /** Takes at least one item. Not while it is active. */
    void start (std::vector<Item> itemsToProcess);

    void jobSucceeded (const juce::File& outputFolder, int numUnwritten);
    void jobFailed (const juce::String& reason);

    /** The coordinator was busy: the same item is offered again shortly. */
    void jobRefused();

private:
    void timerCallback() override;
    void processCurrent();
    void advance();
    void collect();
    void finish (const std::optional<BatchFolder>& folder, const BatchFailures& allFailures);

    std::vector<Item> items;
    size_t index = 0;
    bool awaitingAnswer = false;
    std::vector<SongSlices> outputs;
    BatchFailures failures;
    Worker collector { "BatchFolder" };

    JUCE_DECLARE_NON_COPYABLE (BatchProcessing)
};

} // namespace kv5
