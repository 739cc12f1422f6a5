#include "processing/PreSliceProcessingService.h"

#include <benchmark/benchmark.h>

namespace
{
constexpr double sampleRate = 44100.0;

void switchEverythingOn (kv5::PreSliceProcessingService& service)
{
    kv5::ProcessingParams params;
    params.gateEnabled = params.expanderEnabled = params.compressorEnabled = params.limiterEnabled = params.transientEnabled = true;
    params.transientAttack = 0.5f;
    service.setParams (params);
}

/** Stereo hits that fall by 60 dB within half a second, so that every stage has something to do. */
juce::AudioBuffer<float> makeHits (int numSamples)
{
    juce::AudioBuffer<float> hits (2, numSamples);
    juce::Random random (1);

    for (int i = 0; i < numSamples; ++i)
        for (int channel = 0; channel < 2; ++channel)
            hits.setSample (channel, i, (random.nextFloat() * 2.0f - 1.0f) * std::exp (-6.9f * (float) (i % 22050) / 22050.0f));

    return hits;
}
} // namespace

/** One stereo block of 64 frames in the audio callback, which has 1451 microseconds for it. */
static void playPreSliceBlock (benchmark::State& state)
{
    kv5::PreSliceProcessingService service;
    switchEverythingOn (service);
    service.prepare (sampleRate, 64);

    const auto hits = makeHits (44100);
    juce::AudioBuffer<float> block (2, 64);
    int start = 0;

    for (auto _ : state)
    {
        for (int channel = 0; channel < 2; ++channel)
            block.copyFrom (channel, 0, hits, channel, start, 64);

        service.processBuffer (block, sampleRate, true);
        start = (start + 64) % (44100 - 64);
    }
}
BENCHMARK (playPreSliceBlock)->Unit (benchmark::kMicrosecond);

static void renderFiveMinutesPreSlice (benchmark::State& state)
{
    kv5::PreSliceProcessingService service;
    switchEverythingOn (service);
    const auto hits = makeHits ((int) (300 * sampleRate));

    for (auto _ : state)
    {
        state.PauseTiming();
        auto buffer = hits;
        state.ResumeTiming();
        service.processBuffer (buffer, sampleRate, false);
    }
}
BENCHMARK (renderFiveMinutesPreSlice)->Unit (benchmark::kMillisecond);
