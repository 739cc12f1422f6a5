#include "editor/PeakEnvelope.h"

#include "audio/MonoMix.h"

namespace kv4juce
{

namespace
{
constexpr int chunkLength = 128, mixLength = 8192;
}

PeakEnvelope::PeakEnvelope (std::vector<float> monoSamples) : samples (std::move (monoSamples))
{
    measureChunks();
}

PeakEnvelope::PeakEnvelope (const juce::AudioBuffer<float>& audio) : samples (audio.getNumChannels() > 0 ? (size_t) audio.getNumSamples() : 0)
{
    // Piece by piece, so that each is mixed while it is in the processor's cache.
    for (int start = 0, length = 0; start < getNumSamples(); start += length)
    {
        length = std::min (mixLength, getNumSamples() - start);
        const juce::AudioBuffer<float> piece (const_cast<float* const*> (audio.getArrayOfReadPointers()), audio.getNumChannels(), start, length);
        std::copy_n (kv5::mixAllChannels (piece).begin(), length, samples.begin() + start);
    }

    measureChunks();
}

void PeakEnvelope::measureChunks()
{
    for (size_t start = 0; start < samples.size(); start += chunkLength)
    {
        const auto range = juce::FloatVectorOperations::findMinAndMax (&samples[start], std::min (samples.size() - start, (size_t) chunkLength));
        chunkPeaks.push_back (std::max (-range.getStart(), range.getEnd()));
    }
}

std::vector<float> PeakEnvelope::getPeaks (const EditedRange& edit, int numPoints) const
{
    const auto end = std::min (edit.start + edit.length, getNumSamples());
    const auto blockLength = std::max (1, edit.length / std::max (1, numPoints));
    std::vector<float> peaks;

    for (auto block = juce::Range<int>::emptyRange (edit.start); block.getEnd() < end;)
    {
        block = block.withStartAndLength (block.getEnd(), std::min (blockLength, end - block.getEnd()));
        peaks.push_back (findPeak (edit, block));
    }

    return peaks;
}

float PeakEnvelope::findPeak (const EditedRange& edit, juce::Range<int> block) const
{
    const auto origin = edit.start;
    const auto firstChunk = block.getStart() / chunkLength, lastChunk = (block.getEnd() - 1) / chunkLength;
    const auto isRising = block.getStart() - origin < edit.fadeInLength;
    auto peak = 0.0f;

    // From the louder end, so that most chunks can be seen not to reach the peak without reading them.
    for (int i = 0; i <= lastChunk - firstChunk; ++i)
    {
        const auto chunk = isRising ? lastChunk - i : firstChunk + i;
        const auto first = std::max (block.getStart(), chunk * chunkLength) - origin;
        const auto last = std::min (block.getEnd() - 1, chunk * chunkLength + (chunkLength - 1)) - origin;

        if (chunkPeaks[(size_t) chunk] * (edit.fadeInGainAt (last) * edit.fadeOutGainAt (first)) <= peak)
            continue;

        for (auto position = first; position <= last; ++position)
            peak = std::max (peak, std::abs (samples[(size_t) (origin + position)]) * edit.gainAt (position));
    }

    return std::min (peak, 1.0f); // as EditedRange::finish() limits it
}

} // namespace kv4juce
