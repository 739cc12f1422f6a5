#include "audio/AudioFileIO.h"
#include "slicing/DrumSliceEvents.h"
#include "slicing/DrumSliceService.h"

namespace kv5
{

namespace
{
constexpr int shortestSlice = 10;
constexpr int windowSize = 256;
constexpr int longestBlipWindows = 4;
constexpr int shortestGapWindows = 3;
constexpr int safetyMargin = 64;

// Below full scale, or below twice the peak of a quiet recording, which has quiet attacks.
constexpr double loudRms = 0.0031622776601683794; // -50 dB
constexpr float audibleLevel = 0.001f;            // -60 dB

using SampleRange = juce::Range<int>;

void logDetail (const juce::String& message)
{
    logDrumSlice ("  " + message);
}

/** The sample positions to cut at: both ends of the source, and the onsets between them in their order. */
std::vector<int> findBoundaries (const juce::Array<double>& onsets, int numSamples, double sampleRate)
{
    auto seconds = onsets;
    if (seconds.isEmpty())
        logDrumSlice ("No onsets: exporting full region as one slice");

    if (seconds.isEmpty() || seconds.getFirst() > 0.0)
        seconds.insert (0, 0.0);

    if (numSamples / sampleRate > seconds.getLast())
        seconds.add (numSamples / sampleRate);

    std::vector<int> boundaries;
    for (const auto time : seconds)
        boundaries.push_back ((int) juce::jlimit (0.0, (double) numSamples, std::round (time * sampleRate)));

    return boundaries;
}

/** More than two channels become their mean, beside a silent second channel. */
juce::AudioBuffer<float> mixManyChannels (const juce::AudioBuffer<float>& source)
{
    juce::AudioBuffer<float> mixed (2, source.getNumSamples());
    mixed.clear();
    for (int channel = 0; channel < source.getNumChannels(); ++channel)
        mixed.addFrom (0, 0, source, channel, 0, source.getNumSamples());

    mixed.applyGain (1.0f / (float) source.getNumChannels());
    return mixed;
}

//==============================================================================
bool isLoud (const juce::AudioBuffer<float>& audio, SampleRange window, float fullLevel)
{
    double sumOfSquares = 0.0;
    for (int channel = 0; channel < audio.getNumChannels(); ++channel)
        for (int i = window.getStart(); i < window.getEnd(); ++i)
            sumOfSquares += juce::square ((double) audio.getSample (channel, i));

    return std::sqrt (sumOfSquares / (window.getLength() * audio.getNumChannels())) >= loudRms * fullLevel;
}

/** Returns where the slice begins after a short burst and a gap that lead it, as an offset; 0 without them. */
int findMainContent (const juce::AudioBuffer<float>& audio, SampleRange slice, float fullLevel)
{
    const auto numWindows = (slice.getLength() + windowSize - 1) / windowSize;
    const auto isWindowLoud = [&] (int index)
    { return isLoud (audio, slice.getIntersectionWith (SampleRange::withStartAndLength (slice.getStart() + index * windowSize, windowSize)), fullLevel); };
    const auto findLoudWindow = [&] (int index)
    {
        while (index < numWindows && ! isWindowLoud (index))
            ++index;

        return index;
    };

    const auto blipStart = findLoudWindow (0);
    auto blipEnd = blipStart;
    while (blipEnd < numWindows && blipEnd - blipStart <= longestBlipWindows && isWindowLoud (blipEnd))
        ++blipEnd;

    if (blipEnd - blipStart > longestBlipWindows)
        return 0;

    const auto mainStart = findLoudWindow (blipEnd);
    const auto gap = mainStart - blipEnd;

    // What is as short as a blip is the swell of the next hit, and the blip was a soft hit.
    if (numWindows - mainStart <= longestBlipWindows || gap < shortestGapWindows)
        return 0;

    logDetail (juce::String::formatted ("Detected blip pattern: blip=%d windows, gap=%d windows, main starts at window %d",
                                        blipEnd - blipStart,
                                        gap,
                                        mainStart));
    return mainStart * windowSize;
}

int findAudibleSample (const juce::AudioBuffer<float>& audio, SampleRange range, float fullLevel)
{
    for (int i = range.getStart(); i < range.getEnd(); ++i)
        for (int channel = 0; channel < audio.getNumChannels(); ++channel)
            if (std::abs (audio.getSample (channel, i)) >= audibleLevel * fullLevel)
                return i;

    return range.getEnd();
}

/** Returns the slice without the silence that leads it, but for a margin that keeps the attack whole. */
SampleRange withoutLeadingSilence (const juce::AudioBuffer<float>& audio, SampleRange slice, float fullLevel)
{
    const auto length = slice.getLength();
    logDetail (juce::String::formatted ("Original length: %d samples", length));

    if (length < windowSize)
    {
        logDetail (juce::String::formatted ("Skipping: slice too short (%d < %d)", length, windowSize));
        return slice;
    }

    const auto mainContent = findMainContent (audio, slice, fullLevel);
    logDetail (juce::String::formatted ("RMS analysis: main content starts around sample %d", mainContent));

    const auto silence = findAudibleSample (audio, slice.withStart (slice.getStart() + mainContent), fullLevel) - slice.getStart();
    logDetail (juce::String::formatted ("First non-silent sample at: %d", silence));

    if (silence == 0)
    {
        logDetail ("No leading silence detected");
        return slice;
    }

    if (silence >= length)
    {
        logDetail (juce::String::formatted ("WARNING: Entire buffer is silent, preserving %d samples", safetyMargin));
        return slice.withLength (safetyMargin);
    }

    if (silence <= safetyMargin)
    {
        logDetail ("No trimming needed (within safety margin)");
        return slice;
    }

    const auto removed = silence - safetyMargin;
    logDetail (juce::String::formatted ("Trimming %d samples (preserving %d safety margin)", removed, safetyMargin));
    logDetail (juce::String::formatted ("New length: %d samples", length - removed));
    return slice.withStart (slice.getStart() + removed);
}

SampleRange trimLeadingSilence (const juce::AudioBuffer<float>& audio, SampleRange slice, float fullLevel, int fileNumber)
{
    logDrumSlice (juce::String::formatted ("=== trimLeadingSilence START === slice %d", fileNumber));
    const auto trimmed = withoutLeadingSilence (audio, slice, fullLevel);
    logDrumSlice ("=== trimLeadingSilence END ===");
    return trimmed;
}
} // namespace

//==============================================================================
juce::Array<juce::File> DrumSliceService::exportSlices (const juce::AudioBuffer<float>& source,
                                                        double givenSampleRate,
                                                        const juce::Array<double>& onsets,
                                                        const juce::File& folder,
                                                        int* numUnwritten)
{
    const auto numSamples = source.getNumSamples();
    if (numSamples == 0)
        return {};

    const auto sampleRate = givenSampleRate > 0.0 ? givenSampleRate : 44100.0;
    const auto boundaries = findBoundaries (onsets, numSamples, sampleRate);
    const auto numSlices = (int) boundaries.size() - 1;

    juce::AudioBuffer<float> mixed;
    if (source.getNumChannels() > 2)
        mixed = mixManyChannels (source);

    const auto& audio = source.getNumChannels() > 2 ? mixed : source;
    const auto fullLevel = juce::jlimit (audibleLevel, 1.0f, 2.0f * audio.getMagnitude (0, numSamples));
    const DrumSliceEvents events (onVisualizationEvent);
    juce::Array<juce::File> files;

    for (int index = 0; index < numSlices; ++index)
    {
        events.send ("slicing_progress",
                     { { "slice_index", index },
                       { "total_slices", numSlices },
                       { "progress", (double) ((float) index / (float) numSlices) } });

        const auto start = boundaries[(size_t) index], end = boundaries[(size_t) index + 1];
        if (end - start < shortestSlice)
        {
            logDrumSlice (juce::String::formatted ("Skip tiny slice %d: %d samples", index, end - start));
            continue;
        }

        const auto slice = trimLeadingSilence (audio, { start, end }, fullLevel, files.size());
        const auto file = folder.getChildFile (juce::String::formatted ("sample_%03d.wav", files.size()));

        if (! writeWav (file, audio, slice.getStart(), slice.getLength(), sampleRate, 16, audio.getNumChannels(), 8192))
        {
            logDrumSlice ("Failed to open output: " + file.getFullPathName());

            if (numUnwritten != nullptr)
                ++*numUnwritten;

            continue;
        }

        files.add (file);
        logDrumSlice ("Wrote slice " + file.getFileName()
                      + juce::String::formatted (" (%d samples, trimmed %d)", slice.getLength(), end - start - slice.getLength()));
    }

    return files;
}

} // namespace kv5
