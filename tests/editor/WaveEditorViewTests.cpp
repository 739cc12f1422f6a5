#include "EditorSupport.h"
#include "audio/PluginPreviewService.h"
#include "editor/WaveEditorView.h"
#include "support/FakeWindow.h"
#include "support/RealtimeGuard.h"
#include "support/WindowFixture.h"

namespace kv5
{

using namespace kv4juce;

struct WaveEditorViewTests : juce::UnitTest
{
    WaveEditorViewTests() : UnitTest ("WaveEditorView", "editor") {}

    static juce::File writeSine (const juce::File& file, double sampleRate, double seconds, int numChannels = 1)
    {
        juce::AudioBuffer<float> sine (1, (int) (seconds * sampleRate));

        for (int frame = 0; frame < sine.getNumSamples(); ++frame)
            sine.setSample (0, frame, 0.5f * (float) std::sin (juce::MathConstants<double>::twoPi * 440.0 * frame / sampleRate));

        writeWav (file, sine, 0, sine.getNumSamples(), sampleRate, 24, numChannels);
        return file;
    }

    static double measurePitch (const juce::AudioBuffer<float>& audio, double sampleRate)
    {
        int numRises = 0;

        for (int frame = 1; frame < audio.getNumSamples(); ++frame)
            numRises += audio.getSample (0, frame - 1) <= 0.0f && audio.getSample (0, frame) > 0.0f ? 1 : 0;

        return numRises * sampleRate / audio.getNumSamples();
    }

    static MainComponent& shellOf (WaveEditorView& page) { return *findWidgets<MainComponent> (page).at (0); }

    static juce::String describeRefusal (const juce::File& file)
    {
        return "Could not open " + file.getFileName() + ": it is missing, damaged or too long for the memory that is left";
    }

    static bool waitUntilItPlays (WaveEditorView& page)
    {
        return pumpMessagesUntil ([&] { return shellOf (page).isVisible() && ! shellOf (page).isRendering() && shellOf (page).getWaveformSection().getViewer().isPlaying; });
    }

    void runTest() override
    {
        const CleanEditorHome home;
        testInWindow();
        testInHost();
        testBackdrop();
    }

    void testInWindow()
    {
        beginTest ("a sample of the browser plays, is edited and comes back as a new sound, its file untouched");
        WindowFixture window;
        auto& browser = window.page<SampleBrowserPage>();
        auto& page = *findWidgets<WaveEditorView> (*window.root).at (1);
        const auto sample = writeSine (window.folder.getChildFile ("tone.wav"), 22050.0, 1.0);
        const auto original = juce::SHA256 (sample);
        const auto isSilent = [&] { return window.device.pump (4096).getMagnitude (2048, 2048) < 1.0e-4f; };

        browser.loadFolder (window.folder.get(), false);
        window.root->switchTo (RootComponent::browserPage);
        window.bus.publish ("wave_editor.open", makePayload ({ { "file", sample.getFullPathName() }, { "index", 0 } }));
        expect (window.waitForPage (RootComponent::secondEditorPage) && waitUntilItPlays (page));
        expectWithinAbsoluteError (measurePitch (window.device.pump (22050), 44100.0), 440.0, 4.0);

        auto& shell = shellOf (page);
        shell.getEffectsSection().addEffect ("bitcrusher", "Bitcrusher", {});
        shell.setHandles ({ 0.0f, 1.0f, 0.25f, 0.75f });
        findButton (page, "Loop").setToggleState (true, juce::sendNotificationSync);
        window.device.pump (44100);
        expect (! isSilent());

        findButton (page, "HOME").onClick();
        expect (window.waitForPage (RootComponent::browserPage));
        expect (isSilent(), "the loop ends with the page");

        const auto edits = juce::File::getSpecialLocation (juce::File::tempDirectory).getChildFile ("KV5_EditedSamples");
        const auto findEdit = [&] { return edits.findChildFiles (juce::File::findFiles | juce::File::ignoreHiddenFiles, false, "tone_edited_*.wav")[0]; };
        expect (window.waitUntil ([&] { return readWholeFile (findEdit()).has_value(); }));
        expectEquals (readWholeFile (findEdit()).value_or (LoadedAudio()).buffer.getNumSamples(), 11025);
        expect (juce::SHA256 (sample) == original);

        beginTest ("a sample that isn't listed keeps its edit too, until that changes nothing");
        auto& plainPage = window.page<WaveEditorView>();
        const auto unlisted = writeSine (window.folder.getChildFile ("unlisted.wav"), 22050.0, 1.0, 3);

        for (const auto isEdited : { true, false })
        {
            browser.onOpenInEditor (unlisted);
            expect (waitUntilItPlays (plainPage));
            shellOf (plainPage).setHandles ({ 0.0f, 1.0f, isEdited ? 0.5f : 0.0f, 1.0f });
            findButton (plainPage, "HOME").onClick();
            expect (pumpMessagesUntil ([&] { return (browser.shownVersionOf (unlisted) != unlisted) == isEdited; }));
        }

        beginTest ("a song does not play on behind another page");
        browser.onOpenInEditor (writeSine (window.folder.getChildFile ("song.wav"), 8000.0, 10.0));
        expect (waitUntilItPlays (plainPage) && ! isSilent());
        window.root->switchTo (RootComponent::startPage);
        expect (isSilent());

        window.root.reset();
        edits.deleteRecursively();
    }

    void testInHost()
    {
        beginTest ("plays into a host's mixer at the host's rate, without allocating");
        const TemporaryFolder folder;
        ServiceRegistry registry;
        const juce::ScopedValueSetter<ServiceRegistry*> registryInUse (ServiceLocator::registry_, &registry);
        auto& host = *new PluginPreviewService();
        registry.registerService ("preview_audio", std::unique_ptr<IService> (&host));
        host.sampleRate = 48000.0;
        host.mixer.prepareToPlay (480, 48000.0);

        auto page = std::make_unique<WaveEditorView>();
        const auto sample = writeSine (folder.getChildFile ("tone.wav"), 96000.0, 1.0, 3);
        page->openFileWithSampleInfo (sample, 7);
        expect (waitUntilItPlays (*page));

        juce::AudioBuffer<float> heard (2, 24000);
        int numAllocations = 0;

        for (int start = 0; start < heard.getNumSamples(); start += 480)
        {
            const RealtimeGuard guard;
            host.mixer.getNextAudioBlock ({ &heard, start, 480 });
            numAllocations += guard.numAllocations();
        }

        expectEquals (numAllocations, 0);
        expectWithinAbsoluteError (measurePitch (heard, 48000.0), 440.0, 4.0);

        beginTest ("a file that can't be opened is named, and the sample before is never handed back in its place");
        juce::String handedBack;
        page->onEditorClosed = [&] (const auto& edited, const auto& path, int index) { handedBack << path << " " << index << " " << edited.getNumChannels(); };
        folder.getChildFile ("text.wav").replaceWithText ("no audio");

        for (const auto& file : { folder.getChildFile ("missing.wav"), folder.getChildFile ("text.wav"), writeSine (folder.getChildFile ("empty.wav"), 44100.0, 0.0) })
        {
            page->openFileWithSampleInfo (file, 1);
            expect (pumpMessagesUntil ([&] { return hasVisibleLabel (*page, describeRefusal (file)); }));
        }

        findButton (*page, "HOME").onClick();
        expectEquals (handedBack, sample.getFullPathName() + " 7 2");

        beginTest ("a file that another program has replaced is loaded again, with its edit, before it is handed back");
        int numSamples = 0;
        page->onEditorClosed = [&] (const auto& edited, const auto&, int) { numSamples = edited.getNumSamples(); };
        shellOf (*page).setHandles ({ 0.0f, 1.0f, 0.5f, 1.0f });
        writeSine (sample, 44100.0, 0.5);
        findButton (*page, "HOME").onClick();
        expect (pumpMessagesUntil ([&] { return hasVisibleLabel (*page, "This sample has changed and was loaded again, with your edits."); }) && numSamples == 0);
        findButton (*page, "HOME").onClick();
        expect (pumpMessagesUntil ([&] { return numSamples == 11025; }));

        beginTest ("one that can't be read any more is named, and HOME goes back without it");
        bool wentBack = false;
        page->onBack = [&] { wentBack = true; };
        sample.replaceWithText ("no audio");
        findButton (*page, "HOME").onClick();
        expect (pumpMessagesUntil ([&] { return hasVisibleLabel (*page, describeRefusal (sample)); }));
        findButton (*page, "HOME").onClick();
        expect (wentBack);

        beginTest ("HOME only goes back while a file loads, and the page leaves the mixer when it goes");
        wentBack = false;
        page->openFile (writeSine (sample, 44100.0, 0.5));
        findButton (*page, "HOME").onClick();
        expect (wentBack);

        page.reset();
        expectEquals (pullBlock (host.mixer, 480).getMagnitude (0, 480), 0.0f);
    }

    void testBackdrop()
    {
        beginTest ("the backdrop drifts around the waveform, not behind it, and rests in a minimised window");
        WaveEditorView page, restingPage;
        page.setSize (1000, 700);
        restingPage.setSize (1000, 700);
        FakeWindow window (page), minimised (restingPage);
        minimised.isMinimised = true;
        expect (pumpMessagesUntil ([&] { return ! shellOf (page).isRendering() && ! shellOf (restingPage).isRendering(); }) && deliverPostedMessages());
        minimised.marked.clear();

        const auto& waveform = shellOf (page).getWaveformSection().getViewer();
        const auto covered = page.getLocalArea (&waveform, waveform.getLocalBounds());

        for (int step = 0; step < 3; ++step)
        {
            window.marked.clear();
            expect (pumpMessagesUntil ([&] { return ! window.marked.isEmpty(); }));
            expect (! window.marked.intersectsRectangle (covered));
            window.marked.add (covered);
            expect (window.marked.containsRectangle (page.getLocalBounds()));
        }

        expect (minimised.marked.isEmpty());
    }
};

static WaveEditorViewTests waveEditorViewTests;

} // namespace kv5
