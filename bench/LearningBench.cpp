#include "classification/ml/GradientBoostingModel.h"
#include "classification/ml/TrainingDataStore.h"
#include "support/TemporaryFolder.h"

#include <benchmark/benchmark.h>

namespace
{
/** 10,000 samples of seven classes that overlap, so that every tree grows to its full depth. */
void fillWithLibrary (kv5::ml::TrainingDataStore& store)
{
    juce::Random random (1);

    for (int i = 0; i < 10000; ++i)
    {
        const auto label = i % kv5::ml::numModelClasses;
        kv5::ml::DrumFeatures features;

        for (const auto& field : kv5::ml::drumFeatureFields)
            features.*field.member = (float) label + 10.0f * random.nextFloat();

        store.addSample (features, label, "/Samples/Drums/Hit " + juce::String (i) + ".wav");
    }
}
} // namespace

static void trainOnLibrary (benchmark::State& state)
{
    const TemporaryFolder folder;
    kv5::ml::TrainingDataStore store (folder.get());
    fillWithLibrary (store);

    for (auto _ : state)
        benchmark::DoNotOptimize (kv5::ml::GradientBoostingModel().train (store.getSamples()));
}
BENCHMARK (trainOnLibrary)->Unit (benchmark::kMillisecond);

static void saveTrainingLibrary (benchmark::State& state)
{
    const TemporaryFolder folder;
    kv5::ml::TrainingDataStore store (folder.get());
    fillWithLibrary (store);

    for (auto _ : state)
        benchmark::DoNotOptimize (store.save());
}
BENCHMARK (saveTrainingLibrary)->Unit (benchmark::kMillisecond);

static void loadTrainingLibrary (benchmark::State& state)
{
    const TemporaryFolder folder;
    kv5::ml::TrainingDataStore store (folder.get());
    fillWithLibrary (store);
    store.save();

    for (auto _ : state)
        store.load();
}
BENCHMARK (loadTrainingLibrary)->Unit (benchmark::kMillisecond);
