#include "support/TemporaryFolder.h"

#include <benchmark/benchmark.h>

/** Looks again and again: the tool's own "--sync" looks only twice a second. */
static bool waitForWindow (const juce::String& title)
{
    constexpr int timeoutMs = 30000;

    for (const auto end = juce::Time::getMillisecondCounterHiRes() + timeoutMs; juce::Time::getMillisecondCounterHiRes() < end;)
    {
        juce::ChildProcess search;

        if (search.start (juce::StringArray { "xdotool", "search", "--onlyvisible", "--name", "^" + title + "$" }, juce::ChildProcess::wantStdOut)
            && search.readAllProcessOutput().isNotEmpty())
            return true;
    }

    return false;
}

/** From the start of a program to its visible window. */
static void startToWindow (benchmark::State& state, const char* program, const char* title)
{
    // This also holds the display open: a server without clients would start anew after every look.
    if (juce::Desktop::getInstance().getDisplays().displays.isEmpty())
        return state.SkipWithError ("needs a display");

    for (auto _ : state)
    {
        const TemporaryFolder home;
        juce::ChildProcess process;
        process.start (juce::StringArray { "env", "-C", home.get().getFullPathName(), "HOME=" + home.get().getFullPathName(), program });
        const auto appeared = waitForWindow (title);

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
