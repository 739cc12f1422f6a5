#include "core/TemporaryHome.h"

#include <benchmark/benchmark.h>

/** Keeps the program's log out of the results. */
struct SilentLogger : juce::Logger
{
    void logMessage (const juce::String&) override {}
};

int main (int argc, char** argv)
{
    static const kv5::TemporaryHome home;
    const juce::ScopedJuceInitialiser_GUI framework;

    SilentLogger silentLogger;
    juce::Logger::setCurrentLogger (&silentLogger);

    benchmark::Initialize (&argc, argv);
    benchmark::RunSpecifiedBenchmarks();

    juce::Logger::setCurrentLogger (nullptr);
}
