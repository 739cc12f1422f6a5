#include "PlayerBench.h"
#include "audio/SequencerAudioSource.h"

using namespace playerBench;

/** Twelve rows hit on every step with samples long enough to keep all voices busy, in blocks of 64 frames. */
static void playFullPattern (benchmark::State& state)
{
    kv5::SequencerAudioSource::RowData row;
    row.steps.assign (16, true);
    row.sample = { std::make_shared<const juce::AudioBuffer<float>> (oneSecondOfStereo()), 48000.0 };

    kv5::SequencerAudioSource source;
    source.prepareToPlay (blockFrames, deviceRate);
    source.setPattern (std::vector<kv5::SequencerAudioSource::RowData> (12, row), {});
    source.start();

    juce::AudioBuffer<float> output (2, blockFrames);
    const juce::AudioSourceChannelInfo info (output);

    for (auto _ : state)
        source.getNextAudioBlock (info);

    reportShareOfBlock (state);
}

BENCHMARK (playFullPattern);
