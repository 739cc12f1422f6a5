#include "classification/CustomCategoryManager.h"
#include "classification/dialogs/SpectralWaveformsTab.h"
#include "core/ServiceLocator.h"
#include "audio/AudioDeviceService.h"
#include "support/FakeAudioDevice.h"
#include "support/MessageLoop.h"
#include "support/RecordedLog.h"
#include "support/Widgets.h"

namespace kv5
{
namespace
{
using Dialog = SpectralSeparateDialog;

/** One second: 60 Hz on the beats, 9 kHz between them. */
juce::AudioBuffer<float> lowAndHighBursts (double sampleRate)
{
    juce::AudioBuffer<float> loop (1, (int) sampleRate);
    const auto stepLength = loop.getNumSamples() / 16;

    for (int i = 0; i < loop.getNumSamples(); ++i)
    {
        const auto step = i / stepLength;
        const auto hz = step % 4 == 0 ? 60.0 : step % 4 == 2 ? 9000.0 : 0.0;
        const auto envelope = std::sin (juce::MathConstants<double>::pi * (i % stepLength) / stepLength);
        loop.setSample (0, i, (float) (0.8 * envelope * envelope * std::sin (juce::MathConstants<double>::twoPi * hz * i / sampleRate)));
    }

    return loop;
}

void settle (Dialog& dialog)
{
    pumpMessagesUntil ([&] { return deliverPostedMessages() && ! dialog.isWorking(); });
}

struct SpectralSeparateDialogTests : juce::UnitTest
{
    SpectralSeparateDialogTests() : UnitTest ("SpectralSeparateDialog", "classification") {}

    void runTest() override
    {
        testDetection();
        testApplying();
        testShaping();
        testPlayback();
    }

    void testDetection()
    {
        beginTest ("low bands count only the strong steps, the others the weak ones too, also of a drummer who is a little early");
        juce::AudioBuffer<float> band (1, 16000);

        for (const auto framesEarly : { 90, 0 })
        {
            for (int i = 0; i < 16000; ++i)
                band.setSample (0, i, (i + framesEarly) % 4000 < 150 ? 0.8f : (i + framesEarly) % 4000 / 1000 == 2 ? 0.2f : 0.0f);

            for (int index = 0; index < Dialog::numBands; ++index)
            {
                const auto found = BandPattern::detect (index, band, 16);
                expectWithinAbsoluteError (found.rms, 0.1844f, 0.0001f);
                expectEquals (found.toText(), juce::String (index < 2 ? "X...X...X...X..." : "X.X.X.X.X.X.X.X."));
                expectEquals (found.hitCount, index < 2 ? 4 : 8);
            }
        }

        beginTest ("no steps, more steps than samples and no samples give no hits");
        expect (BandPattern::detect (0, band, 0).hasSignal && BandPattern::detect (0, band, 0).pattern.empty());
        expectEquals (BandPattern::detect (4, band, 20000).hitCount, 0);
        expectEquals (BandPattern::detect (4, {}, 20).toText(), juce::String ("................ | ...."));
    }

    void testApplying()
    {
        beginTest ("an analysis asked for at once waits for the bands; Apply hands back those that count, once");
        auto& categories = CustomCategoryManager::getInstance();
        categories.replaceAll ({ { "Shaker", 5000.0f, 9000.0f, juce::Colours::pink } });

        for (const auto excludesLow : { false, true })
        {
            const RecordedLog log;
            juce::StringArray received;

            Dialog dialog (lowAndHighBursts (44100.0), 44100.0, 1, 4, [&] (const auto& patterns, const auto& names)
                           {
                               for (size_t i = 0; i < patterns.size(); ++i)
                                   received.add (juce::String (names[i]) + " " + BandPattern { 0.0f, 0, patterns[i] }.toText().substring (4));
                           });

            expect (! findButton (dialog, "Apply").isEnabled());
            dialog.analyzePatterns();
            settle (dialog);
            expect (findButton (dialog, "Apply").isEnabled());
            dialog.analyzePatterns();
            expect (! findButton (dialog, "Apply").isEnabled(), "would give the patterns of the analysis before");
            juce::MessageManager::callAsync ([&] { dialog.analyzePatterns(); }); // while it runs
            expect (pumpMessagesUntil ([&] { return findButton (dialog, "Apply").isEnabled(); }) && log.count ("ANALYSIS COMPLETE") == 3);
            settle (dialog);
            expectEquals (log.count ("Running spectral separation..."), 5);

            findWidgets<juce::ComboBox> (dialog).back()->setSelectedId (10, juce::sendNotificationSync);
            findButton (dialog, "").setToggleState (! excludesLow, juce::sendNotificationSync);
            dialog.applyPatterns();
            dialog.applyPatterns();
            expectEquals (received.joinIntoString (","), juce::String (excludesLow ? "" : "Kick X...X...X...,") + "Shaker ..X...X...X.");
        }

        categories.replaceAll ({});

        beginTest ("a loop without samples stays ready and hands back nothing");
        auto numPatterns = -1;
        Dialog empty ({}, 44100.0, 0, 4, [&] (const auto& patterns, const auto&) { numPatterns = (int) patterns.size(); });
        empty.playBand (0);
        settle (empty);
        expect (hasVisibleLabel (empty, "Ready - Separation is instant (FFT-based)"));
        empty.analyzePatterns();
        settle (empty);
        empty.applyPatterns();
        expectEquals (numPatterns, 0);
    }

    void testShaping()
    {
        beginTest ("a split can be stopped anywhere, and the next one is whole");
        ShapedBands bands (lowAndHighBursts (44100.0), 44100.0);

        for (auto batchesLeft : { 1, 5 })
            expect (bands.separate ({}, [batchesLeft]() mutable { return --batchesLeft < 0; }).failed());

        expect (bands.separate ({}, {}).wasOk());
        bands.shape ({}, [] { return false; });

        Dialog dialog (lowAndHighBursts (44100.0), 44100.0, 1, 4, {});
        auto& tab = *findWidgets<Dialog::WaveformsTab> (dialog).front();
        const auto levelOf = [&] (int band) { return dialog.getBand (band).displayBuffer->getMagnitude (0, 0, 44100); };
        settle (dialog);

        for (int band = 0; band < Dialog::numBands; ++band)
            expect (bands.getBands()[(size_t) band].waveformPeaks == dialog.getBand (band).waveformPeaks);

        beginTest ("a hit on the loop's first sample is as loud in the bands as a later one, and no later");
        juce::AudioBuffer<float> clicks (1, 16384);
        clicks.clear();
        clicks.setSample (0, 0, 1.0f);
        clicks.setSample (0, 8192, 1.0f);

        ShapedBands clickBands (clicks, 44100.0);
        expect (clickBands.separate ({}, {}).wasOk());
        clickBands.shape ({}, [] { return false; });

        const auto& high = *clickBands.getBands().back().displayBuffer;
        expect (high.getNumSamples() == clicks.getNumSamples() && high.getSample (0, 8192) > 0.3f);
        expectWithinAbsoluteError (high.getSample (0, 0), high.getSample (0, 8192), 0.01f);

        beginTest ("a crossover moves sound between its two bands, and a gate changes only its own");
        const auto highest = dialog.getBand (4).displayBuffer;
        expect (levelOf (0) > 0.5f && levelOf (1) < 0.05f);
        findWidgets<juce::Slider> (dialog).front()->setValue (20.0);
        settle (dialog);
        expect (levelOf (0) < 0.1f && levelOf (0) > 0.0f && levelOf (1) > 0.5f);

        findButton (tab, "Floor").setToggleState (true, juce::sendNotificationSync);
        settle (dialog);
        expect (levelOf (0) == 0.0f && levelOf (1) > 0.5f);
        expect (dialog.getBand (4).displayBuffer == highest);

        beginTest ("the edges of a waveform drag the filters and its middle the boost, within their limits");
        const auto area = tab.getBandWaveformArea (4);
        const auto& settings = dialog.getBand (4).settings;

        const auto drag = [&] (float from, int right, int up)
        {
            const auto start = area.getRelativePoint (from, 0.5f);
            tab.mouseDown (mouseEventAt (tab, start));
            tab.mouseDrag (mouseEventAt (tab, start.translated (right, -up)));
            tab.mouseUp (mouseEventAt (tab, start));
        };

        for (const auto& [up, boostDb] : { std::pair { 30, 15.0f }, { 250, 100.0f }, { -500, 0.0f } })
        {
            drag (0.5f, 0, up);
            expectEquals (settings.transientBoostDb, boostDb);
        }

        drag (0.96f, -area.getWidth() / 10, 0);
        expectWithinAbsoluteError (settings.lowPassAmount, 0.1f, 0.002f);
        drag (0.04f, 5000, 0);
        expectEquals (settings.highPassAmount, 0.9f);
        expect (tab.getDragTypeAtPosition (area.getRelativePoint (0.9f, 0.5f), 4) == Dialog::WaveformsTab::DragType::HighPass);
        settle (dialog);
        expect (levelOf (4) < 0.1f);
    }

    void testPlayback()
    {
        beginTest ("a band plays once at its own pitch, stops at a second press, and is silent when the dialog is gone");
        ServiceRegistry registry;
        const juce::ScopedValueSetter<ServiceRegistry*> located (ServiceLocator::registry_, &registry);
        auto& device = *new FakeDeviceType ({ "Speakers" });
        auto audio = std::make_unique<AudioDeviceService>();
        audio->getDeviceManager().addAudioDeviceType (std::unique_ptr<juce::AudioIODeviceType> (&device));
        registry.registerService ("audio", std::move (audio));
        registry.initialiseAll();

        const auto play = [&] (int numBlocks)
        {
            auto level = 0.0f;

            for (int i = 0; i < numBlocks; ++i)
                level = std::max (level, device.pump (225).getMagnitude (0, 225));

            return level;
        };

        {
            Dialog dialog (lowAndHighBursts (22050.0), 22050.0, 1, 4, {});
            settle (dialog);

            // 49 blocks are a beat. Played frame for frame, the loop would be over after two.
            dialog.playBand (0);
            play (3 * 49);
            expect (play (49) > 0.4f);
            expect (play (60) < 0.01f);

            dialog.playBand (0);
            expect (play (55) > 0.4f);
            dialog.playBand (0);
            play (2);
            expect (play (60) < 0.001f);

            auto& tab = *findWidgets<Dialog::WaveformsTab> (dialog).front();
            const auto middle = tab.getBandWaveformArea (0).getCentre();
            tab.mouseDown (mouseEventAt (tab, middle));
            tab.mouseDrag (mouseEventAt (tab, middle.translated (0, -200)));
            settle (dialog);
            dialog.playBand (0);
            expect (dialog.getBand (0).displayBuffer->getMagnitude (0, 22050) > 100.0f);
            expectWithinAbsoluteError (play (4 * 49), 1.0f, 0.05f, "a boosted band stays within full scale");
            dialog.playBand (4);
        }

        expectEquals (play (60), 0.0f);
        registry.shutdownAll();
    }
};

SpectralSeparateDialogTests spectralSeparateDialogTests;
} // namespace
} // namespace kv5
