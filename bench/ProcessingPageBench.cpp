#include "core/EmbeddedResources.h"
#include "pages/processing/ProcessingPage.h"

#include <benchmark/benchmark.h>

using namespace kv5;

// Both hold up the message thread while the program starts.

static void processingPageConstruction (benchmark::State& state)
{
    for (auto _ : state)
        const ProcessingPage page;
}

static void processingPageLandscape (benchmark::State& state)
{
    for (auto _ : state)
        state.counters["frames"] = (double) gif::decode (embeddedResource ("LAVA_optimized_gif"), 100).size();
}

BENCHMARK (processingPageConstruction)->Unit (benchmark::kMillisecond);
BENCHMARK (processingPageLandscape)->Unit (benchmark::kMillisecond);
