#include "support/BrowserFixture.h"
#include "support/RecordedLog.h"

namespace kv5
{

namespace
{
juce::String namesOf (const juce::Array<juce::File>& files)
{
    juce::StringArray names;

    for (const auto& file : files)
        names.add (file.getFileName());

    return names.joinIntoString (" ");
}
} // namespace

struct SampleBrowserLoadingTests : juce::UnitTest
{
    SampleBrowserLoadingTests() : UnitTest ("SampleBrowserLoading", "pages") {}

    void runTest() override
    {
        testListing();
        testOvertakenLoads();
        testNewListing();
        testBatches();
    }

    void testListing()
    {
        beginTest ("lists a folder's own WAV and AIFF files by name, tells the owner once and then announces the page");
        for (const auto fresh : { true, false })
        {
            BrowserFixture f;

            for (const auto* file : { "B.wav", "a.wav", "c.WAV", "x_2.aif", "x_10.aiff", "song.mp3", ".d.wav", "._a.wav", "sub/x.wav" })
                f.addSample (file);

            juce::StringArray events;
            juce::var announced;
            Subscriptions subscriptions;
            subscriptions.add (f.bus, "browser.page.changed", [&] (const juce::var& paths) { events.add ("page"), announced = paths; });

            f.page->onGridReady = [&f, &events, word = juce::String ("ready")]
            {
                f.page->onGridReady = nullptr;
                events.add (word);
            };

            f.page->loadFolder (f.folder.get(), fresh);
            expect (pumpMessagesUntil ([&] { return events.size() >= 2; }));
            expectEquals (events.joinIntoString (" "), juce::String ("ready page"));
            expectEquals (namesOf (f.page->files_), juce::String (".d.wav a.wav B.wav c.WAV x_10.aiff x_2.aif"));
            expectEquals (announced.size(), 6);

            for (int i = 0; i < announced.size(); ++i)
            {
                expectEquals (announced[i].toString(), f.page->grid_.getTiles()[i]->file_.getFullPathName());
                expectEquals (f.midi.noteForSample (f.page->grid_.getTiles()[i]->file_), 48 + i);
            }
        }

        beginTest ("an empty folder is ready too, and takes the old samples off the pads");
        {
            BrowserFixture f;
            const auto old = f.addSample ("old/kick.wav");
            expect (f.load ("old") && f.load());
            expect (f.page->grid_.getTiles().isEmpty() && ! f.page->nextPageButton_.isEnabled());
            expectEquals (f.page->batchLabel_.getText(), juce::String ("Batch 1 of 1"));
            expectEquals (f.midi.noteForSample (old), -1);
        }

        beginTest ("what is no folder ends the library mode and changes nothing else");
        {
            BrowserFixture f;
            f.show (f.addSamples (3));
            f.page->libraryMode_ = true;
            f.page->resized();
            f.page->loadFolder (f.folder.getChildFile ("missing"), true);

            expect (! f.page->isInLibraryMode() && ! f.page->folderTreeView_.isVisible() && ! f.page->addFolderButton_.isVisible());
            expectEquals (f.page->grid_.getTiles().size(), 3);
        }
    }

    void testOvertakenLoads()
    {
        beginTest ("of two loads in a row only the second is shown");
        {
            RecordedLog logged;
            BrowserFixture f;
            const auto first = f.addSample ("first/a.wav"), second = f.addSample ("second/b.wav");
            auto numReady = 0;
            f.page->onGridReady = [&numReady] { ++numReady; };
            f.page->loadFolder (first.getParentDirectory(), true);
            f.page->loadFolder (second.getParentDirectory(), true);

            expect (f.finishWork());
            expectEquals (f.namesOnPage(), juce::String ("b.wav"));
            expectEquals (numReady, 1);
            expectEquals (logged.count ("STALE CALLBACK IGNORED (loadId 1 != 2)"), 1);
        }

        beginTest ("a build that is under way adds no tiles after a page turn or a new load, and the owner hears once");
        for (const auto turnsPage : { true, false })
        {
            BrowserFixture f;
            const auto other = f.addSample ("other/a.wav");
            f.show (f.addSamples (25));
            std::vector<int> numTilesWhenReady;
            f.page->onGridReady = [&] { numTilesWhenReady.push_back (f.page->grid_.getTiles().size()); };
            f.page->rebuildGridProgressive();
            expectEquals (f.page->grid_.getTiles().size(), 4);

            if (turnsPage)
                f.click (f.page->nextPageButton_);
            else
                f.page->loadFolder (other.getParentDirectory(), true);

            expect (f.finishWork());
            expect (numTilesWhenReady == std::vector { turnsPage ? 5 : 1 });
            expectEquals (f.page->grid_.getTiles().size(), turnsPage ? 5 : 1);
        }

        beginTest ("a page may go at any moment of a load, and hears nothing afterwards");
        {
            BrowserFixture f;
            f.addSamples (20);

            for (int round = 0; round < 20; ++round)
            {
                f.page->loadFolder (f.folder.get(), true);

                if (round % 2 == 1)
                    pumpMessagesUntil ([&] { return ! f.page->grid_.getTiles().isEmpty(); });

                if (round % 4 == 3)
                    f.page->startProgressiveEqDividerLoading();

                f.reopen();
            }

            f.page.reset();

            for (const auto* topic : { "kv5.variation.engine.changed.ui", "kv5.variation.settings.changed", "midi.learn.locked", "midi.pad.triggered" })
                f.bus.publish (topic, makePayload ({ { "sampleIndex", 0 }, { "padIndex", 0 }, { "defaultEngine", "impact" } }));

            f.midi.mapSampleToNote (60, f.folder.getChildFile ("sample_000.wav"));
            expect (deliverPostedMessages());
        }
    }

    void testNewListing()
    {
        beginTest ("a load drops selection and filters, and stays on the page as far as there is one");
        {
            BrowserFixture f;
            f.addSamples (21, "few/");
            f.show (f.addSamples (61));
            f.page->pages_.currentPage_ = 3;
            f.page->pages_.selectedIndices_ = f.page->pages_.silentIndices_ = f.page->pages_.excludedColours_ = { 1 };
            f.page->pages_.hasFrequencyFilter_ = f.page->pages_.showSelectedOnly_ = true;
            f.page->songs_.shownSong_ = "song";

            expect (f.load ("few"));
            expectEquals (f.page->pages_.getVisibleIndices().size(), 21);
            expectEquals (f.page->batchLabel_.getText(), juce::String ("Batch 2 of 2"));
            expectEquals (f.page->selectionLabel_.getText(), juce::String ("0 selected"));
        }

        beginTest ("an edit stays with its file, wherever that stands in later listings");
        {
            BrowserFixture f;
            const auto a = f.addSample ("a.wav"), b = f.addSample ("b.wav");
            f.show ({ b });
            const auto edit = f.edit (b);

            expect (f.page->shownFile (0) == edit && edit != b);

            f.show ({ a });
            expect (f.page->shownFile (0) == a);

            f.show ({ a, b });
            expect (f.page->shownFile (0) == a && f.page->shownFile (1) == edit);
            expect (f.tileOf (b)->displayFile_ == edit);

            edit.deleteFile();
            expect (f.page->shownFile (1) == b);
        }

        beginTest ("the listing and the locked notes follow moved files, also to where another one lay");
        {
            BrowserFixture f;
            const auto a = f.addSample ("a.wav"), b = f.addSample ("b.wav"), c = f.addSample ("c.wav");
            f.show ({ a, b });
            f.midi.lockSampleToNote (30, b);

            f.page->followMovedFiles ({ { a, b }, { b, c } });
            expect (f.midi.getLockedFile (30) == c);
            expectEquals (namesOf (f.page->files_), juce::String ("b.wav c.wav"));
        }
    }

    void testBatches()
    {
        beginTest ("a batch names the songs of its files until another folder is loaded");
        BrowserFixture f;
        const auto one = f.addSample ("wrong_slice_1.wav"), two = f.addSample ("hit.wav"), later = f.addSample ("later/kit_slice_1.wav");
        f.page->loadBatchResults (f.folder.get(), { { "b", { one } }, { "a", { two } } });
        expect (f.waitForGrid());

        for (int round = 0; round < 2; ++round)
        {
            expect (f.tileOf (one)->songName_ == "b" && f.tileOf (one)->songIndex_ == 1 && f.tileOf (two)->songIndex_ == 0);
            expect (f.page->selectBySongButton_.isVisible());
            f.page->filterBySongName ("a");
            expectEquals (f.namesOnPage(), juce::String ("hit.wav"));

            expect (f.load());
            expectEquals (f.page->selectBySongButton_.getButtonText(), juce::String ("Select by Song"));
        }

        expect (f.load ("later"));
        expect (f.tileOf (later)->songName_ == "kit" && f.tileOf (later)->songIndex_ == 0);
        expect (! f.page->selectBySongButton_.isVisible());

        f.page->loadBatchResults (f.folder.get(), { { "alone", { one, two } } });
        expect (f.waitForGrid() && f.page->selectBySongButton_.isVisible());
    }
};

static SampleBrowserLoadingTests sampleBrowserLoadingTests;

} // namespace kv5
