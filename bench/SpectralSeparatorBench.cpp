#include "separation/SpectralSeparator.h"

#include <benchmark/benchmark.h>

namespace
{
constexpr double sampleRate = 44100.0;

juce::AudioBuffer<float> tenSecondsOfStereo()
{
    juce::AudioBuffer<float> loop (2, 441000);
    juce::Random random (1);

    for (int channel = 0; channel < loop.getNumChannels(); ++channel)
        for (int i = 0; i < loop.getNumSamples(); ++i)
            loop.setSample (channel, i, random.nextFloat() - 0.5f);

    return loop;
}

void openingALoop (benchmark::State& state)
{
    const auto loop = tenSecondsOfStereo();

    for (auto _ : state)
        benchmark::DoNotOptimize (kv5::SpectralSeparator().separate (loop, sampleRate, {}));
}

void movingOneCrossover (benchmark::State& state)
{
    const auto loop = tenSecondsOfStereo();
    kv5::SpectralSeparator separator;
    kv5::SpectralSeparator::CrossoverFrequencies crossovers;
    separator.separate (loop, sampleRate, crossovers);

    for (auto _ : state)
    {
        crossovers.midToMidHigh = crossovers.midToMidHigh > 2000.0f ? 2000.0f : 2500.0f;
        benchmark::DoNotOptimize (separator.separate (loop, sampleRate, crossovers));
    }
}
} // namespace

BENCHMARK (openingALoop)->Unit (benchmark::kMillisecond);
BENCHMARK (movingOneCrossover)->Unit (benchmark::kMillisecond);
