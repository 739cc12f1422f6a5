#include "audio/AudioFileIO.h"
#include "classification/DrumAnalyzer.h"
#include "classification/ml/FeatureExtractor.h"
#include "support/DrumLoopGenerator.h"
#include "support/TemporaryFolder.h"

#include <benchmark/benchmark.h>

using namespace kv5;

/** Reads 1,000 stereo files of 0.1 to 2 seconds, and measures each for the rules and for the learning classifier. */
static void analyseThousandOneShots (benchmark::State& state)
{
    constexpr int numFiles = 1000, numLengths = 20;
    constexpr double sampleRate = 44100.0;

    const TemporaryFolder folder;
    juce::Array<juce::File> files;

    for (int i = 0; i < numLengths; ++i)
    {
        const auto audio = DrumLoopGenerator (i).make (20.0, 0.1 * (i + 1), sampleRate);
        files.add (folder.getChildFile (juce::String (i) + ".wav"));
        writeWav (files.getLast(), audio, 0, audio.getNumSamples(), sampleRate, 24, 2);
    }

    for (auto _ : state)
    {
        for (int i = 0; i < numFiles; ++i)
        {
            benchmark::DoNotOptimize (DrumAnalyzer().analyze (files[i % numLengths]));
            benchmark::DoNotOptimize (ml::FeatureExtractor().extractFeatures (files[i % numLengths]));
        }
    }
}

BENCHMARK (analyseThousandOneShots)->Iterations (1)->Unit (benchmark::kSecond);
