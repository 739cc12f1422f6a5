#include "Scene.h"
#include "audio/AudioFileIO.h"
#include "pages/browser/standalone/FileBrowserComponent.h"
#include "pages/browser/tiles/SampleTile.h"
#include "support/MessageLoop.h"
#include "support/Signals.h"
#include "support/TemporaryFolder.h"
#include "support/Widgets.h"

namespace
{
void writeKit (const juce::File& kit)
{
    for (const auto* name : { "Kicks/Deep.wav", "Kicks/Tight.wav", "Hats/Closed.wav", "A folder with a very long name/Open.wav", "Room.wav", "Count-in.wav" })
    {
        const auto file = kit.getChildFile (name);
        const auto sound = juce::String (name).startsWith ("Kicks") ? signals::kick() : signals::hat();
        file.getParentDirectory().createDirectory();
        kv5::writeWav (file, sound, 0, sound.getNumSamples(), signals::sampleRate, 16, 1);
    }
}

void open (juce::TreeViewItem& item)
{
    item.setOpen (true);
    pumpMessagesUntil ([&item] { return item.getNumSubItems() > 0; });
    deliverPostedMessages();
}

void shootLibrary (Stage& stage)
{
    const TemporaryFolder folder;
    const auto kit = folder.getChildFile ("Studio Kit");
    writeKit (kit);

    auto& root = stage.getRoot();
    auto& browser = *findWidgets<kv5::SampleBrowserPage> (root).front();
    browser.addToLibrary (kit);
    browser.enterLibraryMode();
    root.switchTo (kv5::RootComponent::browserPage);

    open (*browser.findFolderTreeItem (kit));
    browser.setFolderCategoryColor (kit.getChildFile ("Kicks"), kv5::DrumColors::Kick);
    browser.findFolderTreeItem (kit.getChildFile ("Hats"))->setDropTarget (true);
    browser.findFolderTreeItem (kit)->setSelected (true, true);

    pumpMessagesUntil ([&browser]
                       {
                           const auto tiles = findWidgets<kv5::SampleBrowserPage::Tile> (browser);
                           return ! tiles.empty() && std::all_of (tiles.begin(), tiles.end(), [] (auto* tile) { return tile->thumbnail_.getTotalLength() > 0.0 && tile->thumbnail_.isFullyLoaded(); });
                       });

    stage.shoot (root, "library-tree");
    browser.removeLibraryFolder (kit);
}

void shootFileBrowser (Stage& stage)
{
    const TemporaryFolder folder;
    writeKit (folder.getChildFile ("Studio Kit"));

    kv5::FileBrowserComponent browser;
    browser.setSize (800, 400);
    browser.setRootFolder (folder.getChildFile ("Studio Kit"));
    open (*findWidgets<juce::TreeView> (browser).front()->getRootItem());
    pumpMessagesUntil ([&browser] { return ! browser.getVisibleFiles().isEmpty(); });
    browser.toggleFileSelection (browser.getVisibleFiles()[1].getFullPathName());
    stage.shoot (browser, "library-file-browser");
}

const Scene libraryTree ("library-tree", shootLibrary);
const Scene fileBrowser ("library-file-browser", shootFileBrowser);
} // namespace
