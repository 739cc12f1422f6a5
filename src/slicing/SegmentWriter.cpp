#include "slicing/SegmentWriter.h"
#include "core/SafeFiles.h"

namespace kv5
{

SegmentWriter::SegmentWriter (const LoadedAudio& source, const juce::File& targetFolder) : audio (source), folder (targetFolder) {}

SegmentWriter::Segment SegmentWriter::between (double startSeconds, double endSeconds) const
{
    // What lies beyond the recording needs no exact place, only one that a sample number can hold.
    const auto limit = 2.0 * (double) getNumSamples() + 2.0;
    const auto sampleAt = [&] (double seconds) { return (juce::int64) juce::jlimit (-limit, limit, seconds * audio.sampleRate); };
    return between (sampleAt (startSeconds), sampleAt (endSeconds));
}

SegmentWriter::Segment SegmentWriter::between (juce::int64 startSample, juce::int64 endSample) const
{
    const auto end = juce::jmin (endSample, getNumSamples());
    return { startSample, end, startSample >= 0 && startSample < end };
}

bool SegmentWriter::write (const Segment& segment, const juce::String& fileName)
{
    const auto file = childNamed (folder, fileName);

    if (! segment.isInside)
        return false;

    if (! writeWav (file, audio.buffer, (int) segment.start, (int) (segment.end - segment.start), audio.sampleRate, 24, audio.buffer.getNumChannels()))
    {
        ++numUnwritten;
        return false;
    }

    files.add (file);
    return true;
}

} // namespace kv5
