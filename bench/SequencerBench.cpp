#include "audio/SequencerAudioSource.h"

#include <benchmark/benchmark.h>

/** Twelve rows hit on every step with samples long enough to keep all voices busy, in blocks of 64 frames. */
static void playFullPattern (benchmark::State& state)
{
    constexpr double deviceRate = 44100.0;
    constexpr int blockFrames = 64;

    juce::AudioBuffer<float> tone (2, 44100);

    for (int i = 0; i < tone.getNumSamples(); ++i)
        for (int channel = 0; channel < 2; ++channel)
            tone.setSample (channel, i, std::sin (0.05f * (float) i));

    kv5::SequencerAudioSource::RowData row;
    row.steps.assign (16, true);
    row.sample = { std::make_shared<const juce::AudioBuffer<float>> (std::move (tone)), 48000.0 };

    kv5::SequencerAudioSource source;
    source.prepareToPlay (blockFrames, deviceRate);
    source.setPattern (std::vector<kv5::SequencerAudioSource::RowData> (12, row), {});
    source.start();

    juce::AudioBuffer<float> output (2, blockFrames);
    const juce::AudioSourceChannelInfo info (output);

    for (auto _ : state)
        source.getNextAudioBlock (info);

    const auto secondsPlayed = (double) state.iterations() * blockFrames / deviceRate;
    state.counters["percent of the block's time"] = benchmark::Counter (secondsPlayed / 100.0,
                                                                        benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

BENCHMARK (playFullPattern);
