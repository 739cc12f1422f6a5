#include "classification/CustomCategoryManager.h"
#include "classification/SpotlightBrowser.h"
#include "pages/browser/files/SampleListing.h"
#include "support/BrowserFixture.h"
#include "support/FolderContents.h"
#include "support/RecordedLog.h"

namespace kv5
{

struct SampleBrowserLibraryTests : juce::UnitTest
{
    SampleBrowserLibraryTests() : UnitTest ("SampleBrowserLibrary", "pages") {}

    void runTest() override
    {
        testFolderList();
        testModes();
        testCache();
        testTree();
        testMenu();
    }

    void expectText (const juce::String& text, const juce::String& expected) { expectEquals (text, expected); }

    static juce::String storedFolders()
    {
        juce::String value;
        withAppSettings ([&value] (juce::PropertiesFile& settings) { value = settings.getValue ("libraryFolders"); });
        return value;
    }

    static juce::String load (BrowserFixture& f, const juce::File& folder)
    {
        f.page->loadLibraryFolder (folder);
        f.finishWork();
        return f.namesOnPage();
    }

    void testFolderList()
    {
        beginTest ("folders that are away are left out but not forgotten, shares are kept as they were written");
        BrowserFixture f;
        const auto here = f.folder.get().getFullPathName();
        const auto stored = here + "||relative|/missing|/Volumes/X/Drums|smb://nas/drums";
        withAppSettings ([&] (juce::PropertiesFile& settings) { settings.setValue ("libraryFolders", stored); });
        f.reopen();
        expect (f.page->folderTreeView_.getRootItem()->getNumSubItems() == 3 && f.page->getLibraryFolder() == f.folder.get());
        expectText (storedFolders(), stored);

        const auto added = f.addSample ("Kicks|Snares/a.wav").getParentDirectory();

        for (const auto& answer : { juce::File(), added, added })
        {
            f.click (f.page->addFolderButton_);
            f.page->answerChooser (answer);
        }

        f.page->removeLibraryFolder (f.folder.get());
        expectText (storedFolders(), "/missing|/Volumes/X/Drums|smb://nas/drums|" + added.getFullPathName());

        beginTest ("a name with a bar is remembered, and a share that is gone can be removed");
        f.reopen();
        f.page->findFolderTreeItem (juce::File ("/Volumes/X/Drums"))->itemClicked (mouseEventAt (*f.page, {}, juce::ModifierKeys::rightButtonModifier));
        expect (f.page->chooseFromMenu ("Remove \"Drums\""));
        expect (f.page->libraryFolders_.size() == 2 && f.page->libraryFolders_.back() == added);
    }

    void testModes()
    {
        beginTest ("the way back from the library leads to the samples as they were, whatever is still being listed");
        BrowserFixture f;
        auto& page = *f.page;
        f.addSample ("job/Amber_slice_1.wav");
        f.addSample ("job/Basalt_slice_1.wav");
        f.addSample ("job/silent.wav");
        const auto library = f.addSample ("library/deep/kick.wav").getParentDirectory().getParentDirectory();

        page.onLibraryFolderSelected (library);
        f.finishWork();
        expect (page.files_.isEmpty());

        f.load ("job");
        page.pages_.silentIndices_ = { 2 };
        page.filterBySongName ("Amber");
        f.click (page.libraryButton_);
        expect (page.grid_.getTiles().isEmpty() && page.folderTreeView_.isVisible() && page.libraryButton_.getButtonText() == "< BACK TO SAMPLES");

        f.click (page.showSelectedButton_);
        expectText (load (f, library), "kick.wav");
        expectText (page.showSelectedButton_.getButtonText(), "Show Selected");

        page.loadLibraryFolder (f.folder.get());
        f.click (page.libraryButton_);
        expectText (f.namesOnPage(), "Amber_slice_1.wav Basalt_slice_1.wav");
        f.finishWork();
        expect (page.files_.size() == 3 && page.getCurrentFolder() == f.folder.getChildFile ("job") && ! page.folderTreeView_.isVisible());
        expect (page.markings_.findAnalysis (page.files_[0].getFullPathName()) != nullptr, "their analysis had yet to begin");

        beginTest ("the start page's way into the library leads back, too");
        page.enterLibraryMode();
        page.enterLibraryMode();
        expect (page.isInLibraryMode() && page.grid_.getTiles().isEmpty());
        f.click (page.libraryButton_);
        expectEquals (page.files_.size(), 3);

        beginTest ("a folder that was being listed when the library was opened is there on the way back");
        for (const auto open : { &OpenBrowserPage::enterLibraryMode, &OpenBrowserPage::toggleLibraryMode })
        {
            page.loadFolder (f.folder.getChildFile ("job"), true);
            (page.*open)();
            expectText (load (f, library), "kick.wav");
            f.click (page.libraryButton_);
            expect (f.waitForGrid());
            expectText (f.namesOnPage(), "Amber_slice_1.wav Basalt_slice_1.wav silent.wav");
        }
    }

    void testCache()
    {
        beginTest ("a listing is shown at once in the next run, until its folder changes or a file is gone");
        const RecordedLog log;
        BrowserFixture f;

        for (const auto* name : { "b/B.WAV", "b/a.wav", "A/z.wav", "b/._a.wav", "b/notes.txt" })
            f.addSample (name);

        f.folder.get().createSymbolicLink (f.folder.getChildFile ("b/loop"), false);
        expectText (load (f, f.folder.get()), "a.wav B.WAV z.wav");
        expect (f.page->files_[0].getFileName() == "z.wav" && f.page->files_[2].getFileName() == "B.WAV");

        f.reopen();
        expect (f.finishWork());
        const auto cacheFile = f.page->getFolderCacheFile();
        expect (cacheFile.loadFileAsString().startsWith ("{\r\n  \"version\": 1,\r\n  \"created\": "));
        f.page->loadLibraryFolder (f.folder.get());
        expectText (f.namesOnPage(), "a.wav B.WAV z.wav");

        f.folder.getChildFile ("b/a.wav").deleteFile();
        expectText (load (f, f.folder.get()), "B.WAV z.wav");

        f.addSample ("c.wav");
        f.folder.get().setLastModificationTime (juce::Time::getCurrentTime() + juce::RelativeTime::seconds (5));
        expectText (load (f, f.folder.get()), "B.WAV c.wav z.wav");
        expect (log.count ("Some files missing") == 1 && log.count ("Folder modified") == 1 && log.count ("[FOLDER-CACHE-HIT]") == 1);

        beginTest ("no old tiles stand for a folder being scanned, of two quick choices the second is shown, and a folder without samples empties the grid");
        f.page->loadLibraryFolder (f.folder.getChildFile ("A"));
        expectText (f.namesOnPage(), "");
        expectText (load (f, f.folder.getChildFile ("b")), "B.WAV c.wav z.wav");
        expectEquals (log.count ("STALE CALLBACK IGNORED"), 1);

        f.folder.getChildFile ("empty").createDirectory();
        expectText (load (f, f.folder.getChildFile ("empty")), "");
        expect (f.page->getCurrentFolder() == f.folder.getChildFile ("b"));

        beginTest ("of a folder that goes while it is listed no half is kept");
        const auto drive = f.addSample ("drive/1.wav").getParentDirectory();
        f.addSample ("drive/2.wav");
        int numFound = 0;
        expect (listLibrarySamples (drive, [&] { return ++numFound == 2 && ! drive.moveFileTo (f.folder.getChildFile ("away")); }).isEmpty());
    }

    void testTree()
    {
        beginTest ("an opened folder lists its visible sub-folders, also those that the search index lacks; they have their colours and load when selected");
        const TemporaryFolder tools;
        const juce::ScopedValueSetter index (SpotlightBrowser::sSearchTool, tools.getChildFile ("search"));
        SpotlightBrowser::sSearchTool.replaceWithText ("#!/bin/sh\nls \"$2\"/top.aif \"$2\"/top.WAV \"$2\"/hats/h.wav\n", false, false, "\n");
        SpotlightBrowser::sSearchTool.setExecutePermission (true);

        BrowserFixture f;
        auto& page = *f.page;
        writeFiles (f.folder.get(), { "top.WAV=", "top.aif=", "top.txt=", "Zaps/z.wav=", ".cache/c.wav=" });
        const auto hats = f.addSample ("hats/h.wav").getParentDirectory();
        page.addToLibrary (f.folder.get());
        page.enterLibraryMode();
        page.setFolderCategoryColor (hats, juce::Colours::lime);

        page.findFolderTreeItem (f.folder.get())->setOpen (true);
        page.rebuildLibraryTree(); // while the old item's folder is being read

        auto& item = *page.findFolderTreeItem (f.folder.get());
        item.setOpen (true);
        expect (pumpMessagesUntil ([&] { return item.getNumSubItems() > 0; }));
        expect (item.getNumSubItems() == 2 && item.getSubItem (0) == page.findFolderTreeItem (hats) && item.getAudioFileCount() == 2);
        expect (page.findFolderTreeItem (hats)->getCategoryColour() == juce::Colours::lime);

        item.getSubItem (0)->setSelected (true, true);
        f.finishWork();
        expectText (f.namesOnPage(), "h.wav");

        SpotlightBrowser::sSearchTool.deleteFile();
        page.rebuildLibraryTree();
        page.findFolderTreeItem (f.folder.get())->setOpen (true);
        expect (pumpMessagesUntil ([&]
                                   {
                                       page.createComponentSnapshot (page.getLocalBounds());
                                       const auto* opened = page.findFolderTreeItem (hats);
                                       return opened != nullptr && opened->getAudioFileCount() == 1;
                                   }), "no number without a search index");

        page.setFolderCategoryColor (hats, juce::Colours::grey);
        expect (page.markings_.getClassifications().folderColours.empty());
    }

    void testMenu()
    {
        BrowserFixture f;
        auto& page = *f.page;
        const auto kit = f.addSample ("kit/deep/a.wav").getParentDirectory().getParentDirectory();
        page.addToLibrary (kit);
        page.enterLibraryMode();

        const auto choose = [&] (const juce::String& text)
        {
            page.findFolderTreeItem (kit)->itemClicked (mouseEventAt (page, {}, juce::ModifierKeys::rightButtonModifier));
            expect (page.chooseFromMenu (text), text);
            f.finishWork();
        };

        beginTest ("a new folder is made inside the clicked one, whatever is typed");
        for (const auto* typed : { " New ", "../x", "/y", "~", "  ", "New", ".." })
        {
            choose ("Create New Folder...");
            page.answerName (typed);
        }

        for (const auto* name : { "New", ".._x", "_y", "~" })
            expect (kit.getChildFile (juce::String ("./") + name).isDirectory(), name);

        expect (page.messages.size() == 2 && page.messages[0].title == "Folder Exists" && page.messages[1].title == "Error");
        expect (f.folder.get().getNumberOfChildFiles (juce::File::findFilesAndDirectories) == 1 && page.folderTreeView_.isVisible());

        beginTest ("after a refresh a file that was added further down is found, also from a folder on the way");
        f.addSample ("kit/deep/er/b.wav");
        load (f, kit);
        load (f, kit.getChildFile ("deep"));
        f.addSample ("kit/deep/er/c.wav");
        choose ("Refresh");

        for (const auto& folder : { kit, kit.getChildFile ("deep") })
            expectText (load (f, folder), "a.wav b.wav c.wav");

        beginTest ("an item classifies as the category it shows, also behind a disabled one");
        auto& manager = CustomCategoryManager::getInstance();
        const auto before = manager.getSnapshot();
        std::vector<CustomCategory> categories (3);

        for (size_t i = 0; i < categories.size(); ++i)
            categories[i] = { "Own" + juce::String (i), 20.0f, 250.0f, juce::Colour (0xff102030 + (juce::uint32) i), "O", 100, i != 1, DrumCategory::Perc, {} };

        manager.replaceAll (categories);
        choose ("Own2 (O)");
        expect (page.findFolderTreeItem (kit)->getCategoryColour() == categories[2].color && ! page.getMenuTexts().contains ("Own1 (O)"));
        manager.replaceAll (before);

        choose ("Snare (S)");
        expect (page.categoryOf (0) == DrumCategory::Snare);

        choose ("Remove \"kit\"");
        expect (page.folderTreeView_.getRootItem() == nullptr && kit.getChildFile ("deep/a.wav").existsAsFile());
    }
};

static SampleBrowserLibraryTests sampleBrowserLibraryTests;

} // namespace kv5
