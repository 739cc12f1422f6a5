#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Opens a file on a background thread and decodes it into a ring, a few seconds ahead of one audio callback.

    After its last frame the file begins again, and the frames are counted on: frame n lies at n & ringMask.
    Neither side locks.
*/
class SampleStream : private juce::TimeSliceClient
{
public:
    static constexpr int ringFrames = 1 << 17;
    static constexpr juce::int64 ringMask = ringFrames - 1;

    /** The thread must outlive the stream. */
    SampleStream (const juce::File& fileToRead, juce::TimeSliceThread& readingThread);
    ~SampleStream() override;

    bool isUnreadable() const noexcept { return unreadable; }

    /** Both 0 until the first frames are decoded. */
    juce::int64 getLength() const noexcept { return length; }
    double getSampleRate() const noexcept { return sampleRate; }

    /** In stereo, whatever the file has. */
    const juce::AudioBuffer<float>& getRing() const noexcept { return ring; }
    juce::int64 getNumFramesDecoded() const noexcept { return numFramesDecoded; }

    /** Lets the frames before this one be overwritten. */
    void releaseFramesBefore (juce::int64 frame) noexcept { firstFrameInUse = frame; }

private:
    int useTimeSlice() override;
    bool open();
    void decodeBlock();

    const juce::File file;
    juce::TimeSliceThread& thread;
    std::unique_ptr<juce::AudioFormatReader> reader;
    juce::AudioBuffer<float> ring { 2, ringFrames }, block;
    const std::array<float*, 2> ringChannels { ring.getWritePointer (0), ring.getWritePointer (1) };

    std::atomic<bool> unreadable { false };
    std::atomic<double> sampleRate { 0.0 };
    std::atomic<juce::int64> length { 0 }, numFramesDecoded { 0 }, firstFrameInUse { 0 };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (SampleStream)
};

} // namespace kv5
