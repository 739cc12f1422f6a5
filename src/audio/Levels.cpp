#include "audio/Levels.h"

namespace kv5
{

double sumOfSquares (const float* samples, int numSamples) noexcept
{
    // Several sums, so that no addition waits for the one before it.
    constexpr int numSums = 8;
    double sums[numSums] {};
    int done = 0;

    for (; done + numSums <= numSamples; done += numSums)
        for (int i = 0; i < numSums; ++i)
            sums[i] += (double) samples[done + i] * samples[done + i];

    for (; done < numSamples; ++done)
        sums[0] += (double) samples[done] * samples[done];

    return std::accumulate (std::begin (sums), std::end (sums), 0.0);
}

std::vector<float> peakOfEachColumn (const juce::AudioBuffer<float>& audio, juce::Range<int> frames, int numColumns)
{
    std::vector<float> peaks ((size_t) numColumns, 0.0f);
    const auto numFilled = std::min (numColumns, frames.getLength());

    for (int column = 0; column < numFilled; ++column)
    {
        const auto width = frames.getLength() / numFilled;
        peaks[(size_t) column] = audio.getMagnitude (frames.getStart() + column * width, width);
    }

    return peaks;
}

} // namespace kv5
