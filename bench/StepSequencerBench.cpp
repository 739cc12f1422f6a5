#include "sequencer/StepSequencerComponent.h"

#include <benchmark/benchmark.h>

namespace
{
/** Twelve rows of 64 steps, half of them on, while an engine plays. */
struct PlayingGrid
{
    PlayingGrid()
    {
        juce::ValueTree state ("state", { { "rows", 12 }, { "bars", 4 }, { "steps", 64 } });

        for (int row = 0; row < 12; ++row)
            state.appendChild ({ "row", { { "name", "Drum" }, { "cells", juce::String::repeatedString ("10", 32) } } }, nullptr);

        editor.readFromTree (state);
        editor.setSize (frame.getWidth(), frame.getHeight());
        editor.onGetIsPlaying = [] { return true; };
        editor.onGetPlaybackStep = [this] { return step; };
        editor.onGetPlaybackPhase = [] { return 0.5f; };
    }

    void drawNextStep (bool onlyWhatChanged)
    {
        juce::RectangleList<int> changed (editor.getGeometry().columnBounds (step));
        step = (step + 1) % editor.getNumSteps();
        changed.add (editor.getGeometry().columnBounds (step));
        editor.timerCallback();

        juce::Graphics g (frame);

        if (onlyWhatChanged)
            g.reduceClipRegion (changed);

        editor.paintEntireComponent (g, false);
    }

    juce::Image frame { juce::Image::RGB, 1100, 620, false, juce::SoftwareImageType() };
    kv5::StepSequencerComponent editor;
    int step = 0;
};

/** In the software renderer: a frame of playback, and the whole editor as after a generated pattern. */
void drawPlayingGrid (benchmark::State& state, bool onlyWhatChanged)
{
    PlayingGrid grid;

    for (auto _ : state)
        grid.drawNextStep (onlyWhatChanged);
}

/** With the MIDI file that every edit writes. */
void toggleGridCell (benchmark::State& state)
{
    PlayingGrid grid;

    for (auto _ : state)
        grid.editor.setCell (0, 1, ! grid.editor.getCell (0, 1));
}
} // namespace

BENCHMARK_CAPTURE (drawPlayingGrid, playhead, true)->Unit (benchmark::kMillisecond);
BENCHMARK_CAPTURE (drawPlayingGrid, everything, false)->Unit (benchmark::kMillisecond);
BENCHMARK (toggleGridCell)->Unit (benchmark::kMillisecond);
