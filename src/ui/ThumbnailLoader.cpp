#include "ui/ThumbnailLoader.h"
#include "core/FileVersion.h"
#include "audio/AudioFileIO.h"

namespace kv5
{

static constexpr int pointsWanted = 2048; // several for each pixel of a tile
static constexpr int maxFramesPerPoint = 1024;
static constexpr int framesPerSlice = 32768; // few, because a loader that goes waits for the end of its slice

ThumbnailLoader::ThumbnailLoader (juce::AudioThumbnail& thumbnailToFill, juce::AudioFormatManager& formatManager, juce::AudioThumbnailCache& thumbnailCache)
    : thumbnail (thumbnailToFill), formats (formatManager), cache (thumbnailCache)
{
}

ThumbnailLoader::~ThumbnailLoader()
{
    cache.getTimeSliceThread().removeTimeSliceClient (this);
    cancelPendingUpdate();
}

void ThumbnailLoader::load (const juce::File& fileToShow)
{
    cache.getTimeSliceThread().removeTimeSliceClient (this);
    cancelPendingUpdate();
    reader.reset();
    thumbnail.clear();

    file = fileToShow;
    hash = hashOf (file);

    if (! cache.loadThumb (thumbnail, hash))
        cache.getTimeSliceThread().addTimeSliceClient (this);
}

juce::int64 ThumbnailLoader::hashOf (const juce::File& file)
{
    const auto version = FileVersion::of (file);
    juce::String key;
    key << file.getFullPathName() << "/" << version.size << "/" << version.seconds << "/" << version.nanoseconds;
    return key.hashCode64();
}

void ThumbnailLoader::forget (juce::AudioThumbnailCache& cache, const juce::File& file)
{
    cache.removeThumb (hashOf (file));
}

bool ThumbnailLoader::open()
{
    reader.reset (formats.createReaderFor (file));

    if (reader == nullptr || reader->lengthInSamples <= 0 || reader->lengthInSamples > std::numeric_limits<int>::max())
        return false;

    const auto framesPerPoint = juce::jlimit (1, maxFramesPerPoint, (int) reader->lengthInSamples / pointsWanted);
    draft = std::make_unique<juce::AudioThumbnail> (framesPerPoint, formats, cache);
    draft->reset (1, reader->sampleRate, reader->lengthInSamples);
    block.setSize (1, framesPerSlice / framesPerPoint * framesPerPoint);
    numFramesRead = 0;
    return true;
}

int ThumbnailLoader::useTimeSlice()
{
    if (reader == nullptr && ! open())
        return -1;

    const auto count = (int) std::min<juce::int64> (block.getNumSamples(), reader->lengthInSamples - numFramesRead);
    block.clear();
    reader->read (&block, 0, count, numFramesRead, true, false);
    silenceNonFiniteSamples (block);
    draft->addBlock (numFramesRead, block, 0, count);
    numFramesRead += count;

    if (numFramesRead < reader->lengthInSamples)
        return 0;

    cache.storeThumb (*draft, hash);
    reader.reset();
    draft.reset();
    triggerAsyncUpdate();
    return -1;
}

void ThumbnailLoader::handleAsyncUpdate()
{
    cache.loadThumb (thumbnail, hash);
}

} // namespace kv5
