#include "support/VariationFigures.h"
#include "variations/engines/DDSPNoiseEngine.h"
#include "variations/engines/DirectMorphEngine.h"
#include "variations/engines/PowerSynthEngine.h"
#include "variations/engines/SpectralCloneEngine.h"

using namespace kv5;

struct SmallEnginesTests : juce::UnitTest
{
    SmallEnginesTests() : UnitTest ("SmallEngines", "variations") {}

    static constexpr double rate = 44100.0;

    /** The share of a channel's level that lies above 3 kHz. */
    static float brightness (juce::AudioBuffer<float> audio, int channel)
    {
        const auto whole = audio.getRMSLevel (channel, 0, audio.getNumSamples());
        engine::applyFilter (engine::highPass (3000.0, rate), audio);
        return audio.getRMSLevel (channel, 0, audio.getNumSamples()) / whole;
    }

    /** How far the level falls from the first tenth of a second to the second one. */
    static float fall (const juce::AudioBuffer<float>& audio) { return audio.getRMSLevel (0, 4410, 4410) / audio.getRMSLevel (0, 0, 4410); }

    void runTest() override
    {
        const auto snare = variations::snare.render (0.3, rate, 2);

        beginTest ("reading between samples holds both ends, and another speed keeps the length");
        {
            juce::AudioBuffer<float> ramp (1, 10);
            std::iota (ramp.getWritePointer (0), ramp.getWritePointer (0) + 10, 0.0f);

            const auto read = engine::stereoInterp (ramp, { -5.0, 0.5, 9.0 });
            expect (read.getSample (0, 0) == 0.0f && read.getSample (0, 1) == 0.5f && read.getSample (0, 2) == 8.999f);

            engine::resampleWithinLength (ramp, 2.0);
            expect (ramp.getNumSamples() == 10 && ramp.getSample (0, 4) == 8.0f && ramp.getMagnitude (5, 5) == 0.0f);
        }

        beginTest ("a reversed hit keeps its attack: its end fades briefly, and not at all when it is silent");
        for (const auto& [numSilentFrames, keptShare] : { std::pair (0, 0.9f), { 1, 0.9999f } })
        {
            auto reversed = snare;
            reversed.reverse (0, reversed.getNumSamples());
            reversed.setSize (2, reversed.getNumSamples() + numSilentFrames, true, true);

            engine::declickEnds (reversed, rate);
            expectGreaterThan (engine::peakOf (reversed), keptShare * engine::peakOf (snare));
            expectLessThan (reversed.getMagnitude (reversed.getNumSamples() - 1, 1), 0.001f);
        }

        beginTest ("the synth makes kicks and snares, a kick's phase being its frequency times the time");
        {
            PowerSynthEngine synth;
            std::set<int> lengths;

            for (const auto& hit : synth.generate (40, {}, {}))
                lengths.insert (hit.getNumSamples());

            expect (lengths == std::set { 15435, 17640 });

            const auto x = 1000.0 / 17639.0, frequency = 40.0 + 40.0 * std::exp (-6.0 * x);
            const auto expected = std::sin (juce::MathConstants<double>::twoPi * frequency * 1000.0 / rate) * std::exp (-8.0 * x);
            expectWithinAbsoluteError ((double) synth.synthKick (0.4, 80.0f, 40.0f).getSample (0, 1000), expected, 1.0e-5);
        }

        beginTest ("shaped noise follows the target's decay, is dark on the left, and brightens in threes");
        {
            DDSPNoiseEngine noise;
            noise.setTarget (snare, rate);
            const auto results = noise.generate (4, {}, {});

            expectWithinAbsoluteError (fall (results[2]), fall (snare), 0.05f);
            expect (brightness (results[0], 0) < 0.3f && brightness (results[0], 1) > 0.8f);
            expect (brightness (results[2], 0) > 0.45f && brightness (results[3], 0) < 0.3f);
        }

        beginTest ("a morph goes from dark and long to thin and short");
        {
            DirectMorphEngine morph;
            morph.setTarget (snare, rate);
            const auto dark = morph.morphOnce (0.0f, 0.0f), thin = morph.morphOnce (1.0f, 1.0f);

            expect (brightness (dark, 0) < 0.05f && brightness (thin, 0) > 0.9f);
            expectGreaterThan (fall (dark), 1.2f * fall (snare));
            expectLessThan (fall (thin), 0.9f * fall (snare));
        }

        beginTest ("a clone takes the target's balance of bands; silence has an even one");
        {
            SpectralCloneEngine clone;
            const auto lowOverHigh = [&] (double toneHz)
            {
                clone.setTarget (variations::Hit { "tone", toneHz, 0.0f, 0.0 }.render (0.5, rate, 2), rate);
                const auto levels = clone.estimateBands (clone.generate (1, {}, {}).front());
                return levels.front() / levels.back();
            };

            expectGreaterThan (lowOverHigh (120.0), 1.3f);
            expectLessThan (lowOverHigh (4000.0), 0.2f);

            for (const auto level : clone.estimateBands ({ 1, 0 }))
                expectEquals (level, 1.0f);
        }
    }
};

static SmallEnginesTests smallEnginesTests;
