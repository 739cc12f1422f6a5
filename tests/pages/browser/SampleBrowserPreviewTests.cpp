#include "audio/PluginPreviewService.h"
#include "support/BrowserFixture.h"
#include "support/RecordedLog.h"

namespace kv5
{

struct SampleBrowserPreviewTests : juce::UnitTest
{
    SampleBrowserPreviewTests() : UnitTest ("SampleBrowserPreview", "pages") {}

    static juce::AudioBuffer<float> steady (float level, int numFrames = 2000)
    {
        juce::AudioBuffer<float> audio (1, numFrames);
        std::fill_n (audio.getWritePointer (0), numFrames, level);
        return audio;
    }

    /** Lists two samples, of the levels 0.5 and 0.25, and waits until they are cached. */
    struct Fixture : BrowserFixture
    {
        Fixture()
        {
            show ({ loud, soft });
            pumpMessagesUntil ([this] { return page->previewCache_->isCached (loud) && page->previewCache_->isCached (soft); });
        }

        /** The level at the end of that many frames. */
        float listen (int numFrames = 256)
        {
            const auto output = device.pump (numFrames);
            return std::round (output.getSample (1, numFrames - 1) * 100.0f) / 100.0f;
        }

        const juce::File loud = addSample ("loud.wav", steady (0.5f)), soft = addSample ("soft.wav", steady (0.25f));
    };

    void runTest() override
    {
        testPreviews();
        testOutputs();
        testPads();
    }

    void testPreviews()
    {
        Fixture f;
        auto& page = *f.page;

        beginTest ("a preview replaces the one before; its tile follows it and then fades");
        page.playFileFromCache (f.loud);
        expectEquals (f.listen (1000), 0.5f);
        page.timerCallback();
        expectWithinAbsoluteError (f.tileOf (f.loud)->playbackProgress_, 0.5f, 0.01f);

        page.playFileFromCache (f.soft);
        expectEquals (f.listen(), 0.25f);
        expect (f.tileOf (f.soft)->isPlaying_ && f.tileOf (f.loud)->isFading_ && ! f.tileOf (f.loud)->isPlaying_);

        expectEquals (f.listen (2000), 0.0f);
        int numFadingTicks = 0;

        for (page.timerCallback(); f.tileOf (f.soft)->isFading_; page.timerCallback())
            ++numFadingTicks;

        expectEquals (numFadingTicks, 13);
        expect (page.sound_.getNumVoices() == 0 && ! page.playback_.playing);

        beginTest ("with LOOP a sample sounds until it is clicked again or the switch goes off");
        BrowserFixture::click (page.previewLoopToggle_);
        page.playFileFromCache (f.loud);
        expectEquals (f.listen (5000), 0.5f);
        page.playFileFromCache (f.loud);
        expectEquals (f.listen (512), 0.0f);

        page.playFileFromCache (f.loud);
        BrowserFixture::click (page.previewLoopToggle_);
        expectEquals (f.listen (2500), 0.0f);

        beginTest ("clicks faster than the device pile up neither voices nor sound");
        for (int i = 0; i < 100; ++i)
            page.playFileFromCache (f.soft);

        expectEquals (page.sound_.getNumVoices(), 32);
        expectEquals (f.listen (16), 0.25f);
        page.stopPreview();
        expectEquals (f.listen (512), 0.0f);

        beginTest ("what isn't cached is streamed and asked for");
        const auto unlisted = f.addSample ("unlisted.wav", steady (0.75f));
        page.playFileFromCache (unlisted);
        expect (pumpMessagesUntil ([&] { return f.listen() == 0.75f; }));
        expect (pumpMessagesUntil ([&] { return page.previewCache_->isCached (unlisted); }));
    }

    void testOutputs()
    {
        beginTest ("leaving the page silences it, and coming back connects it again");
        {
            Fixture f;
            f.page->playFileFromCache (f.loud);
            f.listen();
            f.page->stopBackgroundWork();
            f.page->setVisible (false);
            expectEquals (f.listen(), 0.0f);
            expect (! f.page->isTimerRunning() && ! f.tileOf (f.loud)->isPlaying_);

            f.page->setVisible (true);
            expect (f.page->isTimerRunning());
            expectEquals (f.listen(), 0.0f);
            f.page->playFileFromCache (f.loud);
            expectEquals (f.listen(), 0.5f);
        }

        beginTest ("in a plug-in host previews join the host's mixer, and DAW follows its tempo while it is on");
        {
            const RecordedLog log;
            PluginPreviewService host;
            const juce::ScopedValueSetter inHost (ServiceLocator::pluginPreviewService_, &host);
            host.mixer.prepareToPlay (256, 44100.0);

            Fixture f;
            f.page->playFileFromCache (f.loud);
            juce::AudioBuffer<float> output (2, 256);
            host.mixer.getNextAudioBlock (juce::AudioSourceChannelInfo (output));
            expectWithinAbsoluteError (output.getSample (0, 255), 0.5f, 0.001f);
            expectEquals (f.listen(), 0.0f);

            f.bus.subscribe ("host.tempo.request", [&] (const juce::var&) { f.bus.publish ("host.tempo", 97.0); });
            BrowserFixture::click (f.page->dawSyncToggle_);
            f.bus.publish ("host.tempo", 0.0);
            BrowserFixture::click (f.page->dawSyncToggle_);
            f.bus.publish ("host.tempo", 140.0);
            expect (log.count ("Setting detected BPM: 97.0") == 1 && log.count ("Setting detected BPM") == 1);
        }
    }

    void testPads()
    {
        Fixture f;
        auto& page = *f.page;
        auto &first = *page.grid_.getTiles()[0], &second = *page.grid_.getTiles()[1];
        const auto pad = [&f] (const char* topic, int index, double seconds = 100.0)
        {
            f.bus.publish (topic, makePayload ({ { "padIndex", index }, { "duration", seconds } }));
        };

        beginTest ("a pad lights its tile until it is stopped, replaced or over");
        pad ("midi.pad.triggered", 0);
        pad ("midi.pad.triggered", 2);
        pad ("midi.pad.triggered", -1);
        pad ("midi.pad.stopped", 1);
        expect (first.isPlaying_ && ! second.isPlaying_);
        pad ("midi.pad.triggered", 1);
        expect (first.isFading_ && second.isPlaying_);
        pad ("midi.pad.stopped", 1);
        expect (second.isFading_ && ! second.isPlaying_);
        pad ("midi.pad.triggered", 0, 0.0);
        page.timerCallback();
        expect (first.isFading_ && ! first.isPlaying_);

        beginTest ("a locked note lights the tile of its own sample");
        f.midi.lockSampleToNote (48, second.file_);
        pad ("midi.pad.triggered", 0);
        expect (second.isPlaying_ && ! first.isPlaying_);
        page.unlockMidiKey (second.file_);
        expect (f.midi.noteForSample (first.file_) == 48 && f.midi.noteForSample (second.file_) == 49);

        beginTest ("a key plays in either letter case, and again after it was let go");
        int numNotes = 0;
        const auto counter = f.bus.subscribe ("midi.pad.triggered", [&numNotes] (const juce::var&) { ++numNotes; });
        expect (page.keyPressed (juce::KeyPress ('z')) && page.keyPressed (juce::KeyPress ('Z')) && ! page.keyPressed (juce::KeyPress ('k')));
        page.keyStateChanged (false); // a repeat, as X11 reports it
        page.keyPressed (juce::KeyPress ('z'));
        page.focusLost (juce::Component::focusChangedDirectly);
        page.keyPressed (juce::KeyPress ('z'));
        page.setVisible (false);
        page.keyPressed (juce::KeyPress ('Z'));
        deliverPostedMessages();
        expectEquals (numNotes, 3);
        f.bus.unsubscribe ("midi.pad.triggered", counter);

        beginTest ("coming back to the page shows how the sampler was switched elsewhere");
        page.setVisible (false);
        f.midi.mono = true;
        page.setVisible (true);
        expect (findButton (page, "MONO").isVisible());
    }
};

static SampleBrowserPreviewTests sampleBrowserPreviewTests;

} // namespace kv5
