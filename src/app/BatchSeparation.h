#pragma once

#include "app/BatchFailures.h"
#include "app/SeparationRunner.h"

namespace kv5
{

/** Extracts the drums of several songs in turn, passing over those that fail. Message thread only. */
class BatchSeparation
{
public:
    /** The runner calls back here, so both must have one owner. */
    explicit BatchSeparation (SeparationRunner& runnerToUse) : runner (runnerToUse) {}

    /** The number counts from 1. */
    std::function<void (const juce::File& song, int number, int numSongs)> onSongStarted;
    std::function<void (int overallPercent, const juce::String& status)> onProgress;

    /** The stems are in the order of their songs. */
    std::function<void (const std::vector<juce::File>& drumStems, const BatchFailures&)> onFinished;

    bool isActive() const noexcept { return ! songs.empty(); }

    /** Not while the runner is running. */
    void start (const std::vector<juce::File>& songsToSeparate);

private:
    void separateNext();
    void reportProgress (int songPercent);
    void takeResult (const FullSongService::Result& result);
    void finish();

    SeparationRunner& runner;
    std::vector<juce::File> songs, drumStems;
    int index = 0;
    BatchFailures failures;

    JUCE_DECLARE_NON_COPYABLE (BatchSeparation)
};

} // namespace kv5
