#include "analysis/BeatAnalysisService.h"
#include "analysis/TempoCache.h"
#include "audio/AudioDeviceService.h"
#include "audio/AudioFormats.h"
#include "audio/PluginPreviewService.h"
#include "core/ServiceLocator.h"
#include "pages/wavepreview/WavePreviewPage.h"
#include "support/DrumStem.h"
#include "support/FakeAudioDevice.h"
#include "support/FullDisk.h"
#include "support/MessageLoop.h"
#include "support/RecordedLog.h"
#include "support/Signals.h"
#include "support/TemporaryFolder.h"
#include "support/Widgets.h"

namespace
{
using namespace kv5;

struct QuietPage : WavePreviewPage
{
    void showWarning (const juce::String& title, const juce::String& text) override { warnings.add (title + ": " + text); }
    juce::StringArray warnings;
};

/** The page with a sound card and the tempo detection behind it, and a song of 128 BPM. */
struct Bench
{
    Bench()
    {
        ServiceLocator::registry_ = &registry;
        auto audio = std::make_unique<AudioDeviceService>();
        audio->getDeviceManager().addAudioDeviceType (std::unique_ptr<juce::AudioIODeviceType> (&device));
        registry.registerService ("audio", std::move (audio));
        registry.registerService ("beatAnalysis", std::make_unique<BeatAnalysisService> (bus));
        registry.initialiseAll();

        const auto beats = signals::beats128();
        writeWav (song, beats, 0, beats.getNumSamples(), signals::sampleRate, 16, 1);
        reopen();
    }

    ~Bench()
    {
        page.reset();
        registry.shutdownAll();
        ServiceLocator::registry_ = nullptr;
        TooltipOverlay::getSettingsFile().deleteFile();

        for (const auto& exported : listExports())
            exported.deleteRecursively();
    }

    static juce::Array<juce::File> listExports()
    {
        return juce::File::getSpecialLocation (juce::File::tempDirectory).findChildFiles (juce::File::findDirectories, false, "kv5_selection_*");
    }

    void reopen()
    {
        page = std::make_unique<QuietPage>();
        page->setSize (1092, 742);
        page->setVisible (true);
    }

    bool waitFor (const juce::String& status) { return pumpMessagesUntil ([&] { return page->getStatusText() == status; }, 60000); }

    bool load()
    {
        page->loadFile (song);
        return waitFor ("128.0 BPM, 2 loops");
    }

    void click (std::initializer_list<const char*> texts)
    {
        for (const auto* text : texts)
        {
            findButton (*page, text).triggerClick();
            deliverPostedMessages();
        }
    }

    juce::Slider& slider (const juce::String& title)
    {
        for (auto* found : findWidgets<juce::Slider> (*page))
            if (found->getTitle() == title)
                return *found;

        throw std::logic_error ("No such slider");
    }

    template <class Widget>
    Widget& the() { return *findWidgets<Widget> (*page).front(); }

    void drag (double fromSeconds, double toSeconds, int button = juce::ModifierKeys::leftButtonModifier)
    {
        auto& overlay = the<BeatGridOverlay>();
        const auto at = [&] (double time) { return mouseEventAt (overlay, {}, button).withNewPosition (juce::Point (overlay.getTimeline().toX (time), 100.0f)); };
        const auto from = at (fromSeconds), to = at (toSeconds);

        overlay.mouseDown (from);
        overlay.mouseDrag (to);
        overlay.mouseUp (to);
    }

    /** The peak of what the device plays next. */
    float listen (double seconds)
    {
        auto peak = 0.0f;

        for (int block = 0; block < seconds * device.sampleRate / 256; ++block)
            peak = std::max (peak, device.pump (256).getMagnitude (0, 256));

        return peak;
    }

    const TemporaryFolder folder;
    const juce::File song = folder.getChildFile ("Song.wav");
    EventBus bus;
    ServiceRegistry registry;
    FakeDeviceType& device = *new FakeDeviceType ({ "Speakers" });
    std::unique_ptr<QuietPage> page;
};

/** A slider's steps are rounded differently where the processor fuses multiply and add. */
bool standsAt (const juce::Slider& slider, double value)
{
    return std::abs (slider.getValue() - value) < 1.0e-9;
}

struct WavePreviewPageTests : juce::UnitTest
{
    WavePreviewPageTests() : UnitTest ("WavePreviewPage", "pages") {}

    void runTest() override
    {
        testOpening();
        testExport();
        testTempoAndSlices();
        testPlayedSong();
        testPlayback();
        testPresets();
        testBatch();
        testFailures();
        testGuide();
        testLifetimes();
        TempoCache::getCacheDirectory().deleteRecursively();
    }

    void expectLoops (const BeatGridInfo& grid, const std::vector<juce::Range<double>>& expected)
    {
        expectEquals (grid.loops.size(), expected.size());

        for (size_t i = 0; i < std::min (grid.loops.size(), expected.size()); ++i)
        {
            expectWithinAbsoluteError (grid.loops[i].startTime, expected[i].getStart(), 0.005);
            expectWithinAbsoluteError (grid.loops[i].endTime, expected[i].getEnd(), 0.005);
        }
    }

    void testOpening()
    {
        beginTest ("a song has the same grid and loops when its tempo is remembered, and unedited it is handed over itself");
        TempoCache::getCacheDirectory().deleteRecursively();
        const RecordedLog log;
        Bench bench;

        for (const auto* lookUp : { "cache MISS", "cache HIT" })
        {
            expect (bench.load());
            expectEquals (log.count (lookUp), 1);
            expectWithinAbsoluteError (bench.page->getBeatGrid().downbeatTime, 0.1, 0.005);
            expectLoops (bench.page->getBeatGrid(), { { 0.1, 7.6 }, { 7.6, 15.1 } });
        }

        juce::File exported;
        bench.page->onExportSelection = [&] (const juce::File& file) { exported = file; };
        bench.click ({ "Continue", "Continue", "Continue", "MANUAL", "PROCESS" });
        expect (pumpMessagesUntil ([&] { return exported == bench.song; }));
        expectEquals ((int) bench.page->getActiveSlicePoints().size(), 43);

        beginTest ("one that another program has changed since is loaded again, not cut where the old one was; the choices stay");
        exported = juce::File();
        writeWav (bench.song, signals::beats128(), 0, 8 * 44100, signals::sampleRate, 16, 1);
        bench.click ({ "PROCESS" });
        expect (bench.waitFor ("128.0 BPM, 1 loop") && exported == juce::File());
        expectEquals (bench.page->warnings.joinIntoString ("|"), juce::String ("Loaded Again: Another program has changed Song.wav."));
        bench.click ({ "PROCESS" });
        expect (pumpMessagesUntil ([&] { return exported == bench.song; }) && ! bench.page->isAutoSliceMode());

        beginTest ("the default tempo of a file too short to have one is not shown as detected");
        const auto kick = signals::kick();
        writeWav (bench.song, kick, 0, kick.getNumSamples(), signals::sampleRate, 16, 1);
        bench.page->loadFile (bench.song);
        expect (bench.waitFor ("120.0 BPM, 0 loops"));
        expect (hasVisibleLabel (*bench.page, "No tempo was found. Type it, or tap along with TAP."));
    }

    void testExport()
    {
        beginTest ("a selection at double speed is rendered, and its grid is at that speed only during the hand-over");
        Bench bench;
        auto& page = *bench.page;
        expect (bench.load());

        juce::File exported;
        BeatGridInfo grid;

        page.onExportSelection = [&] (const juce::File& file)
        {
            exported = file;
            grid = page.getBeatGrid();
        };

        bench.drag (7.58, 0.13); // The pointer misses both bar lines.
        bench.slider ("SPEED").setValue (2.0, juce::sendNotificationSync);
        bench.click ({ "Continue", "Continue", "Continue", "MANUAL", "PROCESS" });
        expect (pumpMessagesUntil ([&] { return exported.exists(); }));

        const auto reader = openAudioFile (exported);
        expectEquals (exported.getFileName(), juce::String ("kv5_selection.wav"));
        expect (reader != nullptr && reader->bitsPerSample == 16 && std::abs (reader->lengthInSamples - 165375) <= 2);

        const auto points = page.getActiveSlicePoints();
        expectEquals ((int) points.size(), 16);

        for (size_t i = 0; i < points.size(); ++i)
            expectWithinAbsoluteError ((points[i] - page.getLockedSelectionStart()) / page.getSpeed(), (double) i * 0.234375, 0.0005);

        expectWithinAbsoluteError (grid.bpmResult.bpm, 256.0f, 0.1f);
        expectLoops (grid, { { 0.1, 3.85 } });
        expectEquals (page.getStatusText(), juce::String ("128.0 BPM, 1 loop"));
        expectLoops (page.getBeatGrid(), { { 0.1, 7.6 } });
    }

    void testTempoAndSlices()
    {
        beginTest ("the loops follow tempo and grid, also into an export that doesn't wait for them");
        Bench bench;
        auto& page = *bench.page;
        expect (bench.load());

        bench.the<TempoPanel>().onTappedTempo (128.9);
        bench.click ({ "3 SLICE", "Continue", "Double" });
        expect (page.getStep() == PreparationStep::tempo);
        expect (bench.waitFor ("256.0 BPM, 5 loops"), "a tapped tempo is fitted to the hits, whatever is pressed next");

        bench.click ({ "Best 128.0", "LOCK", "Half", "3" });
        bench.drag (5.0, 6.0);
        bench.click ({ "LOCK", "ZOOM" });
        bench.drag (1.0, 1.478); // nearly a beat

        BeatGridInfo grid;
        page.onExportSelection = [&] (const juce::File&) { grid = page.getBeatGrid(); };
        bench.click ({ "ZOOM", "Continue", "Continue", "PROCESS" });
        expect (pumpMessagesUntil ([&] { return ! grid.loops.empty(); }));
        expectLoops (grid, { { 0.567, 8.067 }, { 8.067, 15.567 } });

        beginTest ("the mouse moves and erases loops, which stay so when nothing but the step is changed");
        bench.drag (8.1, 9.96);
        bench.drag (2.0, 3.0, juce::ModifierKeys::rightButtonModifier);
        bench.click ({ "1 LENGTH", "Continue" });
        expectLoops (page.getBeatGrid(), { { 9.942, 15.567 } });
    }

    void testPlayedSong()
    {
        const DrumStem played { "--" + juce::String::repeatedString ("x", 30), 117.0, 0.0, 0.015 };
        const auto part = played.getBars (14, 18);
        const auto isPart = [&] (const BeatGridInfo& grid)
        { return grid.loops.size() == 1 && std::abs (grid.loops[0].startTime - part.getStart()) < 0.01 && std::abs (grid.loops[0].endTime - part.getEnd()) < 0.015; };

        Bench bench;
        auto& page = *bench.page;
        const auto audio = played.render();
        writeWav (bench.song, audio, 0, audio.getNumSamples(), signals::sampleRate, 16, 1);

        const auto selectPart = [&]
        {
            expect (pumpMessagesUntil ([&] { return page.getStatusText().contains ("BPM"); }, 60000));
            bench.drag (part.getStart() - 0.1, part.getEnd() + 0.1);
        };

        beginTest ("Continue fits the grid to the selected part");
        page.loadFile (bench.song);
        selectPart();
        bench.click ({ "Continue" });
        expect (pumpMessagesUntil ([&] { return isPart (page.getBeatGrid()); }));

        beginTest ("the number in the box is taken as it is when it is typed, but not when the box is only opened or left by Escape");
        const auto fitted = page.getBeatGrid().bpmResult.bpm;
        auto& box = *findWidgets<juce::Label> (bench.slider ("BPM")).front();
        const auto shownText = box.getText();

        for (const auto& [typed, key] : { std::pair (juce::String(), juce::KeyPress::returnKey), { "90", juce::KeyPress::escapeKey }, { shownText, juce::KeyPress::returnKey } })
        {
            expectEquals (page.getBeatGrid().bpmResult.bpm, fitted);
            box.showEditor();

            // Without a window the box has no focus, and would take that for the end of the typing.
            juce::Component dialog;
            dialog.enterModalState (false);

            if (typed.isNotEmpty())
                box.getCurrentTextEditor()->insertTextAtCaret (typed);

            box.getCurrentTextEditor()->keyPressed (juce::KeyPress (key));
            expect (pumpMessagesUntil ([&] { return ! box.isBeingEdited(); }));
        }

        expect (page.getBeatGrid().bpmResult.bpm == shownText.getFloatValue() && fitted != shownText.getFloatValue());

        beginTest ("in a batch, so is the part of a file that is no longer shown");
        std::vector<BatchExportItem> items;
        page.onBatchExport = [&] (const auto& exported) { items = exported; };
        page.loadMultipleFiles ({ bench.song, bench.song });
        selectPart();
        bench.click ({ ">", "Continue", "Continue", "Continue" });
        expect (pumpMessagesUntil ([&] { return findButton (page, "PROCESS ALL").isEnabled(); }, 60000));
        bench.click ({ "PROCESS ALL" });
        expect (pumpMessagesUntil ([&] { return items.size() == 2; }) && isPart (items[0].beatGrid));
    }

    void testPlayback()
    {
        beginTest ("the selection loops, the dynamics are heard from their step on, and a hidden page is silent");
        Bench bench;
        expect (bench.load());

        bench.drag (0.1, 0.5);
        bench.click ({ "PLAY" });
        expectGreaterThan (bench.listen (0.1), 0.1f);
        bench.listen (1.0);
        expectGreaterThan (bench.listen (0.4), 0.1f);

        bench.click ({ "Continue", "Continue", "GATE" });
        bench.slider ("GATE threshold").setValue (0.0, juce::sendNotificationSync);
        expectEquals (bench.listen (0.5), 0.0f);
        bench.click ({ "2 TEMPO" });
        expectGreaterThan (bench.listen (0.5), 0.1f);

        bench.click ({ "STOP" });
        bench.listen (0.005);
        expectEquals (bench.listen (0.5), 0.0f);

        bench.click ({ "PLAY" });
        bench.page->setVisible (false);
        expectEquals (bench.listen (0.5), 0.0f);

        beginTest ("a clicked slice is heard once");
        bench.page->setVisible (true);
        expect (bench.load());
        bench.click ({ "Continue", "Continue", "Continue", "MANUAL" });
        const auto& playButton = findButton (*bench.page, "PLAY");
        bench.drag (5.0, 5.0);
        expectGreaterThan (bench.listen (0.02), 0.1f);
        bench.listen (0.3);
        expectLessThan (bench.listen (1.0), 0.02f);
        expect (pumpMessagesUntil ([&] { return playButton.getButtonText() == "PLAY"; }));

        beginTest ("in a plug-in host the page plays into the host's mixer, until it is hidden");
        PluginPreviewService host;
        const juce::ScopedValueSetter inHost (ServiceLocator::pluginPreviewService_, &host);
        host.mixer.prepareToPlay (256, 44100.0);
        bench.click ({ "PLAY" });

        for (const auto isVisible : { true, false })
        {
            bench.page->setVisible (isVisible);
            juce::AudioBuffer<float> heard (2, 100 * 256);

            for (int start = 0; start < heard.getNumSamples(); start += 256)
                host.mixer.getNextAudioBlock ({ &heard, start, 256 });

            expect ((heard.getMagnitude (0, heard.getNumSamples()) > 0.1f) == isVisible);
            expectEquals (bench.listen (0.1), 0.0f);
        }
    }

    void testPresets()
    {
        beginTest ("presets are applied, saved and reset");
        Bench bench;
        expect (bench.load());
        auto& box = bench.the<juce::ComboBox>();
        auto& threshold = bench.slider ("GATE threshold");
        expectEquals (box.getText(), juce::String ("Default"));

        box.setText ("Gate Only", juce::sendNotificationSync);
        expect (findButton (*bench.page, "GATE").getToggleState() && standsAt (threshold, -24.0));

        threshold.setValue (-30.0, juce::sendNotificationSync);
        bench.the<DynamicsPanel>().savePreset ("Default");
        expectEquals (bench.page->warnings.size(), 1);
        bench.the<DynamicsPanel>().savePreset ("Mine");
        expectEquals (box.getSelectedId(), 7);

        bench.click ({ "Reset" });
        expect (standsAt (threshold, -40.0));
        box.setText ("Mine", juce::sendNotificationSync);
        expect (standsAt (threshold, -30.0));
        ProcessingPresetManager().deleteUserPreset ("Mine");
    }

    void testBatch()
    {
        beginTest ("a batch keeps each file's settings, renders only what it must and names what it leaves out");
        Bench bench;
        auto& page = *bench.page;
        const auto other = bench.folder.getChildFile ("Other.wav");
        bench.song.copyFileTo (other);

        std::vector<BatchExportItem> items;
        page.onBatchExport = [&] (const auto& exported) { items.insert (items.end(), exported.begin(), exported.end()); };
        page.loadMultipleFiles ({ bench.song, bench.folder.getChildFile ("Gone.wav"), other });
        page.loadMultipleFiles ({});
        expect (! findButton (page, "PROCESS ALL").isEnabled());
        expect (bench.waitFor ("128.0 BPM, 2 loops"));

        bench.drag (0.1, 7.6);
        bench.slider ("SPEED").setValue (2.0, juce::sendNotificationSync);
        bench.click ({ "Continue", "Continue", "Continue", "MANUAL", "1 bar", ">", ">" });
        expect (hasVisibleLabel (page, "File 3 of 3") && page.isAutoSliceMode() && standsAt (bench.slider ("SPEED"), 1.0));
        bench.click ({ "<", "<" });
        expect (! page.isAutoSliceMode() && standsAt (bench.slider ("SPEED"), 2.0));

        expect (pumpMessagesUntil ([&] { return findButton (page, "PROCESS ALL").isEnabled(); }, 60000));
        bench.click ({ "PROCESS ALL" });
        expect (pumpMessagesUntil ([&] { return ! items.empty(); }));
        expectEquals (page.warnings.joinIntoString ("|"), juce::String ("Files Left Out: Could not open Gone.wav"));
        expectEquals ((int) items.size(), 2);

        expect (items.at (0).songName == "Song" && items.at (0).jobMode == 4 && items.at (0).slicePoints.size() == 4);
        expectWithinAbsoluteError (items.at (0).slicePoints.back(), 2.8115, 0.001);
        expectWithinAbsoluteError (items.at (0).beatGrid.selectionOffset, 0.098, 0.001);
        expectLoops (items.at (0).beatGrid, { { 0.1, 3.85 } });

        expect (items.at (1).songName == "Other" && items.at (1).jobMode == 3 && items.at (1).slicePoints.empty());
        expectLoops (items.at (1).beatGrid, { { 0.1, 7.6 }, { 7.6, 15.1 } });
        expect (items.at (0).exportedFile.existsAsFile() && items.at (1).exportedFile == other && Bench::listExports().size() == 1);

        beginTest ("an unedited MANUAL file is rendered, and a batch that fails at it deletes no source");
        page.loadMultipleFiles ({ other, bench.song });
        expect (pumpMessagesUntil ([&] { return findButton (page, "PROCESS ALL").isEnabled(); }, 60000));
        bench.click ({ "Continue", "Continue", "Continue", ">" });
        expect (pumpMessagesUntil ([&] { return findButton (page, "MANUAL").isEnabled(); }));
        bench.click ({ "MANUAL" });

        const FullDisk full (100000);
        bench.click ({ "PROCESS ALL" });
        expect (pumpMessagesUntil ([&] { return page.warnings[1].startsWith ("Export Failed: The selection of Song.wav"); }));
        bench.reopen(); // waits for the export to end
        expect (other.existsAsFile() && bench.song.existsAsFile());
    }

    void testFailures()
    {
        beginTest ("an unreadable file and a full disk are reported, and the page goes on");
        Bench bench;
        auto& page = *bench.page;
        auto numExports = 0;
        page.onExportSelection = [&] (const juce::File&) { ++numExports; };

        page.loadFile (bench.folder.getChildFile ("Gone.wav"));
        expect (pumpMessagesUntil ([&] { return page.warnings[0].startsWith ("Could not open Gone.wav"); }));
        expect (! findButton (page, "Continue").isEnabled() && ! findButton (page, "PLAY").isEnabled());

        expect (bench.load());
        bench.drag (1.0, 9.0);
        bench.click ({ "Continue", "Continue", "Continue" });

        {
            const FullDisk full (100000);
            bench.click ({ "PROCESS" });
            expect (pumpMessagesUntil ([&] { return page.warnings[1].startsWith ("Export Failed"); }));
        }

        expect (numExports == 0 && Bench::listExports().isEmpty());
        bench.click ({ "PROCESS" });
        expect (pumpMessagesUntil ([&] { return numExports == 1; }));

        beginTest ("HOME resets the preview before it leaves");
        auto wasReset = false;
        page.onHome = [&] { wasReset = page.getStep() == PreparationStep::length && page.getLockedSelectionEnd() == 20.0; };
        bench.click ({ "HOME" });
        expect (wasReset);
    }

    void testGuide()
    {
        beginTest ("the guide shows each step until it was read, and remembers the language");
        Bench bench;
        const auto settings = TooltipOverlay::getSettingsFile();
        const auto showsGuide = [&] { return bench.the<TooltipOverlay>().isVisible(); };

        expect (bench.load() && showsGuide());
        bench.page->setSize (700, 600);
        expect (bench.page->getLocalBounds().contains (bench.the<TooltipOverlay>().getBounds()));
        bench.click ({ "ES", "OK" });
        expectEquals (juce::JSON::toString (juce::JSON::parse (settings), true), juce::String (R"({"seen": ["1"], "spanish": true})"));

        bench.reopen();
        expect (bench.load() && ! showsGuide());
        bench.click ({ "?" });
        expect (showsGuide());
        bench.click ({ "OK", "Continue" });
        expect (showsGuide() && hasVisibleLabel (*bench.page, "Revisa el BPM y arrastra la grilla hasta que coincida con los golpes."));

        settings.replaceWithText ("garbage");
        bench.reopen();
        expect (bench.load() && showsGuide());
        expect (hasVisibleLabel (*bench.page, "Drag over the waveform to choose the part you want, or press Select All."));
    }

    void testLifetimes()
    {
        beginTest ("the page may go at any moment of its work");
        Bench bench;

        for (int round = 0; round < 20; ++round)
        {
            if (round % 5 == 4)
                bench.page->loadMultipleFiles ({ bench.song, bench.song });
            else
                bench.page->loadFile (bench.song);

            if (round % 2 == 1)
            {
                expect (bench.waitFor ("128.0 BPM, 2 loops"));
                bench.slider ("SPEED").setValue (0.5, juce::sendNotificationSync);
                bench.click ({ "PLAY", "Continue", "Continue", "Continue", round % 5 == 4 ? "PROCESS ALL" : "PROCESS" });
            }

            if (round % 3 == 0)
                bench.click ({ "HOME" });

            bench.reopen();
            expectEquals (bench.listen (0.01), 0.0f);
        }

        expect (deliverPostedMessages());
    }
};

WavePreviewPageTests wavePreviewPageTests;
} // namespace
