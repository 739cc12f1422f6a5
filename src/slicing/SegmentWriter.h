#pragma once

#include "audio/AudioFileIO.h"

namespace kv5
{

/** Cuts 24-bit WAV files out of one recording, sample for sample, and lists those that stand. */
class SegmentWriter
{
public:
    /** Samples of the recording; the end is clipped to it. */
    struct Segment
    {
        juce::int64 start = 0;
        juce::int64 end = 0;
        bool isInside = false; ///< starts in the recording and holds at least a sample
    };

    SegmentWriter (const LoadedAudio& source, const juce::File& targetFolder);

    Segment between (double startSeconds, double endSeconds) const;
    Segment between (juce::int64 startSample, juce::int64 endSample) const;

    bool write (const Segment& segment, const juce::String& fileName);

    juce::int64 getNumSamples() const noexcept { return audio.buffer.getNumSamples(); }
    const juce::Array<juce::File>& getFiles() const noexcept { return files; }
    int getNumUnwritten() const noexcept { return numUnwritten; }

private:
    const LoadedAudio& audio;
    const juce::File folder;
    juce::Array<juce::File> files;
    int numUnwritten = 0; // that the disk didn't take
};

} // namespace kv5
