#include "processing/SelectionFile.h"
#include "support/FullDisk.h"
#include "support/RecordedLog.h"
#include "support/WindowFixture.h"

namespace kv5
{

struct WindowFlowTests : juce::UnitTest
{
    WindowFlowTests() : UnitTest ("WindowFlows", "app") {}

    void runTest() override
    {
        testFailedSeparation();
        testOneSeparationAtATime();
        testStemLeftInPreview();
        testProgressOfSeveral();
        testBatchSeparation();
        testJobNotices();
        testBatchProcessing();
        testBatchBehindSingleJob();
        testResultsBehindWork();
        testStemsBeforeSlices();
        testFailuresBehindWork();
        testWaysToResult();
        testSMode();
        testRestore();
        testMissingServices();
    }

    static WavePreviewPage::BatchExportItem oneSliceOf (const juce::File& file, const juce::String& songName)
    {
        return { file, file, songName, {}, { 0.0 }, (int) ProcessingMode::GridSlice };
    }

    void testFailedSeparation()
    {
        beginTest ("without a model a song is refused in words, and the log file keeps every run");
        WindowFixture f;
        const auto song = f.addSong ("song.wav", 1.0);

        for (int run = 0; run < 2; ++run)
        {
            f.drop (InitialPage::FullSong, { song });
            expect (f.waitForPage (RootComponent::startPage));
        }

        expectEquals (f.pagesShown, juce::String ("0 2 0 2 0"));
        expectEquals (f.root->boxes.size(), 2);
        expect (f.root->boxes[1].startsWith ("Separation Failed: Could not extract drums from the song:\nONNX model not found"));

        auto lines = juce::StringArray::fromLines (getLogDirectory().getChildFile ("kv5_separation.log").loadFileAsString().trim());
        expectEquals (lines.size(), 2 * 7);
        expect (lines[3].endsWith (" [Progress] 0% - Queued") && lines[6].contains (" [MainWindow] Result error: ONNX model not found"));

        f.drop (InitialPage::FullSong, { song, song });
        expect (f.waitForPage (RootComponent::startPage) && ! f.root->isBatchRunning());
        expect (f.root->boxes[2].startsWith ("Batch Separation Failed: Could not extract drums from any of the songs.\n\nsong.wav, song.wav:\nONNX"));

        f.drop (InitialPage::SMode, { song });
        expect (f.waitForPage (RootComponent::startPage));
        const auto models = DataPaths::getUserDataDirectory().getChildFile ("models");
        expect (models.isDirectory() && f.root->boxes.size() == 4);

        for (const auto& box : f.root->boxes)
            expect (box.endsWith ("dev paths)\n\nPut the model into this folder:\n" + models.getFullPathName() + "\n\nDRUM STEM works without a model."));

        beginTest ("songs that fail alike are named together");
        installStandInModel();
        std::vector<juce::File> noSongs;

        for (const auto* name : { "1.wav", "2.wav", "3.wav", "4.wav", "5.wav" })
        {
            noSongs.push_back (f.addSong (name, 1.0));
            noSongs.back().replaceWithText ("no audio");
        }

        f.drop (InitialPage::FullSong, noSongs);
        expect (f.waitForPage (RootComponent::startPage));
        expect (f.root->boxes[4].endsWith ("\n\n1.wav, 2.wav, 3.wav, 4.wav, 5.wav:\nFailed to read input audio (unsupported format?)"), f.root->boxes[4]);
    }

    void testOneSeparationAtATime()
    {
        beginTest ("a running separation lets no second one start, says so, leads back to its page, and ends with the window");
        WindowFixture f;
        installStandInModel();
        const auto first = f.addSong ("first.wav", 1.0), second = f.addSong ("second.wav", 1.0);

        for (const auto& running : { std::vector { first }, std::vector { first, first } })
        {
            f.reopen();
            f.drop (InitialPage::FullSong, running);

            for (const auto& refused : { std::vector { second }, std::vector { second, second } })
            {
                findButton (f.page<ProcessingPage>(), "HOME").onClick();
                f.drop (InitialPage::FullSong, refused);
                expect (f.page<ProcessingPage>().acceptsJobData());
            }

            expectEquals (f.pagesShown, juce::String ("0 2 0 2 0 2"));
            expect (f.root->isBatchRunning() == (running.size() > 1));
            expect (f.root->boxes.size() == 2 && f.root->boxes[0].contains ("second.wav") && f.root->boxes[1].contains ("2 songs"));
        }

        f.reopen();
        expect (deliverPostedMessages() && f.root->boxes.isEmpty());
    }

    void testStemLeftInPreview()
    {
        beginTest ("a drum stem in the preview stays one while the next song is being separated");

        for (const auto mode : { InitialPage::DrumStem, InitialPage::FullSong })
        {
            WindowFixture f;
            installStandInModel();
            const auto song = f.addSong ("song.wav", 1.0);
            f.drop (mode, { song });
            expect (f.waitForPage (RootComponent::wavePreviewPage));

            f.root->switchTo (RootComponent::startPage);
            f.drop (InitialPage::FullSong, { song });
            f.page<ProcessingPage>().onBack();
            f.page<WavePreviewPage>().onExportSelection (song);
            expectEquals (f.page<ProcessingPage>().jobMode, (int) ProcessingMode::TempoFirst);
        }
    }

    void testProgressOfSeveral()
    {
        beginTest ("the processing page shows the progress of the file that it names, and of no other");
        WindowFixture f;
        installStandInModel();
        const auto song = f.addSong ("song.wav", 1.0);
        const auto& processing = f.page<ProcessingPage>();
        const auto shown = [&] { return processing.inputFile.getFileName() + " " + processing.getPercentText() + " " + processing.statusText; };

        for (const auto& songs : { std::vector { song }, std::vector { song, song } })
        {
            f.drop (InitialPage::FullSong, songs);
            f.page<WavePreviewPage>().onExportSelection (f.folder.getChildFile ("gone.wav"));
            expect (f.waitForPage (RootComponent::wavePreviewPage));
            expectEquals (shown(), juce::String ("gone.wav 0% Input file not found"));
            f.root->switchTo (RootComponent::startPage);
        }

        f.drop (InitialPage::SMode, { f.addSong ("other.wav", 1.0) });
        f.root->switchTo (RootComponent::startPage);
        f.drop (InitialPage::FullSong, { song });
        f.bus.publish ("smode.separation.progress", 42);
        f.bus.publish ("smode.separation.message", "Separating");
        f.bus.publish ("processing.progress", makePayload ({ { "pct", 42 }, { "msg", "Slicing" } }));
        expectEquals (shown(), juce::String ("song.wav 0% Initializing..."));
    }

    void testBatchSeparation()
    {
        beginTest ("a batch passes over songs that can't be separated or have no drums");
        WindowFixture f;
        installStandInModel();
        const auto broken = f.folder.getChildFile ("broken.wav");
        broken.replaceWithText ("no audio");
        juce::AudioBuffer<float> silence (2, 44100);
        silence.clear();
        const auto silent = f.folder.getChildFile ("silent.wav");
        writeWav (silent, silence, 0, 44100, 44100.0, 16, 2);
        const std::vector songs { f.addSong ("a.wav", 1.0), broken, silent, f.addSong ("c.wav", 1.0) };

        SeparationRunner runner (f.bus);
        BatchSeparation batch (runner);
        juce::StringArray course, stems;
        batch.onSongStarted = [&] (auto&, int number, int total) { course.add (juce::String (number) + "/" + juce::String (total)); };
        batch.onProgress = [&] (int percent, const juce::String& status) { course.add (juce::String (percent) + " " + status); };
        batch.onFinished = [&] (const std::vector<juce::File>& files, auto&)
        {
            for (const auto& file : files)
                stems.add (file.getFileName());
        };

        batch.start (songs);
        expect (f.waitUntil ([&] { return ! batch.isActive(); }));
        expectEquals (stems.joinIntoString (" "), juce::String ("a_Drums.wav c_Drums.wav"));
        expect (course.joinIntoString ("|").contains ("|25 Finalizing drum stem... (100%)|2/4|25 Loading and preparing audio... (0%)|26 "));
        expect (course.contains ("78 Encoding audio features... (15%)") && course.contains ("100 Finalizing drum stem... (100%)"));

        f.drop (InitialPage::FullSong, songs);
        expect (f.waitForPage (RootComponent::wavePreviewPage) && ! f.root->isBatchRunning());
        expect (f.root->boxes.size() == 1 && f.root->boxes[0].contains ("broken.wav") && f.root->boxes[0].contains ("silent.wav:\nNo drums"));
    }

    void testJobNotices()
    {
        beginTest ("shows a job's progress, and its failure once");
        WindowFixture f;
        auto& processing = f.page<ProcessingPage>();
        f.bus.publish ("processing.progress", makePayload ({ { "pct", 42 }, { "msg", "Detecting drum samples" } }));
        f.bus.publish ("processing.progress", makePayload ({ { "msg", "No percentage" } }));
        expect (processing.getPercentText() == "42%" && processing.statusText == "Detecting drum samples");

        f.page<WavePreviewPage>().onExportSelection (f.folder.getChildFile ("gone.wav"));
        expectEquals (f.root->boxes.joinIntoString ("|"), juce::String ("Processing Failed: Input file not found"));
        expect (processing.isVisible() && processing.statusText == "Input file not found");

        beginTest ("the browser shows nothing of the job before while the slices are being written");
        auto& browser = f.page<SampleBrowserPage>();
        browser.loadFolder (f.addSong ("before/slice.wav", 0.5).getParentDirectory(), true);
        expect (f.waitUntil ([&] { return ! browser.getVisibleSampleFiles().isEmpty(); }));
        f.bus.publish ("processing.viz", makePayload ({ { "type", "phase_complete" }, { "phase", "supervision" } }));
        expect (f.waitForPage (RootComponent::browserPage) && browser.getVisibleSampleFiles().isEmpty());

        beginTest ("leaves the browser again when the job fails after the search for hits");
        f.bus.publish ("processing.error", makePayload ({ { "code", "slice_failed" }, { "msg", "Disk full" } }));
        expect (processing.isVisible() && processing.statusText == "Disk full");
    }

    void testBatchProcessing()
    {
        beginTest ("a batch in which every job fails leads back to the preview");
        WindowFixture f;
        auto& preview = f.page<WavePreviewPage>();
        const auto gone = oneSliceOf (f.folder.getChildFile ("gone.wav"), "A");
        preview.onBatchExport ({});
        preview.onBatchExport ({ gone });
        expect (f.pagesShown == "0 2 1" && ! f.root->isBatchRunning());
        expect (f.root->boxes[0].startsWith ("Batch Processing Failed: Could not process any of the files."));

        beginTest ("after a failed job every slice keeps its song, also of songs with one name, whatever is asked meanwhile");
        f.root->boxes.clear();
        const auto quiet = f.addSong ("1/b.wav", 0.5, 0.25f), loud = f.addSong ("2/b.wav", 0.5);
        const auto selection = SelectionFile::prepareNew();
        loud.copyFileTo (selection);
        auto tooLong = oneSliceOf (f.addSong ("d.wav", 1.0), "D");
        tooLong.slicePoints.push_back (0.9);
        const auto sliceOfQuiet = quiet.getSiblingFile ("b_slices/slice_001_120bpm.wav");
        StoredClassifications::save ({ { { sliceOfQuiet.getFullPathName(), StoredClassifications::Sample() } }, {} });
        const FullDisk disk (150000); // enough for all but the first nine tenths of a second
        preview.onBatchExport ({ gone, oneSliceOf (quiet, "B"), oneSliceOf (loud, "B"), oneSliceOf (selection, "C"), tooLong });
        const auto refused = SelectionFile::prepareNew();
        loud.copyFileTo (refused);
        preview.onBatchExport ({ oneSliceOf (refused, "Intruder") });
        preview.onExportSelection (loud);
        expect (f.root->isBatchRunning() && f.waitForSlices() && ! f.root->isBatchRunning());

        const auto batchFolder = f.page<SampleBrowserPage>().getCurrentFolder();
        expect (batchFolder.getFileName().startsWith ("KV5_batch_"));
        expectEquals (f.slices().joinIntoString ("|"), juce::String ("B (2)_slice_001_120bpm.wav|B_slice_001_120bpm.wav|C_slice_001_120bpm.wav|D_slice_002_120bpm.wav"));
        expect (batchFolder.getChildFile ("B_slice_001_120bpm.wav").hasIdenticalContentTo (sliceOfQuiet));
        expect (StoredClassifications::load().samples.count (sliceOfQuiet.getFullPathName()) == 0, "that was a deleted slice's");
        expect (batchFolder.getChildFile ("B (2)_slice_001_120bpm.wav").hasIdenticalContentTo (loud.getSiblingFile ("b_slices/slice_001_120bpm.wav")));
        expectEquals ((int) f.page<SampleBrowserPage>().getUniqueSongNames().size(), 4);
        expectEquals (f.page<ProcessingPage>().getFileCounterText(), juce::String ("SLICING FILE 5 OF 5"));
        expect (! selection.getParentDirectory().exists() && ! refused.getParentDirectory().exists());
        expect (f.root->boxes.size() == 3 && f.root->boxes[0] == f.root->boxes[1] && f.root->boxes[2].endsWith ("A:\nInput file not found\n\nD:\nNot all samples could be written. Is the disk full?"));
    }

    void testBatchBehindSingleJob()
    {
        beginTest ("a second file is refused where it stays in view while a job runs");
        WindowFixture f;
        auto& preview = f.page<WavePreviewPage>();
        juce::WaitableEvent release;
        f.bus.subscribe ("processing.viz", [&release, isFirst = std::make_shared<bool> (true)] (auto&)
                         {
                             if (std::exchange (*isFirst, false))
                                 release.wait();
                         });

        f.page<InitialPage>().selectProcessMode (InitialPage::DrumStem);
        const auto single = f.addSong ("single.wav", 2.0);
        preview.loadFile (single);
        preview.onExportSelection (single);
        f.page<ProcessingPage>().onBack();
        preview.onExportSelection (f.addSong ("second.wav", 2.0));
        expect (preview.isVisible());
        expectEquals (f.root->boxes.joinIntoString ("|"), juce::String ("Processing Failed: Already processing - please wait"));

        beginTest ("a batch waits for a single job, and its slices until the user has seen those of the job");
        const RecordedLog log;
        preview.onBatchExport ({ oneSliceOf (f.addSong ("a.wav", 0.5), "A") });
        f.bus.publish ("processing.progress", makePayload ({ { "pct", 42 } }));
        expectEquals (f.page<ProcessingPage>().getPercentText(), juce::String ("0%"), "that was the single job's");
        release.signal();

        expect (f.waitUntil ([&] { return log.count ("Songs tracked: 1") > 0; }) && deliverPostedMessages() && f.waitForSlices());
        expect (! f.slices().isEmpty() && f.slices ("A_*").isEmpty());
        expect (! f.root->isBatchRunning() && f.root->isBatchWaiting(), "whoever quits now is asked");

        f.root->switchTo (RootComponent::startPage);
        expect (f.waitForSlices() && ! f.root->isBatchWaiting());
        expectEquals (f.slices().joinIntoString ("|"), juce::String ("A_slice_001_120bpm.wav"));
        expectEquals (f.root->boxes.size(), 1);
    }

    /** Leaves what was started in the background, as a user does who looks through a folder meanwhile. */
    static void workInBrowser (WindowFixture& f)
    {
        f.page<SampleBrowserPage>().loadFolder (f.folder.get(), true);
        f.root->switchTo (RootComponent::browserPage);
    }

    void testResultsBehindWork()
    {
        beginTest ("a song, stems and slices that are ready take nobody's page, but wait for one way home each");
        WindowFixture f;
        installStandInModel();
        const RecordedLog log;
        f.drop (InitialPage::FullSong, { f.addSong ("song.wav", 1.0) });
        f.root->switchTo (RootComponent::startPage);
        f.drop (InitialPage::SMode, { f.addSong ("other.wav", 1.0) });
        f.page<WavePreviewPage>().onExportSelection (f.addSong ("drums.wav", 1.0));
        workInBrowser (f);

        const auto haveEnded = [&] { return f.smode.stemsReady && log.count ("[MainWindow] Drum stem: ") > 0 && log.count ("[Processing] Job complete") > 0; };
        expect (f.waitUntil (haveEnded) && deliverPostedMessages());
        expect (f.page<SampleBrowserPage>().isVisible() && f.page<SampleBrowserPage>().getCurrentFolder() == f.folder.get());

        std::set<int> pages;

        for (int wayHome = 0; wayHome < 3; ++wayHome)
        {
            f.root->switchTo (RootComponent::startPage);
            expect (f.waitUntil ([&] { return ! f.page<InitialPage>().isVisible() && ! f.page<ProcessingPage>().isVisible(); }));
            pages.insert (f.root->getCurrentPage());
        }

        expect (pages == std::set<int> { RootComponent::wavePreviewPage, RootComponent::browserPage, RootComponent::sModePage });
        expect (f.root->boxes.isEmpty());
    }

    void testStemsBeforeSlices()
    {
        beginTest ("stems are shown before what ended after them, even when their song is gone");
        WindowFixture f;
        installStandInModel();
        const auto song = f.addSong ("song.wav", 1.0);
        f.drop (InitialPage::SMode, { song });
        workInBrowser (f);
        expect (f.waitUntil ([&] { return f.smode.stemsReady.load(); }) && deliverPostedMessages());
        song.deleteFile();
        f.bus.publish ("processing.result", makePayload ({ { "outputDir", f.folder.get().getFullPathName() } }));

        for (const int page : { RootComponent::sModePage, RootComponent::browserPage })
        {
            f.root->switchTo (RootComponent::startPage);
            expect (f.waitUntil ([&] { return ! f.page<InitialPage>().isVisible() && ! f.page<ProcessingPage>().isVisible(); }));
            expectEquals (f.root->getCurrentPage(), page);
        }
    }

    void testFailuresBehindWork()
    {
        beginTest ("failures wait too, and come together");
        WindowFixture f;
        const auto song = f.addSong ("song.wav", 1.0);
        f.drop (InitialPage::FullSong, { song, song });
        f.root->switchTo (RootComponent::startPage);
        f.drop (InitialPage::SMode, { song });
        workInBrowser (f);

        expect (f.waitUntil ([&] { return ! f.root->isBatchRunning() && ! f.smode.isSeparating(); }) && deliverPostedMessages());
        expect (f.page<SampleBrowserPage>().isVisible() && f.root->boxes.isEmpty());
        f.root->switchTo (RootComponent::startPage);
        expect (f.page<InitialPage>().isVisible() && f.root->boxes.size() == 2);
    }

    void testWaysToResult()
    {
        beginTest ("a song is shown at once to whoever waits for it, else after a way home, back from the tutorials or out of a file chooser");
        const auto prepareOtherFile = [] (WindowFixture& f)
        {
            f.root->switchTo (RootComponent::startPage);
            f.drop (InitialPage::DrumStem, { f.addSong ("drums.wav", 1.0) });
        };

        const auto leaveForLoadedPreview = [] (WindowFixture& f)
        {
            f.page<WavePreviewPage>().loadFile (f.addSong ("drums.wav", 1.0));
            f.page<ProcessingPage>().onBack();
        };

        const auto openLibrary = [] (WindowFixture& f)
        {
            f.page<SampleBrowserPage>().enterLibraryMode();
            f.root->switchTo (RootComponent::browserPage);
        };

        const auto openChooser = [] (WindowFixture& f)
        {
            f.root->switchTo (RootComponent::startPage);
            findWidgets<AnimatedBackdropButton> (f.page<InitialPage>()).front()->onClick();
        };

        const auto chooseOtherFile = [this] (WindowFixture& f)
        {
            f.page<InitialPage>().selectProcessMode (InitialPage::DrumStem);
            f.root->answerChooser ({ f.addSong ("drums.wav", 1.0) });
            expect (hasVisibleLabel (f.page<WavePreviewPage>(), "drums.wav"));
            f.root->switchTo (RootComponent::startPage);
        };

        const auto goTo = [] (int page)
        {
            return [page] (WindowFixture& f) { f.root->switchTo (page); };
        };

        const struct
        {
            std::function<void (WindowFixture&)> leave, comeBack;
        } users[] = {
            { leaveForLoadedPreview, {} },
            { goTo (RootComponent::wavePreviewPage), {} }, // where nothing is loaded
            { prepareOtherFile, goTo (RootComponent::startPage) },
            { openLibrary, goTo (RootComponent::startPage) },
            { goTo (RootComponent::tutorialPage), goTo (RootComponent::processingPage) },
            { openChooser, [] (WindowFixture& f) { f.root->answerChooser ({}); } },
            { openChooser, chooseOtherFile },
        };

        for (const auto& user : users)
        {
            WindowFixture f;
            installStandInModel();
            const RecordedLog log;
            f.drop (InitialPage::FullSong, { f.addSong ("song.wav", 1.0) });
            user.leave (f);
            const auto isShown = [&] { return hasVisibleLabel (f.page<WavePreviewPage>(), "song_Drums.wav") && f.page<WavePreviewPage>().isVisible(); };

            if (user.comeBack)
            {
                expect (f.waitUntil ([&] { return log.count ("[MainWindow] Drum stem: ") > 0; }) && deliverPostedMessages() && ! isShown());
                user.comeBack (f);
            }

            expect (f.waitUntil (isShown));
        }
    }

    void testSMode()
    {
        beginTest ("S-Mode takes one song, tells each failure once, and opens even after the user has gone home");
        WindowFixture f;
        const auto song = f.addSong ("song.wav", 1.0);
        f.drop (InitialPage::SMode, { song, song });
        expect (f.pagesShown == "0" && f.root->boxes[0].startsWith ("S-Mode requires a single file: "));

        for (int run = 0; run < 2; ++run)
        {
            f.drop (InitialPage::SMode, { song });
            expect (f.waitForPage (RootComponent::startPage));
        }

        expect (f.root->boxes.size() == 3 && f.root->boxes[2].startsWith ("S-Mode Failed: Could not separate stems:\n"));

        installStandInModel();
        f.drop (InitialPage::SMode, { song });
        f.root->switchTo (RootComponent::startPage);
        f.drop (InitialPage::SMode, { f.addSong ("second.wav", 1.0) });
        expect (f.page<ProcessingPage>().isVisible() && f.root->boxes[3].contains ("second.wav"));
        expect (f.waitForPage (RootComponent::sModePage));
        expectEquals (f.page<ProcessingPage>().statusText, juce::String ("Stems ready"));
    }

    void testRestore()
    {
        beginTest ("returns to the page, the folder and the stems that a host has kept");
        WindowFixture f;
        installStandInModel();
        const auto song = f.addSong ("song.wav", 1.0);
        auto& state = ServiceLocator::uiState_;
        state.restorePage = RootComponent::browserPage;
        state.restoreFolder = f.folder.get().getFullPathName();
        state.smodeSourceFile = song;

        for (const auto isPending : { false, true })
        {
            state.restorePending = isPending;
            f.bus.publish ("state.restored", {});
            expect (f.page<SampleBrowserPage>().isVisible() == isPending && ! state.restorePending);
        }

        for (const auto& stem : { song, f.folder.getChildFile ("gone.wav") })
        {
            state.restorePending = state.restoreSMode = true;
            state.smodeStemFiles = { stem };
            f.bus.publish ("state.restored", {});
            expect (f.waitForPage (RootComponent::sModePage) && f.smode.sourceFile == song);
            expectEquals ((int) f.smode.model.stems.size(), stem == song ? 1 : 4);
            f.root->switchTo (RootComponent::startPage);
        }

        beginTest ("content that is built anew finds the browser's folder again");
        f.reopen();
        expect (f.waitUntil ([&] { return f.page<SampleBrowserPage>().getCurrentFolder() == f.folder.get(); }));
        expectEquals (f.pagesShown, juce::String ("0"));
    }

    void testMissingServices()
    {
        beginTest ("a missing service is a failure like any other");
        WindowFixture f;
        ServiceRegistry none;
        const juce::ScopedValueSetter<ServiceRegistry*> noServices (ServiceLocator::registry_, &none);
        const auto song = f.addSong ("song.wav", 0.5);

        f.drop (InitialPage::SMode, { song });
        f.page<WavePreviewPage>().onExportSelection (song);
        f.page<WavePreviewPage>().onBatchExport ({ oneSliceOf (song, "A") });
        expect (f.root->boxes.size() == 3 && f.pagesShown == "0 2 1" && ! f.root->isBatchRunning());
    }
};

static WindowFlowTests windowFlowTests;

} // namespace kv5
