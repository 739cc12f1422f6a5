#include "pages/start/InitialPage.h"
#include "support/MessageLoop.h"

#include <benchmark/benchmark.h>

/** One of the thirty frames of a second, in the software renderer. */
static void drawStartPageFrame (benchmark::State& state)
{
    kv5::InitialPage page;
    page.setSize (1100, 750);
    pumpMessagesUntil ([&] { return page.arePicturesLoaded(); });
    juce::Image frame (juce::Image::RGB, page.getWidth(), page.getHeight(), false, juce::SoftwareImageType());

    for (auto _ : state)
    {
        juce::Graphics g (frame);
        page.timerCallback();
        page.paintEntireComponent (g, false);
    }
}

/** The CPU time is the message thread's; the rest is the wait for the worker that decodes the pictures. */
static void buildStartPage (benchmark::State& state)
{
    for (auto _ : state)
        const kv5::InitialPage page;
}

BENCHMARK (drawStartPageFrame)->Unit (benchmark::kMillisecond);
BENCHMARK (buildStartPage)->Unit (benchmark::kMillisecond)->Iterations (10);
