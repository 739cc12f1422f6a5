#include "support/TemporaryFolder.h"

#include <benchmark/benchmark.h>

/** From the start of a program to its visible window. */
static void startToWindow (benchmark::State& state, const char* program, const char* title)
{
    if (juce::SystemStats::getEnvironmentVariable ("DISPLAY", {}).isEmpty())
        return state.SkipWithError ("needs a display");

    for (auto _ : state)
    {
        const TemporaryFolder home;
        juce::ChildProcess process, windowSearch;
        process.start (juce::StringArray { "env", "-C", home.get().getFullPathName(), "HOME=" + home.get().getFullPathName(), program });
        windowSearch.start (juce::StringArray { "xdotool", "search", "--sync", "--onlyvisible", "--name", juce::String ("^") + title + "$" });
        const auto appeared = windowSearch.waitForProcessToFinish (30000);

        state.PauseTiming();
        process.kill();
        process.waitForProcessToFinish (5000);

        if (! appeared)
            return state.SkipWithError ("no window appeared");

        state.ResumeTiming();
    }
}

BENCHMARK_CAPTURE (startToWindow, program, KORVANE_PROGRAM, "Korvane")->Unit (benchmark::kMillisecond)->UseRealTime()->Iterations (5);
BENCHMARK_CAPTURE (startToWindow, bareWindow, KORVANE_BARE_WINDOW, "BareWindow")->Unit (benchmark::kMillisecond)->UseRealTime()->Iterations (5);
