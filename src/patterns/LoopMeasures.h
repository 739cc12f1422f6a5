#pragma once

#include "patterns/StepPattern.h"

/** What the pattern extractors share: the length, tempo and bars of a loop in 4/4 time. */
namespace kv5::loops
{

inline constexpr float usualBpm = 120.0f;

/** 0 without channels or without a sample rate. */
float durationSeconds (const juce::AudioBuffer<float>& buffer, double sampleRate) noexcept;

inline float exactBars (float seconds, float bpm) noexcept
{
    return seconds * (1.0f / 240.0f) * bpm;
}

/** The nearest whole number of bars, at least 1. */
int wholeBars (float seconds, float bpm) noexcept;

/** The step nearest to a position that is counted in steps; the last one for whatever lies beyond. */
int nearestStep (float position, int numSteps) noexcept;

/** From 64 for strength 0 to 127 for strength 1. */
inline std::uint8_t velocityOf (float strength) noexcept
{
    return (std::uint8_t) (juce::jlimit (0.0f, 1.0f, strength) * 63.0f + 64.0f);
}

/** The lengths of a beat, in envelope frames, that a tempo search tries. Both ends are rounded down. */
struct LagRange
{
    LagRange (double framesPerSecond, float minBpm, float maxBpm) noexcept;

    bool liesWithin (std::size_t numLags) const noexcept { return shortest >= 1 && shortest <= longest && longest < numLags; }

    double framesPerMinute;
    std::size_t shortest, longest;
};

struct Tempo
{
    float bpm = 0.0f; ///< 0 when there is none.
    float confidence = 0.0f;
};

/** The tempo of the lag that correlates best, each losing a fraction of its score for every BPM away from the usual
    tempo. Of equal ones the fastest. None unless the range lies within the correlation.
*/
Tempo strongestTempo (const std::vector<float>& correlation, const LagRange& lags, float penaltyPerBpm) noexcept;

/** "X...X..." for the log. */
juce::String drawRow (const StepRow& row);

} // namespace kv5::loops
