#include "analysis/BeatAnalysisService.h"
#include "analysis/TempoCache.h"
#include "pages/wavepreview/GridAnalysis.h"
#include "support/DrumLoopGenerator.h"
#include "support/DrumStem.h"

#include <benchmark/benchmark.h>

using namespace kv5;

static constexpr double sampleRate = 44100.0;

/** Detects without the beat model, and without the memory of an earlier run. */
static BPMResult detectAfresh (BeatAnalysisService& service, const juce::AudioBuffer<float>& audio)
{
    const auto key = TempoCache::computeKey (audio, sampleRate);
    TempoCache::invalidate (key);
    const auto result = service.detectBPM (audio, sampleRate);
    TempoCache::invalidate (key);
    return result;
}

static void tempoOfAudio (benchmark::State& state)
{
    EventBus bus;
    BeatAnalysisService service (bus);
    const auto audio = DrumLoopGenerator (1).make (124.0, (double) state.range (0), sampleRate);

    for (auto _ : state)
        benchmark::DoNotOptimize (detectAfresh (service, audio));
}

BENCHMARK (tempoOfAudio)->ArgName ("seconds")->Arg (30)->Arg (300)->Unit (benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

/** Fits the grid and finds the loops of five minutes, and reports that time as a share of what their tempo took. */
static void gridOfSong (benchmark::State& state)
{
    EventBus bus;
    BeatAnalysisService service (bus);
    const auto repeats = state.range (0) != 0;
    const PreviewAudio audio ({ repeats ? DrumLoopGenerator (1).make (124.0, 300.0, sampleRate) : DrumStem { juce::String::repeatedString ("u", 155), 124.0 }.render(),
                                sampleRate });

    const auto start = juce::Time::getMillisecondCounterHiRes();
    const auto detected = detectAfresh (service, audio.getBuffer());
    const auto detectionEnd = juce::Time::getMillisecondCounterHiRes();

    for (auto _ : state)
        benchmark::DoNotOptimize (layGrid (detected, audio));

    const auto gridMs = (juce::Time::getMillisecondCounterHiRes() - detectionEnd) / (double) state.iterations();
    state.counters["ofDetection"] = gridMs / (detectionEnd - start);
}

BENCHMARK (gridOfSong)->ArgName ("repeats")->Arg (1)->Arg (0)->Unit (benchmark::kMillisecond)->UseRealTime();

/** Reports how many loops of 70 to 180 BPM get the right tempo, to half a beat per minute. */
static void tempoAccuracy (benchmark::State& state)
{
    EventBus bus;
    BeatAnalysisService service (bus);
    int numRight = 0, numOctaves = 0, numWrong = 0;

    const auto isNear = [] (double found, double expected) { return std::abs (found - expected) <= 0.5; };

    for (auto _ : state)
    {
        for (int seed = 0; seed < 333; ++seed)
        {
            const auto bpm = 70.0 + seed / 3 + 0.25 * (seed % 3);
            const auto found = detectAfresh (service, DrumLoopGenerator (seed).make (bpm, 30.0, sampleRate)).bpm;

            if (isNear (found, bpm))
                ++numRight;
            else if (isNear (found, 2.0 * bpm) || isNear (2.0 * found, bpm))
                ++numOctaves;
            else
                ++numWrong;
        }
    }

    state.counters["right"] = numRight;
    state.counters["octave"] = numOctaves;
    state.counters["wrong"] = numWrong;
}

BENCHMARK (tempoAccuracy)->Iterations (1)->Unit (benchmark::kSecond)->UseRealTime();
