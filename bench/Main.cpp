#include "support/TemporaryFolder.h"

#include <benchmark/benchmark.h>
#include <cstdlib>

/** Keeps the program's log out of the results. */
struct SilentLogger : juce::Logger
{
    void logMessage (const juce::String&) override {}
};

int main (int argc, char** argv)
{
    const juce::ScopedJuceInitialiser_GUI framework;

    // Stems and tempos are kept as in the program, but not among the user's own.
    const TemporaryFolder home;

    for (const auto* variable : { "HOME", "TMPDIR" })
        setenv (variable, home.get().getFullPathName().toRawUTF8(), 1);

    SilentLogger silentLogger;
    juce::Logger::setCurrentLogger (&silentLogger);

    benchmark::Initialize (&argc, argv);
    benchmark::RunSpecifiedBenchmarks();

    juce::Logger::setCurrentLogger (nullptr);
}
