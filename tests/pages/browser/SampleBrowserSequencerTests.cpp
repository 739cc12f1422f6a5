#include "audio/SequencerAudioSource.h"
#include "sequencer/StepSequencerComponent.h"
#include "pages/browser/sound/OneShot.h"
#include "support/BrowserFixture.h"
#include "support/HostedProcessor.h"

namespace kv5
{
namespace
{

constexpr int barFrames = 88200; ///< At 120 BPM.
constexpr double stepFrames = barFrames / 16.0;

/** Ten milliseconds of one level. */
juce::AudioBuffer<float> pulse (float level)
{
    juce::AudioBuffer<float> audio (1, 441);
    juce::FloatVectorOperations::fill (audio.getWritePointer (0), level, audio.getNumSamples());
    return audio;
}

struct SequencerFixture : BrowserFixture
{
    StepSequencerComponent& editor() const { return *page->stepSequencer_; }

    void assign (int row, const juce::File& sample)
    {
        editor().assignChosenSample (row, sample);
        waitUntilLoaded (sample);
    }

    /** Waits until the page has been told, which is a moment after the sample is cached. */
    void waitUntilLoaded (const juce::File& sample)
    {
        struct : SamplePreviewCache::Listener
        {
            void sampleLoaded (const juce::File& file) override { loaded.push_back (file); }
            std::vector<juce::File> loaded;
        } notices;

        page->previewCache_->addListener (&notices);
        pumpMessagesUntil ([&] { return std::count (notices.loaded.begin(), notices.loaded.end(), sample) > 0; });
        page->previewCache_->removeListener (&notices);
    }

    void clickCell (int row, int step)
    {
        const auto event = mouseEventAt (editor(), editor().cellBounds (row, step).getCentre());
        editor().mouseDown (event);
        editor().mouseUp (event);
    }

    void pressSpace() { editor().keyPressed (juce::KeyPress (juce::KeyPress::spaceKey)); }

    /** Plays that many frames and tells where sounds begin, in sixteenths at 120 BPM: "0 4.5". */
    juce::String listen (int numFrames = barFrames - 100)
    {
        juce::StringArray onsets;
        auto wasSounding = false;
        peak = 0.0f;

        for (int done = 0; done < numFrames; done += 100)
        {
            const auto block = device.pump (100);
            peak = std::max (peak, block.getMagnitude (0, 0, 100));

            for (int i = 0; i < 100; ++i)
                if (const auto isSounding = std::abs (block.getSample (0, i)) > 0.01f; ! std::exchange (wasSounding, isSounding) && isSounding)
                    onsets.add (juce::String (std::round ((done + i) / stepFrames * 4.0) / 4.0).upToFirstOccurrenceOf (".0", false, false));
        }

        return onsets.joinIntoString (" ");
    }

    /** One pass from the start. */
    juce::String playOnce()
    {
        pressSpace();
        const auto onsets = listen();
        pressSpace();
        device.pump (512);
        return onsets;
    }

    float peak = 0.0f;
};

struct SampleBrowserSequencerTests : juce::UnitTest
{
    SampleBrowserSequencerTests() : UnitTest ("SampleBrowserSequencer", "pages") {}

    void expectHeard (const juce::String& onsets, const char* expected) { expectEquals (onsets, juce::String (expected)); }

    void runTest() override
    {
        testPlaying();
        testSamples();
        testPlace();
    }

    void testPlaying()
    {
        SequencerFixture browser;
        auto& editor = browser.editor();
        const auto kick = browser.addSample ("kick.wav", pulse (0.5f));

        beginTest ("a beat clicked into the playing grid is heard in the next pass, and the playhead follows");
        browser.pressSpace();
        expectHeard (browser.listen (barFrames), "");
        browser.clickCell (0, 2);
        browser.clickCell (0, 9);
        browser.assign (0, kick);
        expectHeard (browser.listen (barFrames), "2 9");

        browser.clickCell (0, 2);
        browser.clickCell (0, 5);
        browser.page->stopPreview();
        expectHeard (browser.listen (barFrames * 3 / 4 + 1000), "5 9");
        editor.timerCallback();
        expectEquals (editor.getCurrentStep(), 12);

        beginTest ("leaving the page stops it");
        browser.page->stopBackgroundWork();
        editor.timerCallback();
        expect (! editor.isPlaying());

        beginTest ("swing, the detected tempo and a solo reach the engine");
        for (auto* slider : findWidgets<juce::Slider> (editor))
            if (slider->getMaximum() == 75.0)
                slider->setValue (50.0, juce::sendNotificationSync);

        expectHeard (browser.playOnce(), "5.25 9.25");
        browser.page->setDetectedBPM (100.0);
        expectHeard (browser.playOnce(), "6.25 11");
        editor.toggleRowSolo (1);
        expectHeard (browser.playOnce(), "");

        beginTest ("a roll is previewed within one step, also before its sample is cached");
        StepData roll;
        roll.rollStyle = RollStyle::Roll;
        roll.rollCount = 4;
        editor.setTempo (120.0);
        editor.onPreviewRoll (kick, roll);
        expectHeard (browser.listen (10000), "0 0.25 0.5 0.75");

        editor.onPlayRowSample (0, browser.addSample ("new.wav", pulse (0.8f)), 0.5f, 0.5f);
        expect (pumpMessagesUntil ([&] { return browser.listen (1000).isNotEmpty(); }));
        expectWithinAbsoluteError (browser.peak, 0.4f, 0.02f);
    }

    void testSamples()
    {
        SequencerFixture browser;
        auto& editor = browser.editor();
        auto& page = *browser.page;
        const auto kick = browser.addSample ("kick.wav", pulse (0.8f)), clap = browser.addSample ("clap.wav", pulse (0.1f));
        browser.show ({ kick, clap });

        const auto renderedPeak = [&]
        {
            auto sampleRate = 0.0;
            return editor.renderPatternToAudio (sampleRate, {})->getMagnitude (0, 0, 441);
        };

        beginTest ("a row plays and exports the edit of its sample");
        browser.assign (0, kick);
        editor.setCell (0, 0, true);
        browser.playOnce();
        const auto heardBefore = browser.peak, renderedBefore = renderedPeak();

        page.updateSampleAudio (0, pulse (0.2f), kick.getFullPathName());
        browser.finishWork();
        browser.playOnce();
        expectWithinAbsoluteError (browser.peak / heardBefore, 0.25f, 0.01f);
        expectWithinAbsoluteError (renderedPeak() / renderedBefore, 0.25f, 0.01f);

        beginTest ("a row follows its sample into another folder");
        const auto moved = browser.folder.getChildFile ("Kicks/kick.wav");
        moved.getParentDirectory().createDirectory();
        page.moveSamplesToFolder ({ 0 }, moved.getParentDirectory());
        browser.finishWork();
        expect (editor.getFileForRow (0) == moved);
        expectHeard (browser.playOnce(), "0");
        expectWithinAbsoluteError (renderedPeak() / renderedBefore, 0.25f, 0.01f);

        beginTest ("samples are picked by category, and an analysed clap also stands in for a snare");
        browser.show ({ moved, clap });
        page.markings_.rememberAnalysis (clap.getFullPathName(), analysisOf ((DrumAnalyzer::DrumSubType) 6));
        page.applyClassificationOverride (0, DrumCategory::Tom, false);

        for (const auto& [category, file] : { std::pair { DrumCategory::Tom, moved }, { DrumCategory::Clap, clap }, { DrumCategory::Snare, clap },
                                              { DrumCategory::Kick, juce::File() } })
            expect (editor.onRequestSampleForCategory (category) == file);

        beginTest ("a loop is never picked, whatever the classifier takes it for");
        const auto named = browser.addSample ("LOOP_1.wav", pulse (0.5f)), unnamed = browser.addSample ("break.wav", pulse (0.5f));
        browser.show ({ named, unnamed });
        page.markings_.rememberAnalysis (unnamed.getFullPathName(), analysisOf (DrumAnalyzer::DrumSubType::LongSample));
        expect (editor.onRequestSampleForCategory (DrumCategory::Other) == juce::File());

        for (const auto& loop : { named, unnamed })
            page.markings_.rememberLearned (loop.getFullPathName(), LearnedCategory { DrumCategory::Snare, 0.9f, true });

        expect (editor.onRequestSampleForCategory (DrumCategory::Snare) == juce::File());
        browser.show ({ moved, clap });

        beginTest ("a listed sample is edited with its index, any other as a plain file");
        juce::var request;
        juce::File opened;
        Subscriptions subscriptions;
        subscriptions.add (browser.bus, "wave_editor.open", [&] (const juce::var& payload) { request = payload; });
        page.onOpenInEditor = [&] (const juce::File& file) { opened = file; };
        editor.onEditInWaveEditor (clap);
        editor.onEditInWaveEditor (kick);
        expect ((int) request["index"] == 1 && request["file"] == clap.getFullPathName() && opened == kick);
        browser.finishWork();
    }

    void testPlace()
    {
        SequencerFixture browser;

        beginTest ("the editor stands under the grid, or in its place");
        expect (browser.editor().getBounds() == juce::Rectangle (16, 518, 1168, 112));
        browser.editor().setExpanded (true);
        expect (browser.editor().getHeight() > 600 && ! browser.page->gridViewport_.isVisible());

        beginTest ("an enlarged editor makes way for new samples, for the library and on the way back");
        const auto isGridShown = [&] { return browser.page->gridViewport_.isVisible() && browser.editor().getHeight() == 112; };
        expect (browser.load() && isGridShown());

        for (const auto comeIn : { &SampleBrowserPage::toggleLibraryMode, &SampleBrowserPage::enterLibraryMode, &SampleBrowserPage::toggleLibraryMode })
        {
            browser.editor().setExpanded (true);
            (*browser.page.*comeIn)();
            expect (isGridShown());
        }

        beginTest ("a host's project brings the beat back, ready to play");
        HostedProcessor processor;
        AppState state (processor);
        const juce::ScopedValueSetter inHost (ServiceLocator::appState_, &state);
        const auto kick = browser.addSample ("kick.wav", pulse (0.5f));

        browser.reopen();
        browser.assign (2, kick);
        browser.editor().setCell (2, 6, true);
        juce::MemoryBlock project;
        state.serialize (project);

        browser.reopen();
        state.deserialize (project.getData(), (int) project.getSize());
        browser.waitUntilLoaded (kick);
        expectHeard (browser.playOnce(), "6");
        browser.page.reset();
    }
};

SampleBrowserSequencerTests sampleBrowserSequencerTests;

} // namespace
} // namespace kv5
