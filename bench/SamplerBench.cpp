#include "audio/MidiMappingService.h"

#include <benchmark/benchmark.h>

/** All sixteen voices in loops that are converted to the device's rate, in blocks of 64 frames. */
static void playAllVoices (benchmark::State& state)
{
    constexpr double deviceRate = 44100.0;
    constexpr int blockFrames = 64;

    const auto tone = std::make_shared<juce::AudioBuffer<float>> (2, 44100);

    for (int i = 0; i < tone->getNumSamples(); ++i)
        for (int channel = 0; channel < 2; ++channel)
            tone->setSample (channel, i, std::sin (0.05f * (float) i));

    kv5::MidiMappingService sampler;
    sampler.prepareToPlay (blockFrames, deviceRate);

    for (int i = 0; i < kv5::SampleVoices::numVoices; ++i)
        sampler.playBufferDirect (tone, 48000.0, 1.0f, true);

    juce::AudioBuffer<float> output (2, blockFrames);
    const juce::AudioSourceChannelInfo info (output);

    for (auto _ : state)
    {
        output.clear();
        sampler.getNextAudioBlock (info);
    }

    const auto secondsPlayed = (double) state.iterations() * blockFrames / deviceRate;
    state.counters["percent of the block's time"] = benchmark::Counter (secondsPlayed / 100.0,
                                                                        benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

BENCHMARK (playAllVoices);
