#include "editor/WaveformViewer.h"

#include <benchmark/benchmark.h>

namespace
{
juce::AudioBuffer<float> fiveMinutesOfNoise()
{
    juce::AudioBuffer<float> song (2, 5 * 60 * 44100);
    juce::Random random (1);

    for (int channel = 0; channel < song.getNumChannels(); ++channel)
        std::generate_n (song.getWritePointer (channel), song.getNumSamples(), [&] { return random.nextFloat() - 0.5f; });

    return song;
}
} // namespace

static void showSongInEditor (benchmark::State& state)
{
    const auto song = fiveMinutesOfNoise();
    kv4juce::WaveformViewer viewer;

    for (auto _ : state)
        viewer.updateProcessedAudio (song);
}

/** One move of the mouse, with both fades over most of the song. */
static void dragFadeThroughSong (benchmark::State& state)
{
    kv4juce::WaveformViewer viewer;
    viewer.setAudioData (fiveMinutesOfNoise(), 44100.0);
    viewer.setFadeOut (0.2f);

    for (auto _ : state)
        viewer.setFadeIn (0.8f);
}

BENCHMARK (showSongInEditor)->Unit (benchmark::kMillisecond);
BENCHMARK (dragFadeThroughSong)->Unit (benchmark::kMillisecond);
