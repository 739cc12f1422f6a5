#include "app/core/Juce.h"

#include <benchmark/benchmark.h>

int main (int argc, char** argv)
{
    const juce::ScopedJuceInitialiser_GUI framework;
    benchmark::Initialize (&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
