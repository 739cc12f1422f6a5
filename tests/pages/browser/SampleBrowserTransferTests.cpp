#include "support/BrowserFixture.h"
#include "support/FolderContents.h"
#include "support/RecordedLog.h"

namespace kv5
{

struct SampleBrowserTransferTests : juce::UnitTest
{
    SampleBrowserTransferTests() : UnitTest ("SampleBrowserTransfer", "pages") {}

    void runTest() override
    {
        testMoves();
        testDrops();
        testExports();
    }

    void expectText (const juce::String& text, const juce::String& expected) { expectEquals (text, expected); }

    static juce::String manualPaths (const BrowserFixture& f)
    {
        juce::StringArray paths;

        for (const auto& [path, sample] : f.page->markings_.getClassifications().samples)
            paths.add (juce::File (path).getRelativePathFrom (f.folder.get()));

        return paths.joinIntoString (" ");
    }

    void testMoves()
    {
        beginTest ("a move tells its errors, the moved samples stay listed with their categories, and later ticks stay");
        BrowserFixture f;
        auto& page = *f.page;
        const auto files = writeFiles (f.folder.get(), { "a.wav=a", "b.wav=b", "c.wav=c", "d.wav=d", "e.wav=e", "Kicks/a.wav=old" });
        const auto kicks = f.folder.getChildFile ("Kicks");
        f.show ({ files[0], files[1], files[2] });
        page.applyClassificationOverride (0, DrumCategory::Snare, false);
        page.selectAllSamples();
        files[1].deleteFile();

        page.moveSelectedSamplesToFolder();
        expectText (page.chooserTitle, "Move 3 Samples to Folder...");
        page.answerChooser (kicks);
        page.selectRange (2, 2);
        f.finishWork();
        expectText (page.messages.back().text, "Moved 2 sample(s). 1 error(s) occurred.");
        expectText (f.namesOnPage(), "a_1.wav b.wav c.wav");
        expectText (manualPaths (f), "Kicks/a_1.wav");
        expect (page.pages_.selectedIndices_ == std::set { 2 });

        beginTest ("when the listing changes under the open chooser, no other file is moved");
        f.show ({ files[3], files[4] });
        page.moveSampleToFolder (0);
        expect (page.chooserStartFolder == kicks);
        f.show ({ files[4], files[3] });
        page.answerChooser (kicks);
        f.finishWork();
        expectText (page.messages.back().text, "Moved 1 sample(s) to Kicks");
        expectText (describeFiles (f.folder.get()), "Kicks/a.wav=old Kicks/a_1.wav=a Kicks/c.wav=c Kicks/d.wav=d e.wav=e");
    }

    void testDrops()
    {
        beginTest ("a drop on the tree moves the sample with its category, or copies it while Option is held");
        BrowserFixture f;
        auto& page = *f.page;
        const auto files = writeFiles (f.folder.get(), { "Kick/Kick.wav=new", "Kicks/Kick.wav=0", "Kicks/Kick_1.wav=1" });
        const auto from = f.folder.getChildFile ("Kick"), to = f.folder.getChildFile ("Kicks");
        page.addToLibrary (from);
        page.addToLibrary (to);
        page.enterLibraryMode();

        for (const auto& folder : { f.folder.get(), from })
        {
            page.loadLibraryFolder (folder);
            f.finishWork();
        }

        page.applyClassificationOverride (0, DrumCategory::Kick, false);
        auto& tree = page.folderTreeView_;
        const auto dragOf = [] (const juce::File& file, int y)
        {
            return juce::DragAndDropTarget::SourceDetails (makePayload ({ { "file", file.getFullPathName() } }), nullptr, { 50, y });
        };

        const auto drop = [&] (const juce::File& file, int y, int keys = 0)
        {
            const juce::ScopedValueSetter held (juce::ModifierKeys::currentModifiers, juce::ModifierKeys (keys));
            tree.itemDropped (dragOf (file, y));
            f.finishWork();
        };

        const auto showsCounts = [&] (int own, int other)
        {
            return pumpMessagesUntil ([&]
                                      {
                                          page.createComponentSnapshot (page.getLocalBounds());
                                          return page.findFolderTreeItem (from)->getAudioFileCount() == own && page.findFolderTreeItem (to)->getAudioFileCount() == other;
                                      });
        };

        constexpr int onOwnFolder = 10, onOtherFolder = 36, onNothing = 200;
        expect (showsCounts (1, 2));
        expect (! tree.isInterestedInDragSource ({ "file", nullptr, {} }) && tree.isInterestedInDragSource (dragOf (files[0], 0)));
        tree.itemDragEnter (dragOf (files[0], onOtherFolder));
        expect (page.findFolderTreeItem (to)->isDropTarget());
        tree.itemDragMove (dragOf (files[0], onNothing));
        expect (! page.findFolderTreeItem (to)->isDropTarget());

        drop (files[0], onNothing);
        drop (files[0], onOwnFolder);
        expectText (f.namesOnPage(), "Kick.wav");

        drop (files[0], onOwnFolder, juce::ModifierKeys::altModifier);
        expectText (f.namesOnPage(), "Kick.wav Kick_1.wav");

        drop (files[0], onOtherFolder);
        expectText (f.namesOnPage(), "Kick_1.wav");
        expectText (describeFiles (f.folder.get()), "Kick/Kick_1.wav=new Kicks/Kick.wav=0 Kicks/Kick_1.wav=1 Kicks/Kick_2.wav=new");
        expect (showsCounts (1, 3));
        expect (page.messages.empty());

        drop (files[0], onOtherFolder);
        expectText (page.messages.back().text, "1 sample(s) could not be moved to Kicks.");

        f.reopen();
        expectText (manualPaths (f), "Kicks/Kick_2.wav");
        const RecordedLog log;
        f.page->folderListings_.findCachedListing (f.folder.get(), 0);
        expectEquals (log.count ("[FOLDER-CACHE-MISS]"), 1, "the listing of a folder above is stale too");
    }

    void testExports()
    {
        BrowserFixture f;
        auto& page = *f.page;
        const TemporaryFolder out;
        const auto files = writeFiles (f.folder.get(), { "a.wav=", "b.wav=b", "c.wav=c" });
        const auto place = out.get().getFullPathName();
        f.show ({ files[0], files[1], files[2] });
        f.addSample ("a.wav");
        f.edit (files[0]).replaceWithText ("edit");
        page.applyClassificationOverride (0, DrumCategory::Snare, false);

        const auto exportTo = [&] (const juce::File& folder)
        {
            std::exchange (page.answerChooser, nullptr) (folder);
            f.finishWork();
            return page.messages.back();
        };

        beginTest ("an export copies what the tiles show, under numbers, and takes over nothing from deleted files of their names");
        page.markings_.rememberAnalysis (place + "/Sample_02.wav", {});
        page.markings_.setManualCategory (place + "/Sample_02.wav", DrumCategory::Tom, juce::Colours::yellow);
        page.selectAllSamples();
        f.click (page.exportSelectedButton_);
        expectText (exportTo (out.get()).text, "Successfully exported all 3 samples to:\n" + place);
        expectText (describeFiles (out.get()), "Sample_01.wav=edit Sample_02.wav=b Sample_03.wav=c");
        expect (! page.markings_.isManual (place + "/Sample_02.wav") && page.markings_.findAnalysis (place + "/Sample_02.wav") == nullptr);

        beginTest ("what copies are given while others are under way stays theirs");
        page.exportSelectedSamples (out.get(), "Early_");
        page.markings_.rememberAnalysis (place + "/Early_01.wav", {});
        page.markings_.setManualCategory (place + "/Early_01.wav", DrumCategory::Tom, juce::Colours::yellow);
        f.finishWork();
        expect (page.markings_.isManual (place + "/Early_01.wav") && page.markings_.findAnalysis (place + "/Early_01.wav") != nullptr);

        beginTest ("a kit gets a new folder inside the chosen one, the markings of its samples and a place in the library");
        const std::pair<const char*, const char*> names[] = { { " a/b:c ", "a_b_c" }, { "  ", "My Kit" }, { "My Kit", "My Kit_1" }, { "..", "__" } };

        for (const auto& [typed, name] : names)
        {
            const auto kit = out.getChildFile (name);
            f.click (page.exportToLibraryButton_);
            page.answerName (typed);
            expectText (exportTo (out.get()).text, "Successfully exported 3 samples to:\n" + kit.getFullPathName() + "\n\nThe folder has been added to your Drum Library.");
            expectText (describeFiles (kit), "a.wav=edit b.wav=b c.wav=c");
            expect (page.markings_.shownCategoryOf (kit.getChildFile ("a.wav").getFullPathName()) == DrumCategory::Snare);
            expect (page.libraryFolders_.back() == kit);
        }

        beginTest ("a missing source is a failure, and a selection that has gone exports nothing");
        files[1].deleteFile();
        f.click (page.exportSelectedButton_);
        expect (exportTo (out.get()).text.startsWith ("Exported 2 of 3 samples to:\n"));

        page.exportSelectionToLibrary ("Short", out.get());
        f.finishWork();
        expectText (page.messages.back().text, "Exported 2 samples.\n1 files failed to copy.\n\nLocation: " + place + "/Short");
        expect (page.messages.back().icon == juce::MessageBoxIconType::WarningIcon);

        page.exportSelectionToLibrary ("Kit", files[0]);
        expectText (page.messages.back().title, "Export Error");

        page.messages.clear();
        f.show ({ files[2] });
        page.exportSelectedSamples (out.get(), "None_");
        page.exportSelectionToLibrary ("None", out.get());
        f.finishWork();
        expect (page.messages.empty() && ! out.getChildFile ("None").exists());

        beginTest ("a page that goes during the export still gives the kit its markings and its place, and other copies no old ones");
        page.applyClassificationOverride (0, DrumCategory::Tom, false);
        page.markings_.setManualCategory (place + "/New_01.wav", DrumCategory::Tom, juce::Colours::yellow);
        page.selectAllSamples();
        page.exportSelectedSamples (out.get(), "New_");
        page.exportSelectionToLibrary ("Last", out.get());
        f.reopen();
        expect (f.page->libraryFolders_.back() == out.getChildFile ("Last"));
        expect (f.page->markings_.shownCategoryOf (out.getChildFile ("Last/c.wav").getFullPathName()) == DrumCategory::Tom);
        expect (out.getChildFile ("New_01.wav").exists() && ! f.page->markings_.isManual (place + "/New_01.wav"));
    }
};

static SampleBrowserTransferTests sampleBrowserTransferTests;

} // namespace kv5
