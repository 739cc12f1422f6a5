#include "app/core/EventBus.h"
#include "separation/FullSongService.h"
#include "support/StandInModel.h"
#include "support/TemporaryFolder.h"

#include <benchmark/benchmark.h>
#include <cstdlib>
#include <sys/resource.h>

static juce::File writeFiveMinuteSong (const juce::File& file)
{
    const std::unique_ptr<juce::AudioFormatWriter> writer (
        juce::WavAudioFormat().createWriterFor (new juce::FileOutputStream (file), 44100.0, 2, 16, {}, 0));

    juce::AudioBuffer<float> second (2, 44100);
    juce::Random random (1);

    for (int channel = 0; channel < 2; ++channel)
        for (int i = 0; i < second.getNumSamples(); ++i)
            second.setSample (channel, i, random.nextFloat() - 0.5f);

    for (int i = 0; i < 300; ++i)
        writer->writeFromAudioSampleBuffer (second, 0, second.getNumSamples());

    return file;
}

/** From the song to the stems in the cache. The stand-in model takes next to no time, so this is the time around the model. */
static void separateFiveMinuteSong (benchmark::State& state)
{
    const TemporaryFolder home;
    setenv ("HOME", home.get().getFullPathName().toRawUTF8(), 1);
    setenv ("TMPDIR", home.get().getFullPathName().toRawUTF8(), 1);
    installStandInModel();

    const auto song = writeFiveMinuteSong (home.getChildFile ("song.wav"));
    kv5::EventBus bus;
    kv5::FullSongService engine (bus);

    for (auto _ : state)
    {
        const auto separation = engine.separateDrums (song, {}, "bench_");

        if (separation.error.isNotEmpty())
            state.SkipWithError (separation.error.toRawUTF8());
    }

    rusage usage {};
    getrusage (RUSAGE_SELF, &usage);
    state.counters["peakMemoryMB"] = (double) usage.ru_maxrss / 1024.0;
}

BENCHMARK (separateFiveMinuteSong)->Unit (benchmark::kMillisecond)->Iterations (1)->UseRealTime();
