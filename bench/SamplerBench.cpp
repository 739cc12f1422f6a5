#include "PlayerBench.h"
#include "audio/MidiMappingService.h"

using namespace playerBench;

/** All sixteen voices in loops that are converted to the device's rate, in blocks of 64 frames. */
static void playAllVoices (benchmark::State& state)
{
    const auto tone = std::make_shared<juce::AudioBuffer<float>> (oneSecondOfStereo());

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

    reportShareOfBlock (state);
}

BENCHMARK (playAllVoices);
