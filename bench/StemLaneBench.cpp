#include "pages/smode/SpectralColours.h"
#include "pages/smode/StemWaveformComponent.h"
#include "support/Stems.h"

#include <benchmark/benchmark.h>

namespace
{
constexpr int songFrames = 300 * 44100, beatFrames = 22050;

/** Four stems of five minutes, cut at every beat, in the software renderer. */
struct FourStemLanes
{
    FourStemLanes()
    {
        juce::Random random (1);

        for (int i = 0; i < 4; ++i)
        {
            auto& stem = addStem (model, "Stem", songFrames, [&] (int) { return random.nextFloat() - 0.5f; });

            for (int start = 0; start < songFrames; start += beatFrames)
                stem.segments.push_back ({ start, start + beatFrames, 60 });

            auto* lane = lanes.add (new kv5::StemWaveformComponent (model, i, juce::Colours::orange));
            lane->setBounds (0, i * 104, frame.getWidth(), 100);
            lane->tempoBpm = 120.0;
            page.addAndMakeVisible (lane);
        }

        page.setBounds (frame.getBounds());
        draw();
    }

    void draw()
    {
        juce::Graphics g (frame);
        page.paintEntireComponent (g, false);
    }

    juce::Image frame { juce::Image::RGB, 1200, 416, true, juce::SoftwareImageType() };
    kv5::SModeSegmentModel model;
    juce::Component page;
    juce::OwnedArray<kv5::StemWaveformComponent> lanes;
};

/** All of every lane, though the playhead asks for no more than its line. */
void stemLanesWhilePlaying (benchmark::State& state)
{
    FourStemLanes song;

    for (auto _ : state)
    {
        for (auto* lane : song.lanes)
            lane->movePlayhead (std::fmod (lane->playheadSeconds + 1.1, 300.0));

        song.draw();
    }
}

void stemLanesWhileZooming (benchmark::State& state)
{
    FourStemLanes song;

    for (auto _ : state)
    {
        for (auto* lane : song.lanes)
            lane->setViewRange (0.0, lane->viewEndSeconds < 10.0 ? 300.0 : lane->viewEndSeconds * 0.8);

        song.draw();
    }
}

template <typename Analyse>
void stemAnalysis (benchmark::State& state, Analyse analyse)
{
    kv5::SModeSegmentModel model;
    const auto audio = addStem (model, "Stem", songFrames, [] (int frame) { return (float) (frame % 100) / 100.0f; }).audio;

    for (auto _ : state)
        benchmark::DoNotOptimize (analyse (audio));
}

BENCHMARK (stemLanesWhilePlaying)->Unit (benchmark::kMillisecond);
BENCHMARK (stemLanesWhileZooming)->Unit (benchmark::kMillisecond);
BENCHMARK_CAPTURE (stemAnalysis, peaks, [] (const auto& audio) { return kv5::smode::PeakTable (audio); })->Unit (benchmark::kMillisecond);
BENCHMARK_CAPTURE (stemAnalysis, colours, [] (const auto& audio) { return kv5::smode::computeSpectralColours (*audio, 44100.0); })->Unit (benchmark::kMillisecond);
} // namespace
