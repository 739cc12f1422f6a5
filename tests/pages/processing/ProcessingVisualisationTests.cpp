#include "audio/AudioFileIO.h"
#include "pages/processing/ProcessingVisualisation.h"
#include "support/TemporaryFolder.h"

using namespace kv5;

namespace
{
juce::AudioBuffer<float> silence (int numChannels, int numSamples)
{
    juce::AudioBuffer<float> audio (numChannels, numSamples);
    audio.clear();
    return audio;
}

/** The colour of the slice region at a percentage of the width of a viewer 120 pixels wide. */
juce::Colour regionAt (WaveformViewer& viewer, int percent)
{
    const auto colour = viewer.createComponentSnapshot ({ 10 + percent, 20, 1, 1 }).getPixelAt (0, 0);
    const auto full = [] (int level) { return (juce::uint8) (level > 127 ? 255 : 0); };
    return { full (colour.getRed()), full (colour.getGreen()), full (colour.getBlue()) };
}

struct ProcessingVisualisationTests : juce::UnitTest
{
    ProcessingVisualisationTests() : UnitTest ("ProcessingVisualisation", "pages") {}

    void runTest() override
    {
        ProcessingVisualizationGallery gallery;
        gallery.setSize (120, 200);
        auto& viewer = gallery.getViewer();

        beginTest ("keeps at most 2000 peaks of the mean of two channels");
        for (const auto& [numChannels, numSamples, numPeaks] : { std::tuple (1, 1000, 1000), { 0, 1000, 0 }, { 2, 0, 0 }, { 2, 441000, 2000 } })
        {
            viewer.setAudioData (silence (numChannels, numSamples), 44100.0);
            expectEquals ((int) viewer.getDisplayPeaks().size(), numPeaks);
        }

        auto click = silence (2, 441000);
        click.setSample (1, 439, -0.8f);
        viewer.setAudioData (click, 44100.0);
        expectEquals (viewer.getDisplayPeaks().at (1), 0.4f);

        beginTest ("the zoom window follows the analysis through a file");
        const TemporaryFolder folder;
        const auto file = folder.getChildFile ("song.wav");
        expect (writeWav (file, silence (1, 160000), 0, 160000, 8000.0, 16, 1));
        gallery.setAudioFile (file);
        viewer.addSlicePosition (11 * 8000);
        viewer.addSlicePosition (14 * 8000);
        viewer.enableZoomWindow (true);
        viewer.setAnalysisPosition (12.5);
        expect (regionAt (viewer, 17) == juce::Colours::cyan && regionAt (viewer, 23) == juce::Colours::blue);
        expect (regionAt (viewer, 80) == juce::Colours::white && regionAt (viewer, 83) == juce::Colours::black);

        beginTest ("a missing file leaves nothing behind; an empty region uses up its colour");
        gallery.setAudioFile (folder.getChildFile ("gone.wav"));
        expect (! gallery.hasFile() && viewer.getDisplayPeaks().empty());
        viewer.enableZoomWindow (false);
        viewer.setAudioData (silence (1, 2000), 44100.0);
        viewer.addSlicePosition (0);
        viewer.addSlicePosition (1000);
        expect (regionAt (viewer, 45) == juce::Colours::blue && regionAt (viewer, 55) == juce::Colours::black);

        beginTest ("takes the space key alone");
        auto numCalls = 0;
        expect (viewer.keyPressed (juce::KeyPress (juce::KeyPress::spaceKey)));
        viewer.onSpaceKey = [&] { ++numCalls; };
        expect (viewer.keyPressed (juce::KeyPress (juce::KeyPress::spaceKey)) && ! viewer.keyPressed (juce::KeyPress ('a')));
        expectEquals (numCalls, 1);
    }
};

ProcessingVisualisationTests processingVisualisationTests;
} // namespace
