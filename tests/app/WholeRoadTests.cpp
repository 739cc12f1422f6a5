#include "classification/ml/DrumMLClassifier.h"
#include "editor/MainComponent.h"
#include "pages/browser/tiles/SampleTile.h"
#include "sequencer/StepSequencerComponent.h"
#include "support/DrumStem.h"
#include "support/WindowFixture.h"

namespace kv5
{

/** From a file dropped on the window to its slices in the browser, by the buttons that a user presses. */
struct WholeRoadTests : juce::UnitTest
{
    WholeRoadTests() : UnitTest ("WholeRoad", "app") {}

    void runTest() override
    {
        testSong();
        testLoopByGrid();
        testSeveralSongs();
        testSilence();
    }

    /** As soon as the wave preview page lets it be pressed. */
    void press (WindowFixture& f, const juce::StringArray& texts)
    {
        for (const auto& text : texts)
        {
            juce::Button* button = nullptr;

            const auto isOffered = [&]
            {
                for (auto* candidate : findWidgets<juce::Button> (f.page<WavePreviewPage>()))
                    if (candidate->getButtonText() == text && candidate->isVisible() && candidate->isEnabled())
                        button = candidate;

                return button != nullptr;
            };

            expect (f.waitUntil (isOffered), text);

            if (button != nullptr)
                button->triggerClick();

            deliverPostedMessages();
        }
    }

    void expectAnalysis (WindowFixture& f)
    {
        expect (f.waitForPage (RootComponent::wavePreviewPage));
        expect (f.waitUntil ([&] { return hasVisibleLabel (f.page<WavePreviewPage>(), "128.0 BPM, 2 loops"); }));
    }

    /** Waits for the analysis to colour the loops of the first page white, and nothing else. */
    void expectWhiteLoops (WindowFixture& f)
    {
        const auto isWhite = [] (auto* tile) { return tile->waveformColour_ == juce::Colours::white; };
        const auto isRight = [&] (auto* tile) { return tile->file_.getFileName().contains ("LOOP_0") == isWhite (tile); };

        expect (f.waitUntil ([&]
                             {
                                 const auto tiles = findWidgets<SampleBrowserPage::Tile> (f.page<SampleBrowserPage>());
                                 return std::any_of (tiles.begin(), tiles.end(), isWhite) && std::all_of (tiles.begin(), tiles.end(), isRight);
                             }));
    }

    void testSong()
    {
        beginTest ("a song is separated and cut into its loops and hits, which sound when they are clicked");
        WindowFixture f;
        installStandInModel();
        f.drop (InitialPage::FullSong, { f.addSong ("song.wav") });
        expectAnalysis (f);
        expectEquals (f.page<ProcessingPage>().statusText, juce::String ("Separation complete"));
        press (f, { "Continue", "Continue", "Continue", "PROCESS" });
        expect (f.waitForSlices() && f.root->boxes.isEmpty());
        expectEquals (f.pagesShown, juce::String ("0 2 1 2 3"));

        auto& browser = f.page<SampleBrowserPage>();
        expectWithinAbsoluteError (findWidgets<StepSequencerComponent> (browser).front()->getTempo(), 128.0, 0.1);
        expectEquals (f.slices ("LOOP*").joinIntoString (" "), juce::String ("LOOP_001_4bar_128.0bpm.wav LOOP_002_4bar_128.0bpm.wav"));
        expect (! f.slices ("sample_*").isEmpty());

        for (const auto& name : f.slices ("LOOP*"))
            expectWithinAbsoluteError (readWholeFile (browser.getCurrentFolder().getChildFile (name))->buffer.getNumSamples(), 330750, 60);

        expectWhiteLoops (f);
        expectEquals (f.device.pump (512).getMagnitude (0, 512), 0.0f);

        // Not just any tile: the slice before the first hit is silent.
        const auto tiles = findWidgets<SampleBrowserPage::Tile> (browser);
        const auto loop = std::find_if (tiles.begin(), tiles.end(), [] (auto* tile) { return tile->file_.getFileName().startsWith ("LOOP"); });

        if (loop != tiles.end())
            (*loop)->onPlay_();

        expect (f.waitUntil ([&] { return f.device.pump (512).getMagnitude (0, 512) > 0.01f; }));
    }

    void testLoopByGrid()
    {
        beginTest ("a drum stem is cut at every beat but where the drums rest, into a folder beside it, and the slices lie on the pads");
        WindowFixture f;
        const auto slice = f.folder.getChildFile ("drums_slices/slice_002_128bpm.wav");
        const auto edits = kv4juce::MainComponent::getEditSessionFile (slice.getFullPathName());
        const auto isClassified = [&] { return StoredClassifications::load().samples.count (slice.getFullPathName()) > 0; };
        const auto workOnSlice = [&]
        {
            edits.create();
            StoredClassifications::save ({ { { slice.getFullPathName(), StoredClassifications::Sample() } }, {} });
            ml::DrumMLClassifier::getInstance().recordCorrection (ml::DrumFeatures(), DrumCategory::Snare, slice.getFullPathName());
        };

        workOnSlice();
        const auto stem = f.folder.getChildFile ("drums.wav");
        const auto drums = DrumStem { "xxxxxxxx---", 128.0 }.render();
        writeWav (stem, drums, 0, drums.getNumSamples(), signals::sampleRate, 16, 1);
        f.drop (InitialPage::DrumStem, { stem });
        expectAnalysis (f);
        press (f, { "Continue", "Continue", "Continue", "MANUAL" });
        expect (hasVisibleLabel (f.page<WavePreviewPage>(), "You get 33 slices and 2 loops. Silence is left out."));
        press (f, { "PROCESS" });
        expect (f.waitForSlices() && f.root->boxes.isEmpty());
        expectEquals (f.pagesShown, juce::String ("0 1 2 3"));

        auto& browser = f.page<SampleBrowserPage>();
        expect (browser.getCurrentFolder() == f.folder.getChildFile ("drums_slices"));
        expectEquals (f.slices ("LOOP_*").size(), 2);
        expectEquals (f.slices ("slice_*").size(), 33);
        expect (hasVisibleLabel (browser, "Batch 1 of 2"));

        const auto pads = f.midi.getOccupiedSlotsMeta();
        expect (! pads.empty() && pads.front().note == 48 && pads.front().file == browser.getVisibleSampleFiles()[0]);

        beginTest ("new slices have nothing of deleted ones of their names, and keep what they are given. What those taught stays");
        expect (slice.existsAsFile() && ! edits.exists() && ! isClassified());
        expect (f.waitUntil ([&]
                             {
                                 workOnSlice();
                                 return ml::DrumMLClassifier::getInstance().getTrainingSampleCount() == 2;
                             }));
        f.reopen();
        f.page<SampleBrowserPage>().loadFolder (slice.getParentDirectory(), true);
        expect (f.waitUntil ([&] { return ! f.page<SampleBrowserPage>().getVisibleSampleFiles().isEmpty(); }));
        expect (edits.exists() && isClassified());
    }

    void testSeveralSongs()
    {
        beginTest ("several songs end in one folder, and only there");
        const auto countJobFolders = [] { return juce::File::getSpecialLocation (juce::File::tempDirectory).getNumberOfChildFiles (juce::File::findDirectories, "korvane_*"); };
        const auto numJobFolders = countJobFolders();
        WindowFixture f;
        installStandInModel();
        f.drop (InitialPage::FullSong, { f.addSong ("a.wav", 8.0), f.addSong ("loop_b.wav", 8.0) });
        expect (f.waitForPage (RootComponent::wavePreviewPage));
        press (f, { "Continue", "Continue", "Continue", "PROCESS ALL" });
        expect (f.waitForSlices() && f.root->boxes.isEmpty());
        expectEquals (f.pagesShown, juce::String ("0 2 1 2 3"));

        for (const juce::String song : { "a_Drums_", "loop_b_Drums_" })
            expect (! f.slices (song + "LOOP_*").isEmpty() && ! f.slices (song + "sample_*").isEmpty(), song);

        expectWhiteLoops (f);
        expectEquals (countJobFolders(), numJobFolders);
    }

    void testSilence()
    {
        beginTest ("the browser says why it shows nothing of a file that is too quiet");
        WindowFixture f;
        f.drop (InitialPage::DrumStem, { f.addSong ("quiet.wav", 2.0, 0.0005f) });
        press (f, { "Continue", "Continue", "Continue", "MANUAL", "PROCESS" });
        expect (f.waitUntil ([&] { return hasVisibleLabel (f.page<SampleBrowserPage>(), "Nothing to show: all samples here are silent"); }));
    }
};

static WholeRoadTests wholeRoadTests;

} // namespace kv5
