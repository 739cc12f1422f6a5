#include "editor/MainComponent.h"
#include "pages/browser/files/CategoryFolders.h"
#include "pages/browser/files/SegmentByCategory.h"
#include "support/BrowserFixture.h"
#include "support/FolderContents.h"
#include "support/WorkerHold.h"

namespace kv5
{

struct SegmentByCategoryTests : juce::UnitTest
{
    SegmentByCategoryTests() : UnitTest ("SegmentByCategory", "pages") {}

    void runTest() override
    {
        testFolderNames();
        testSorting();
        testWhatFollows();
        testOnThePage();
    }

    void expectText (const juce::String& text, const juce::String& expected) { expectEquals (text, expected); }

    static void markAsKick (OpenBrowserPage& page, const std::vector<juce::File>& files)
    {
        for (const auto& file : files)
            mark (page, file, DrumCategory::Kick);
    }

    static void mark (OpenBrowserPage& page, const juce::File& file, DrumCategory category)
    {
        page.markings_.setManualCategory (file.getFullPathName(), category, DrumMapping::getCategoryColour (category));
    }

    static void confirm (BrowserFixture& f)
    {
        f.page->segmentFolderByCategory (f.folder.get());
        f.finishWork();
        std::exchange (f.page->answerConfirmation, nullptr) (true);
    }

    void testFolderNames()
    {
        beginTest ("a user's category gives a visible folder directly in the root");
        const std::pair<const char*, const char*> names[] = { { " Hi Hat ", "HiHats" }, { "Impact/Boom", "Impact" }, { "Bass:Drum\t \nFX", "Bass_Drum FX" },
                                                              { "..", "Other" }, { " ", "Other" }, { "../up", "_up" }, { ".808", "808" } };

        for (const auto& [category, folder] : names)
            expectText (folderNameForUserCategory (category), folder);

        expect (isKnownSegmentSubfolder ("GRAY") && isKnownSegmentSubfolder ("gray (Unknown)") && ! isKnownSegmentSubfolder ("Bass"));
    }

    void testSorting()
    {
        beginTest ("twins from two folders both arrive, failures are counted, and what is hidden, sorted, dragged out or above the root stays");
        const TemporaryFolder t;
        const auto root = t.getChildFile ("root");
        writeFiles (t.get(), { "beside.wav=0", "root/.git/x.wav=1", "root/a/._k.wav=2", "root/a/kicks/k.wav=3", "root/Toms=4", "root/a/notes.txt=5",
                               "root/Bass/Bass Sample 99999999999.wav=6", "root/noise.wav=7", "root/LOOP_1.wav=8", "root/Korvane5/beat.wav=9" });
        const auto files = writeFiles (root, { "a/k.wav=a", "b/k.wav=b", "b/Kicks Sample 12.wav=c", "tom.wav=d", "bass.wav=e" });
        t.get().createSymbolicLink (root.getChildFile ("a/up"), false);
        root.getChildFile ("a/kicks").createSymbolicLink (root.getChildFile ("alias"), false);

        KnownCategories known;
        known.userCategories.resize (2);

        for (auto& category : known.userCategories)
            category.color = juce::Colours::teal;

        known.userCategories[0].enabled = false;
        known.userCategories[1].name = "Bass";

        for (const auto& file : { files[0], files[1], files[2] })
            known.manualCategories[file.getFullPathName()] = DrumCategory::Kick;

        known.manualCategories[files[3].getFullPathName()] = DrumCategory::Tom;

        for (const auto& file : { files[4], root.getChildFile ("Bass/Bass Sample 99999999999.wav") })
        {
            known.manualCategories[file.getFullPathName()] = DrumCategory::Custom;
            known.colours[file.getFullPathName()] = juce::Colours::teal;
        }

        JobProgress progress;
        const auto report = segmentByCategory (root, known, progress);

        expectText (describeFiles (t.get()),
                    "beside.wav=0 root/.git/x.wav=1 root/Bass/Bass Sample 100000000000.wav=e root/Bass/Bass Sample 99999999999.wav=6 "
                    "root/Gray (unknown)/Gray (unknown) Sample 1.wav=7 root/Kicks/Kicks Sample 13.wav=a root/Kicks/Kicks Sample 14.wav=c "
                    "root/Kicks/Kicks Sample 15.wav=b root/Korvane5/beat.wav=9 root/Toms=4 root/White (loop)/White (loop) Sample 1.wav=8 "
                    "root/a/._k.wav=2 root/a/kicks/k.wav=3 root/a/notes.txt=5 root/tom.wav=d");
        expect (report.getNumArrived() == 6 && report.numSkipped == 1 && report.numFailed == 1 && ! report.cancelled);
        expectWithinAbsoluteError (progress.fraction.load(), 1.0, 1.0e-9);
    }

    void testWhatFollows()
    {
        beginTest ("links, backups and the edit session follow their file, whichever is moved first");
        const TemporaryFolder t;
        const auto files = writeFiles (t.get(), { "m.wav=kick", "m.wav.bak=first", "m.wav_2.bak=second" });
        KnownCategories known;
        known.manualCategories[files[0].getFullPathName()] = DrumCategory::Kick;

        for (const auto& [link, target] : { std::pair ("a.wav", "m.wav"), { "b.wav", "a.wav" }, { "z.wav", "m.wav" } })
        {
            juce::File::createSymbolicLink (t.getChildFile (link), target, false);
            known.manualCategories[t.getChildFile (link).getFullPathName()] = DrumCategory::Tom;
        }

        const auto sessionOf = [&] (const char* name) { return kv4juce::MainComponent::getEditSessionFile (t.getChildFile (name).getFullPathName()); };

        for (const auto* name : { "m.wav", "Toms/Toms Sample 1.wav" }) // the second is left from a deleted file
            writeFiles (sessionOf (name).getParentDirectory(), { sessionOf (name).getFileName() + "=" + name });

        JobProgress progress;
        expectEquals (segmentByCategory (t.get(), known, progress).getNumArrived(), 4);
        expectText (describeFiles (t.get()), "Kicks/Kicks Sample 1.wav.bak=first Kicks/Kicks Sample 1.wav=kick Kicks/Kicks Sample 1.wav_2.bak=second "
                                             "Toms/Toms Sample 1.wav=kick Toms/Toms Sample 2.wav=kick Toms/Toms Sample 3.wav=kick");
        expectText (sessionOf ("Kicks/Kicks Sample 1.wav").loadFileAsString(), "m.wav");
        expect (! sessionOf ("m.wav").exists() && ! sessionOf ("Toms/Toms Sample 1.wav").exists());
        sessionOf ("Kicks/Kicks Sample 1.wav").deleteFile();
    }

    void testOnThePage()
    {
        beginTest ("after the confirmation the folder is sorted, markings and grid follow, and a second run moves nothing");
        {
            BrowserFixture f;
            auto& page = *f.page;
            page.segmentFolderByCategory (f.folder.get());
            f.finishWork();
            expectText (page.messages.back().text, "No supported audio files found in this folder.");

            const auto files = writeFiles (f.folder.get(), { "in1/Kick.wav=k", "in2/Hit.WAV=h", "in2/deep/r.flac=r", "loose.aif=l", "blue.wav=b",
                                                             "Kicks/Kicks Sample 7.wav=7", "Kicks/kicks sample 07.aif=07" });
            f.folder.get().createSymbolicLink (f.folder.getChildFile ("in1/loop"), false);
            page.enterLibraryMode();
            page.loadLibraryFolder (f.folder.get());
            f.finishWork();

            mark (page, files[0], DrumCategory::Kick);
            mark (page, files[1], DrumCategory::Clap);
            mark (page, files[2], DrumCategory::Ride);
            page.markings_.rememberAnalysis (files[3].getFullPathName(), SampleAnalysis { 0.0f, juce::Colour (0xffcd853f) });
            page.markings_.rememberAnalysis (files[4].getFullPathName(), SampleAnalysis { 0.0f, juce::Colour (0xff00ffff) });

            const auto before = describeFiles (f.folder.get());
            page.segmentFolderByCategory (f.folder.get());
            f.finishWork();
            expect (page.question.startsWith ("Will move approximately 7 files"), page.question);
            page.answerConfirmation (false);
            f.finishWork();
            expectText (describeFiles (f.folder.get()), before);

            for (const auto* summary : { "Moved 5 files. Skipped 0 files (already exist).", "Moved 0 files. Skipped 0 files (already exist)." })
            {
                confirm (f);
                f.finishWork();
                expectText (page.messages.back().text, summary);
                expectText (describeFiles (f.folder.get()),
                            "Claps/Claps Sample 1.wav=h Cyan (150-250Hz)/Cyan (150-250Hz) Sample 1.wav=b Cymbals/Cymbals Sample 1.flac=r "
                            "Kicks/Kicks Sample 7.wav=7 Kicks/Kicks Sample 8.wav=k Kicks/kicks sample 07.aif=07 Other/Other Sample 1.aif=l");
            }

            expect (page.progressWindow == nullptr && page.folderTreeView_.isVisible());
            expectEquals (page.indexOfFile (f.folder.getChildFile ("Claps/Claps Sample 1.wav")), 0);
            f.reopen();
            expect (f.page->markings_.shownCategoryOf (f.folder.getChildFile ("Cymbals/Cymbals Sample 1.flac").getFullPathName()) == DrumCategory::Ride);
        }

        beginTest ("cancelled, or ended with the program, it stops after the file at hand, whose marking follows");
        for (const auto endsProgram : { false, true })
        {
            WorkerHold hold ("[Segment] Move ", "DESTRUCTOR START");
            BrowserFixture f;
            markAsKick (*f.page, writeFiles (f.folder.get(), { "a.wav=a", "b.wav=b" }));
            const auto moved = f.folder.getChildFile ("Kicks/a.wav");

            confirm (f);
            expect (pumpMessagesUntil ([&] { return moved.getSize() > 0; }));
            f.page->progress->cancelled = true;

            if (! endsProgram)
            {
                hold.release();
                f.finishWork();
                expectText (f.page->messages.back().text, "Cancelled.\n\nMoved 1 files. Skipped 0 files.");
            }

            f.reopen();
            expectText (describeFiles (f.folder.get()), "Kicks/a.wav=a b.wav=b");
            expect (f.page->markings_.isManual (moved.getFullPathName()));
        }
    }
};

static SegmentByCategoryTests segmentByCategoryTests;

} // namespace kv5
