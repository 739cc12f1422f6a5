#include "slicing/DrumSliceService.h"
#include "support/Signals.h"

#include <benchmark/benchmark.h>

namespace
{
/** Five minutes of a loop at 120 BPM. */
juce::AudioBuffer<float> fiveMinutesOfDrums()
{
    const auto loop = signals::loopA();
    juce::AudioBuffer<float> drums (1, (int) (300 * signals::sampleRate));
    drums.clear();

    for (int start = 0; start < drums.getNumSamples(); start += loop.getNumSamples())
        drums.copyFrom (0, start, loop, 0, 0, std::min (loop.getNumSamples(), drums.getNumSamples() - start));

    return drums;
}
} // namespace

static void detectDrumHits (benchmark::State& state)
{
    const auto drums = fiveMinutesOfDrums();
    kv5::DrumSliceService slicer;

    for (auto _ : state)
        benchmark::DoNotOptimize (slicer.detectOnsets (drums, signals::sampleRate, {}).size());
}
BENCHMARK (detectDrumHits)->Unit (benchmark::kMillisecond);

static void detectAndSuperviseDrumHits (benchmark::State& state)
{
    const auto drums = fiveMinutesOfDrums();
    kv5::DrumSliceService slicer;

    for (auto _ : state)
    {
        kv5::DrumSliceService::BandFrames bands;
        const auto onsets = slicer.detectOnsets (drums, signals::sampleRate, {}, &bands);
        benchmark::DoNotOptimize (slicer.supervise (bands, signals::sampleRate, onsets, {}).size());
    }
}
BENCHMARK (detectAndSuperviseDrumHits)->Unit (benchmark::kMillisecond);

static void superviseDrumHits (benchmark::State& state)
{
    const auto drums = fiveMinutesOfDrums();
    kv5::DrumSliceService slicer;
    const auto onsets = slicer.detectOnsets (drums, signals::sampleRate, {});

    for (auto _ : state)
        benchmark::DoNotOptimize (slicer.supervise (drums, signals::sampleRate, onsets, {}).size());
}
BENCHMARK (superviseDrumHits)->Unit (benchmark::kMillisecond);
