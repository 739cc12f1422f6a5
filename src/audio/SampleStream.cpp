#include "audio/SampleStream.h"
#include "audio/AudioFileIO.h"
#include "audio/AudioFormats.h"

namespace kv5
{

static constexpr int blockFrames = 16384;
static constexpr int msUntilRoomIsLikely = 20;

SampleStream::SampleStream (const juce::File& fileToRead, juce::TimeSliceThread& readingThread) : file (fileToRead), thread (readingThread)
{
    thread.addTimeSliceClient (this);
}

SampleStream::~SampleStream()
{
    thread.removeTimeSliceClient (this);
}

int SampleStream::useTimeSlice()
{
    if (reader == nullptr && ! open())
    {
        unreadable = true;
        return -1;
    }

    if (numFramesDecoded + blockFrames > firstFrameInUse + ringFrames)
        return msUntilRoomIsLikely;

    decodeBlock();
    sampleRate = reader->sampleRate;
    length = reader->lengthInSamples;
    return 0;
}

bool SampleStream::open()
{
    reader = openAudioFile (file);
    return reader != nullptr && reader->numChannels > 0 && reader->lengthInSamples > 0 && std::isfinite (reader->sampleRate) && reader->sampleRate > 0.0;
}

void SampleStream::decodeBlock()
{
    const auto firstFrame = numFramesDecoded.load();
    block.setSize (2, blockFrames);
    block.clear();

    for (int done = 0; done < blockFrames;)
    {
        const auto frameInFile = (firstFrame + done) % reader->lengthInSamples;
        const auto count = (int) std::min<juce::int64> (blockFrames - done, reader->lengthInSamples - frameInFile);
        reader->read (&block, done, count, frameInFile, true, true);
        done += count;
    }

    silenceNonFiniteSamples (block);
    static_assert (ringFrames % blockFrames == 0, "a block never reaches over the end of the ring");

    for (size_t channel = 0; channel < ringChannels.size(); ++channel)
        std::copy_n (block.getReadPointer ((int) channel), blockFrames, ringChannels[channel] + (firstFrame & ringMask));

    numFramesDecoded = firstFrame + blockFrames;
}

} // namespace kv5
