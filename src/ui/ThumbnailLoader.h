#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Fills a thumbnail from the cache, or else from the file on the cache's thread.

    A thumbnail that is given a source opens it on the message thread and, when the sample is shorter than a few
    seconds, decodes it there while it paints. One that is filled here has no source, and a resolution that suits
    the length of its sample.
*/
class ThumbnailLoader : private juce::TimeSliceClient,
                        private juce::AsyncUpdater
{
public:
    /** All three must outlive the loader. */
    ThumbnailLoader (juce::AudioThumbnail& thumbnailToFill, juce::AudioFormatManager& formatManager, juce::AudioThumbnailCache& thumbnailCache);
    ~ThumbnailLoader() override;

    /** The thumbnail is empty until the whole file is read, and stays so when it can't be. */
    void load (const juce::File& fileToShow);

    /** What a thumbnail cache knows the file's present content by. */
    static juce::int64 hashOf (const juce::File& file);

    /** For a path that has just got other audio: size and time may not tell it from the old. */
    static void forget (juce::AudioThumbnailCache& cache, const juce::File& file);

private:
    int useTimeSlice() override;
    void handleAsyncUpdate() override;
    bool open();

    juce::AudioThumbnail& thumbnail;
    juce::AudioFormatManager& formats;
    juce::AudioThumbnailCache& cache;
    juce::File file;
    juce::int64 hash = 0;

    // The thread's own while it loads.
    std::unique_ptr<juce::AudioFormatReader> reader;
    std::unique_ptr<juce::AudioThumbnail> draft;
    juce::AudioBuffer<float> block;
    juce::int64 numFramesRead = 0;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ThumbnailLoader)
};

} // namespace kv5
