#include "support/SModeFixture.h"

#include <benchmark/benchmark.h>

namespace
{
/** Four stereo stems of five minutes, cut into beats, above four filled sequencer lanes. */
struct WholeSong : kv5::SModeFixture
{
    WholeSong()
    {
        loadSong();
        juce::Random noise (1);

        for (int stem = 0; stem < 4; ++stem)
            setAudio (stem, 600 * beat, [&] (int frame) { return (noise.nextFloat() - 0.5f) * (float) (beat - frame % beat) / beat; });

        page->onStemsReady (service);
        page->autoSegmentByDivision (1.0);
        page->removeSequencerLane (0);
        page->smartFill();
        page->setSize (1400, 900);
    }
};

/** From the choice in the menu until the notes stand. */
void quickAssignWholeSong (benchmark::State& state)
{
    WholeSong song;
    const auto& button = song.button ("Quick Assign");

    for (auto _ : state)
    {
        song.click ("Quick Assign");
        song.choose (1);
        pumpMessagesUntil ([&] { return button.isEnabled(); });
    }
}

/** In the software renderer: the strip that a tick of the transport repaints, and the whole page. */
void drawSModeTransport (benchmark::State& state, bool onlyWhatChanged)
{
    WholeSong song;
    auto& page = *song.page;
    const auto& lane = song.stemLane (3);
    juce::Image frame (juce::Image::RGB, page.getWidth(), page.getHeight(), false, juce::SoftwareImageType());

    page.createComponentSnapshot (page.getLocalBounds());
    song.midi.smodeLoopEnabled = true;
    page.startTransport (0.0);

    for (auto _ : state)
    {
        song.listen (44100 / 30);
        page.timerCallback();
        juce::Graphics g (frame);

        if (onlyWhatChanged)
            g.reduceClipRegion (lane.getX() + lane.timeToPixel (lane.playheadSeconds) - 7, 0, 14, lane.getBottom());

        page.paintEntireComponent (g, false);
    }
}
} // namespace

BENCHMARK (quickAssignWholeSong)->Unit (benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK_CAPTURE (drawSModeTransport, playhead, true)->Unit (benchmark::kMillisecond);
BENCHMARK_CAPTURE (drawSModeTransport, everything, false)->Unit (benchmark::kMillisecond);
