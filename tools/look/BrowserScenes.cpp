#include "Scene.h"
#include "audio/AudioFileIO.h"
#include "pages/browser/SampleTile.h"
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

void shootBrowser (Stage& stage)
{
    const TemporaryFolder folder;
    writeSlicesOfThreeSongs (folder.get());

    auto& root = stage.getRoot();
    root.switchTo (kv5::RootComponent::browserPage);

    auto& browser = *findWidgets<SampleBrowserPage> (root).front();
    browser.loadFolder (folder.get(), true);
    waitForWaveforms (browser);
    browser.selectRange (2, 7);
    stage.shoot (root, "browser-grid");

    browser.filterBySongName ("Basalt");
    waitForWaveforms (browser);
    stage.shoot (root, "browser-grid-one-song");

    browser.toggleLibraryMode();
    stage.shoot (root, "browser-grid-no-library");
}

const Scene browserGrid ("browser-grid", shootBrowser);
} // namespace
