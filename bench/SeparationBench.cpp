#include "core/EventBus.h"
#include "core/OnnxRuntime.h"
#include "separation/FullSongService.h"
#include "support/StandInModel.h"
#include "support/TemporaryFolder.h"

#include <benchmark/benchmark.h>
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

/** From the song to the stems in the cache. The time that runModelAlone takes is the model's own. */
static void separateFiveMinuteSong (benchmark::State& state)
{
    installStandInModel();
    const TemporaryFolder folder;
    const auto song = writeFiveMinuteSong (folder.getChildFile ("song.wav"));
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

static void runModelAlone (benchmark::State& state)
{
    constexpr int numSegments = 52; // of five minutes
    constexpr std::array<int64_t, 3> shape { 1, 2, 343980 };

    const auto env = kv5::createOnnxEnvironment ("bench");
    Ort::Session session (env, testData ("models/htdemucs.onnx").getFullPathName().toRawUTF8(), Ort::SessionOptions {});
    std::vector<float> segment (2 * 343980, 0.5f);
    const auto input = Ort::Value::CreateTensor<float> (
        Ort::MemoryInfo::CreateCpu (OrtArenaAllocator, OrtMemTypeDefault), segment.data(), segment.size(), shape.data(), shape.size());
    const char* const inputName = "mix";
    const char* const outputName = "stems";

    for (auto _ : state)
        for (int i = 0; i < numSegments; ++i)
            benchmark::DoNotOptimize (session.Run (Ort::RunOptions { nullptr }, &inputName, &input, 1, &outputName, 1));
}

BENCHMARK (runModelAlone)->Unit (benchmark::kMillisecond)->Iterations (1)->UseRealTime();
