#include "patterns/LoopMeasures.h"

namespace kv5::loops
{

namespace
{
    /** Limits before converting, since an absurd tempo or rate gives numbers that no int holds. Not a number is the lowest. */
    int truncateWithin (int lowest, int highest, double value) noexcept
    {
        return value > lowest ? (int) std::min (value, (double) highest) : lowest;
    }

    constexpr int mostBars = 1 << 16;
    constexpr int longestLag = std::numeric_limits<int>::max();
} // namespace

float durationSeconds (const juce::AudioBuffer<float>& buffer, double sampleRate) noexcept
{
    return buffer.getNumChannels() > 0 && sampleRate > 0.0 ? (float) buffer.getNumSamples() / (float) sampleRate : 0.0f;
}

int wholeBars (float seconds, float bpm) noexcept
{
    return truncateWithin (1, mostBars, std::round (exactBars (seconds, bpm)));
}

int nearestStep (float position, int numSteps) noexcept
{
    return truncateWithin (0, numSteps - 1, std::round (position));
}

LagRange::LagRange (double framesPerSecond, float minBpm, float maxBpm) noexcept
    : framesPerMinute (framesPerSecond * 60.0),
      shortest ((std::size_t) truncateWithin (0, longestLag, framesPerMinute / maxBpm)),
      longest ((std::size_t) truncateWithin (0, longestLag, framesPerMinute / minBpm))
{
}

Tempo strongestTempo (const std::vector<float>& correlation, const LagRange& lags, float penaltyPerBpm) noexcept
{
    if (! lags.liesWithin (correlation.size()))
        return {};

    Tempo best;

    for (auto lag = lags.shortest; lag <= lags.longest; ++lag)
    {
        const auto bpm = (float) (lags.framesPerMinute / (double) lag);
        const auto score = correlation[lag] * (1.0f - std::abs (bpm - usualBpm) * penaltyPerBpm);

        if (score > best.confidence)
            best = { bpm, score };
    }

    return { best.bpm, std::min (best.confidence, 1.0f) };
}

juce::String drawRow (const StepRow& row)
{
    std::string text;

    for (const auto step : row)
        text += step != 0 ? 'X' : '.';

    return text;
}

} // namespace kv5::loops
