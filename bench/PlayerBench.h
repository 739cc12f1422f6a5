#pragma once

#include "core/Juce.h"

#include <benchmark/benchmark.h>

/** What the benchmarks of players in the audio callback share. */
namespace playerBench
{

constexpr double deviceRate = 44100.0;
constexpr int blockFrames = 64;

inline juce::AudioBuffer<float> oneSecondOfStereo()
{
    juce::AudioBuffer<float> tone (2, 44100);

    for (int i = 0; i < tone.getNumSamples(); ++i)
        for (int channel = 0; channel < 2; ++channel)
            tone.setSample (channel, i, std::sin (0.05f * (float) i));

    return tone;
}

/** Reports how much of the time that a block lasts goes into playing it. */
inline void reportShareOfBlock (benchmark::State& state)
{
    const auto secondsPlayed = (double) state.iterations() * blockFrames / deviceRate;
    state.counters["percent of the block's time"] = benchmark::Counter (secondsPlayed / 100.0,
                                                                        benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

} // namespace playerBench
