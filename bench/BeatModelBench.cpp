#include "analysis/beatmodel/MelSpectrogram.h"

#include <benchmark/benchmark.h>

/** What comes before the beat-tracking model, for a song of five minutes. */
static void beatModelSpectrogram (benchmark::State& state)
{
    juce::Random random (1);
    std::vector<float> song (5 * 60 * BeatThis::MelSpectrogram::sample_rate);

    for (auto& sample : song)
        sample = random.nextFloat() - 0.5f;

    for (auto _ : state)
        benchmark::DoNotOptimize (BeatThis::MelSpectrogram().compute (song));
}

BENCHMARK (beatModelSpectrogram)->Unit (benchmark::kMillisecond);
