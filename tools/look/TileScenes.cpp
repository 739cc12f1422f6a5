#include "Scene.h"
#include "core/AppAccess.h"
#include "audio/MidiMappingService.h"
#include "pages/browser/tiles/SampleTile.h"
#include "support/MessageLoop.h"
#include "support/Signals.h"
#include "support/TemporaryFolder.h"
#include "support/Widgets.h"

namespace
{
using kv5::DrumCategory;
using Tile = kv5::SampleBrowserPage::Tile;

constexpr int numTiles = 12;

void writeSamples (const juce::File& folder)
{
    for (int i = 0; i < numTiles; ++i)
    {
        const auto isLoop = i == numTiles - 1;
        const auto sound = i >= numTiles - 2 ? signals::loopA() : i % 2 == 0 ? signals::kick() : signals::hat();
        const auto name = juce::String (isLoop ? "LOOP_" : "hit_") + juce::String (i).paddedLeft ('0', 2) + ".wav";
        kv5::writeWav (folder.getChildFile (name), sound, 0, sound.getNumSamples(), signals::sampleRate, 16, 1);
    }
}

void showEveryState (const std::function<Tile&(int)>& tile)
{
    tile (0).setPlaybackState (true, 0.6f, false, 0.0f);
    tile (1).setPlaybackState (false, 1.0f, true, 0.5f);
    tile (2).setTrim (0.15f, 0.7f);
    tile (3).hovered_ = true;
    tile (3).setSelected (true);

    tile (4).isManual_ = true;
    tile (4).manualCategory_ = DrumCategory::Kick;
    tile (5).wasMLConfident_ = true;
    tile (5).mlCategory_ = DrumCategory::HiHat;
    kv5::AppAccess::service<kv5::MidiMappingService> ("midi_mapping")->lockSampleToNote (37, tile (6).file_);

    tile (7).songIndex_ = 11;
    tile (7).songName_ = "Amber";
    tile (8).setExpandedIndex (8);
    tile (8).setEngineName ("creative");
    tile (9).setExpandedIndex (8);
}

void shootTiles (Stage& stage)
{
    const TemporaryFolder folder;
    writeSamples (folder.get());

    auto& root = stage.getRoot();
    root.switchTo (kv5::RootComponent::browserPage);

    auto& browser = *findWidgets<kv5::SampleBrowserPage> (root).front();
    browser.loadFolder (folder.get(), true);

    pumpMessagesUntil ([&browser]
                       {
                           const auto tiles = findWidgets<Tile> (browser);
                           return std::count_if (tiles.begin(), tiles.end(), [] (auto* tile) { return tile->thumbnail_.getTotalLength() > 0.0; }) == numTiles;
                       });

    browser.stopBackgroundWork();
    showEveryState ([&browser] (int index) -> Tile& { return *browser.findTileForIndex (index); });
    stage.shoot (root, "browser-tiles");

    browser.showMidiLearnOverlay ("hit_06");
    stage.shoot (root, "browser-tiles-midi-learn");
    browser.unlockMidiKey (browser.shownFile (6));
}

const Scene browserTiles ("browser-tiles", shootTiles);
} // namespace
