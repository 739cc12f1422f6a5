#include "Scene.h"
#include "audio/AudioFileIO.h"
#include "pages/browser/markings/EqDividerComponent.h"
#include "sequencer/StepSequencerComponent.h"
#include "pages/browser/tiles/SampleTile.h"
#include "slicing/DrumSliceService.h"
#include "support/DrumLoopGenerator.h"
#include "support/MessageLoop.h"
#include "support/Signals.h"
#include "support/TemporaryFolder.h"
#include "support/Widgets.h"

namespace
{
using kv5::SampleBrowserPage;

void writeSlicesOfThreeSongs (const juce::File& folder)
{
    const juce::AudioBuffer<float> sounds[] = { signals::kick(), signals::hat(), signals::loopA() };

    for (const juce::String song : { "Amber", "Basalt", "Cinder" })
    {
        for (int slice = 0; slice < 15; ++slice)
        {
            const auto& sound = sounds[slice % 3];
            kv5::writeWav (folder.getChildFile (song + "_slice_" + juce::String (slice) + ".wav"), sound, 0, sound.getNumSamples(), signals::sampleRate, 16, 1);
        }
    }
}

void waitForWaveforms (SampleBrowserPage& browser)
{
    pumpMessagesUntil ([&browser]
                       {
                           const auto files = browser.getVisibleSampleFiles();

                           return ! files.isEmpty() && std::all_of (files.begin(), files.end(), [&browser] (const juce::File& file)
                                                                    {
                                                                        const auto* tile = browser.findTileForIndex (browser.indexOfFile (file));
                                                                        return tile != nullptr && tile->thumbnail_.getTotalLength() > 0.0;
                                                                    });
                       });
}

SampleBrowserPage& openBrowser (kv5::RootComponent& root, const juce::File& folder)
{
    root.switchTo (kv5::RootComponent::browserPage);

    auto& browser = *findWidgets<SampleBrowserPage> (root).front();
    browser.loadFolder (folder, true);
    waitForWaveforms (browser);
    return browser;
}

void enterBeat (kv5::StepSequencerComponent& sequencer, const std::function<juce::File (int row)>& sampleOf)
{
    const char* const beat[] = { "x..x....x.x.....", "....x.......x..x", "x.x.x.x.x.x.x.xx" };

    for (int row = 0; row < (int) std::size (beat); ++row)
    {
        sequencer.assignChosenSample (row, sampleOf (row));

        for (int step = 0; step < sequencer.getNumSteps(); ++step)
            sequencer.setCell (row, step, beat[row][step] == 'x');
    }
}

void shootBrowser (Stage& stage)
{
    const TemporaryFolder folder;
    writeSlicesOfThreeSongs (folder.get());

    auto& root = stage.getRoot();
    auto& browser = openBrowser (root, folder.get());
    browser.selectRange (2, 7);
    stage.shoot (root, "browser-grid");

    browser.filterBySongName ("Basalt");
    waitForWaveforms (browser);
    stage.shoot (root, "browser-grid-one-song");

    browser.toggleLibraryMode();
    stage.shoot (root, "browser-grid-no-library");
}

void shootSequencer (Stage& stage)
{
    const TemporaryFolder folder;
    writeSlicesOfThreeSongs (folder.get());

    auto& root = stage.getRoot();
    auto& browser = openBrowser (root, folder.get());
    auto& sequencer = *findWidgets<kv5::StepSequencerComponent> (browser).front();
    enterBeat (sequencer, [&] (int row) { return folder.getChildFile ("Amber_slice_" + juce::String (row) + ".wav"); });
    stage.shoot (root, "browser-sequencer");

    browser.setSequencerMaximised (true);
    stage.shoot (root, "browser-sequencer-maximised");

    browser.toggleLibraryMode();
    stage.shoot (root, "browser-sequencer-maximised-library");
}

/** The picture at the top of the README: a break as the slicer cuts it, and a beat made of its hits. */
void shootForReadme (Stage& stage)
{
    constexpr double bpm = 96.0;
    const TemporaryFolder folder;
    const auto source = folder.getChildFile ("Break.wav");
    const auto loop = DrumLoopGenerator (3, DrumLoopGenerator::Style::swinging).make (bpm, 10.0);
    kv5::writeWav (source, loop, 0, loop.getNumSamples(), signals::sampleRate, 16, 1);
    const auto slices = kv5::DrumSliceService().process (source, {}, "Break_");

    auto& root = stage.getRoot();
    auto& browser = openBrowser (root, slices.outputDir);
    browser.setDetectedBPM (bpm);

    auto& sequencer = *findWidgets<kv5::StepSequencerComponent> (browser).front();
    enterBeat (sequencer, [&] (int row) { return slices.files[row]; });

    // The chart gets its buttons when the analysis has coloured the tiles.
    pumpMessagesUntil ([&]
                       {
                           const auto charts = findWidgets<kv5::EqDividerComponent> (browser);
                           return ! charts.empty() && charts.front()->getNumChildComponents() > 0;
                       });
    waitForWaveforms (browser);
    stage.shoot (root, "readme");
}

const Scene readme ("readme", shootForReadme);
const Scene browserGrid ("browser-grid", shootBrowser);
const Scene browserSequencer ("browser-sequencer", shootSequencer);
} // namespace
