#pragma once

#include "core/Juce.h"

namespace kv5
{

/** An audio file decoded whole. */
struct LoadedAudio
{
    juce::AudioBuffer<float> buffer;
    double sampleRate = 0.0;
};

/** Decodes a file in any format that openAudioFile() reads, with its own rate and channels.

    Empty when the file can't be read, holds no frames or channels, has no sensible rate, is too long for one
    buffer, or when shouldStop (asked between blocks, may be empty) says so. Where a compressed file ends before
    the length it promises, the rest is silent. Non-finite samples become 0, since one of them would stay in every
    recursive filter behind it. May throw std::bad_alloc, and does so at once when the memory that is
    left can't hold a long recording together with the further channels that the caller is going to make of it.
*/
std::optional<LoadedAudio> readWholeFile (const juce::File& file, const std::function<bool()>& shouldStop = {}, int numFurtherChannels = 0);

/** The same for callers that look at the length or the format first. */
std::optional<LoadedAudio> readWholeFile (juce::AudioFormatReader& reader, const std::function<bool()>& shouldStop = {}, int numFurtherChannels = 0);

/** Decodes a file as readWholeFile() does, to one channel: the mean of the first two. */
std::optional<LoadedAudio> readMonoFile (const juce::File& file);

/** Replaces the samples that are not finite by 0. */
void silenceNonFiniteSamples (juce::AudioBuffer<float>& buffer) noexcept;

/** Writes frames [start, start + length) of the buffer as a new WAV file.

    An existing file is replaced once the new one is complete. When anything fails, the result is false and the
    folder is as it was. With more channels than the buffer has, the further ones are silent.
*/
bool writeWav (const juce::File& file, const juce::AudioBuffer<float>& buffer, int start, int length,
               double sampleRate, int bitsPerSample, int numChannels, int blockSize = 65536);

} // namespace kv5
