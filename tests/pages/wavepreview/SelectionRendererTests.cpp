#include "pages/wavepreview/PreviewRegionSource.h"
#include "pages/wavepreview/SelectionRenderer.h"
#include "support/RealtimeGuard.h"
#include "support/Signals.h"

namespace
{
using namespace kv5;

const auto never = [] { return false; };

struct SelectionRendererTests : juce::UnitTest
{
    SelectionRendererTests() : UnitTest ("SelectionRenderer", "pages") {}

    void runTest() override
    {
        const PreviewAudio audio ({ signals::beats128(), signals::sampleRate });
        SelectionRenderer renderer;

        SlicePlan plan;
        plan.setAudioLength (audio.getSeconds());
        plan.setTempo (128.0);
        plan.setDownbeat (0.1);
        plan.select ({ 0.1, 7.6 });
        plan.setAutoMode (false);

        beginTest ("at any speed and pitch each slice begins with its hit");
        for (const auto& sound : { SoundSettings { 2.0, 0.0 }, { 0.5, 0.0 }, { 1.0, 7.0 }, { 1.25, -12.0 }, { 1.0, 0.0 } })
        {
            const auto rendered = renderer.render (audio, plan, sound, never).value();
            expectEquals (rendered.getNumSamples(), juce::roundToInt (330750 / sound.speed));

            for (const auto point : plan.getExportedPoints (sound.speed))
            {
                const auto start = juce::roundToInt (point * signals::sampleRate);
                expectGreaterThan (rendered.getMagnitude (start, 88), 0.02f);

                if (start > 0)
                    expectLessThan (rendered.getMagnitude (start - 1500, 1499), 0.02f);
            }
        }

        beginTest ("the dynamics are applied, and what they lift above full scale is brought back");
        SoundSettings sound;
        sound.dynamics.gateEnabled = true;
        sound.dynamics.gateThreshold = 0.0f;
        expectEquals (renderer.render (audio, plan, sound, never).value().getMagnitude (0, 330750), 0.0f);

        auto kick = signals::kick();
        kick.applyGain (1.0f / kick.getMagnitude (0, kick.getNumSamples()));
        const PreviewAudio loud ({ kick, signals::sampleRate });
        plan.setAudioLength (loud.getSeconds());
        sound = {};
        sound.dynamics.compressorEnabled = true;
        expectWithinAbsoluteError (renderer.render (loud, plan, sound, never).value().getMagnitude (0, kick.getNumSamples()), 0.99f, 1.0e-5f);

        beginTest ("the gate takes nothing from a hit at the start, and the end of the selection adds nothing there");
        for (const auto startsLoud : { true, false })
        {
            juce::AudioBuffer<float> half (1, 44100);
            half.clear();
            juce::FloatVectorOperations::fill (half.getWritePointer (0, startsLoud ? 0 : 22050), 0.5f, 22050);
            const PreviewAudio selection ({ half, signals::sampleRate });
            plan.setAudioLength (selection.getSeconds());
            sound = {};
            sound.dynamics.gateEnabled = startsLoud;
            sound.dynamics.compressorEnabled = ! startsLoud;
            expectEquals (renderer.render (selection, plan, sound, never).value().getSample (0, 0), startsLoud ? 0.5f : 0.0f);
        }

        beginTest ("stops when told to");
        expect (! renderer.render (loud, plan, { 2.0 }, [] { return true; }));
    }
};

struct PreviewRegionSourceTests : juce::UnitTest
{
    PreviewRegionSourceTests() : UnitTest ("PreviewRegionSource", "pages") {}

    void runTest() override
    {
        beginTest ("plays its span at the device's rate on both channels, once or in a loop, without allocating");
        juce::AudioBuffer<float> ramp (1, 1000), output (2, 1000);

        for (int i = 0; i < ramp.getNumSamples(); ++i)
            ramp.setSample (0, i, (float) i);

        PreviewRegionSource source (std::make_shared<const PreviewAudio> (LoadedAudio { ramp, 1000.0 }));

        for (const auto loops : { true, false })
        {
            source.play ({ 0.7, 5.0 }, loops);
            source.prepareToPlay (1000, 2000.0);

            {
                const RealtimeGuard guard;
                source.getNextAudioBlock (juce::AudioSourceChannelInfo (output));
                expectEquals (guard.numViolations(), 0);
            }

            expectEquals (output.getSample (0, 0), 700.0f);
            expectEquals (output.getSample (1, 101), 750.5f);
            expectEquals (output.getSample (0, 701), loops ? 750.5f : 0.0f);
        }
    }
};

SelectionRendererTests selectionRendererTests;
PreviewRegionSourceTests previewRegionSourceTests;
} // namespace
