#include "support/EngineTest.h"
#include "variations/engines/SharedEffects.h"
#include "variations/engines/dynamic/FastSimpleVariationEngine.h"
#include "variations/engines/dynamic/IntelligentParameterConstraints.h"

using namespace kv5;

struct DynamicEngineTests : EngineTest
{
    using Engine = FastSimpleVariationEngine;

    DynamicEngineTests() : EngineTest ("DynamicEngine") {}

    void runTest() override
    {
        const RecordedLog quiet;
        testBatches();
        testConstraints();
        testShieldAndLevel();
        testProcessors();
    }

    void testBatches()
    {
        const auto hit = variations::snare.render (0.1, rate, 1);

        beginTest ("no archetype comes twice before all have come");

        for (const auto count : { 5, 15, 20 })
        {
            const RecordedLog log;
            expectEquals ((int) engineFor<Engine> (hit)->generate (count, {}, {}).size(), count);
            auto numUsed = 0;

            for (int archetype = 1; archetype <= 15; ++archetype)
                numUsed += log.count ("(archetype " + juce::String (archetype) + ")") > 0;

            expectEquals (numUsed, std::min (count, 15));
        }

        beginTest ("with every effect switched off only the level changes");
        const EffectToggles allOff { false, false, false, false, false, false, false, false, false, false, false, false, false };
        const auto gain = 0.95 / engine::peakOf (hit);

        for (const auto& variation : engineFor<Engine> (hit, allOff)->generate (15, {}, {}))
            expectSamples (variation, { { 10, gain * hit.getSample (0, 10) }, { 4400, gain * hit.getSample (0, 4400) } });

        beginTest ("a reversed hit survives the effects that cut the end off");

        for (const auto& [effect, value] : { std::pair { "pitch_shift", 0.6 }, { "stutter_probability", 1.0 } })
        {
            const auto variation = engineFor<Engine> (hitWithLongSilence())
                                       ->createCleanVariation ({ { "reverse_probability", 1.0 }, { effect, value } });
            expectWithinAbsoluteError (variation.getMagnitude (40000, 4100), 0.95f, 0.011f, effect);
        }
    }

    void testConstraints()
    {
        beginTest ("an extreme pitch is narrowed only when the user wants it, and then quantised");

        for (const auto& [isConstrained, end] : { std::pair { true, 36750 }, { false, 31500 } })
        {
            EffectToggles toggles;
            toggles.intelligentConstraints = isConstrained;
            expectEquals (endOfSound (engineFor<Engine> (sine (1000.0), toggles)->createCleanVariation ({ { "pitch_shift", 1.8 } })), end);
        }

        beginTest ("limits follow the drum, spare what is barely outside, and add nothing");
        const RecordedLog log;

        for (const auto& [key, drum, given, wanted] : { std::tuple { "pitch_shift", FrequencyProfile::KICK, 1.5, 1.05946 },
                                                        { "pitch_shift", FrequencyProfile::TOM, 0.5, 0.8409 },
                                                        { "distortion", FrequencyProfile::CYMBAL, 0.5, 0.15 },
                                                        { "freq_shift", FrequencyProfile::KICK, 100.5, 100.5 },
                                                        { "freq_shift", FrequencyProfile::HIHAT, -80.0, -50.0 },
                                                        { "time_stretch", FrequencyProfile::SNARE, 1.08, 1.05 },
                                                        { "amp_mod_depth", FrequencyProfile::SNARE, 0.9, 0.4 },
                                                        { "bit_depth", FrequencyProfile::SNARE, 5.0, 8.0 } })
        {
            ParameterMap params { { key, given } };
            IntelligentParameterConstraints::constrainParameters (params, { 0, 0, 0, 0, true }, { 0, 0, 0, 0, drum }, {});
            expectWithinAbsoluteError (params[key], wanted, 1.0e-4, key);
            expectEquals ((int) params.size(), 1);
        }

        expectEquals (log.count ("[TARGET] [PitchShift] Adjusted from 1.500 to 1.059 (1.0 semitones)"), 1);
    }

    void testShieldAndLevel()
    {
        beginTest ("the shield eases in and out around a strong attack, also one that fills the sound");
        const auto shield = [] (int start, int end)
        { return TransientAwareProcessor::createTransientShieldEnvelope (1000, { start, end, 0, 0, true }, TransientAwareProcessor::EffectType::Distortion); };

        expectSamples (shield (50, 400).data(), { { 0, 1.0 }, { 25, 0.65 }, { 50, 0.3 }, { 400, 0.3 }, { 500, 0.65 }, { 600, 1.0 } });
        expectSamples (shield (0, 999).data(), { { 0, 0.3 }, { 999, 0.3 } });

        beginTest ("a strong attack gets three tenths of an effect");
        expectEffect (constant (2000, 1.0), [&] (auto& b) { engineFor<Engine> (impulse (2000))->applyAmpMod (b, 0.0, 1.0); }, { { 0, 0.85 }, { 1999, 0.5 } });

        beginTest ("the gain aims at the peak, unless the sound is too dense");

        for (const auto& [peak, rms, gain] : { std::tuple { 0.5f, 0.1f, 1.9f }, { 0.8f, 0.45f, 1.1111f }, { 0.5f, 0.001f, 1.9f }, { 0.0f, 0.0f, 1.0f } })
            expectWithinAbsoluteError (TransientAwareProcessor::calculateNormalizationGain (peak, rms, 0.95f, 0.01f, 0.5f), gain, 1.0e-4f);

        EffectToggles basic;
        basic.intelligentNormalization = false;

        for (const auto& [before, after] : { std::pair { 0.05, 0.4 }, { 1.2, 1.0 }, { 0.5, 0.5 }, { 0.0, 0.0 } })
            expectSamples (engineFor<Engine> (constant (10, before), basic)->createCleanVariation ({}), { { 0, after } });
    }

    void testProcessors()
    {
        const Engine dynamic;

        beginTest ("speeds: steps of a tenth with ties going down, a stretch, a bend");
        expectEffect (ramp (1000), [] (auto& b) { Engine::applyPitchShift (b, 1.25); }, { { 10, 12.0 } });
        expectEffect (ramp (1000), [] (auto& b) { Engine::applyPitchShift (b, 2.0); }, { { 713, 998.2 }, { 714, 0.0 } });
        expectEffect (ramp (1000), [] (auto& b) { Engine::applyPitchBend (b, -12.0, 0.2); }, { { 0, 1.0 }, { 999, 721.6 } }, 0.1);

        auto stretched = ramp (1000);
        Engine::applyTimeStretch (stretched, 1.3);
        expectEquals (stretched.getNumSamples(), 909);

        beginTest ("shapers");
        expectEffect (constant (1, 0.5), [&] (auto& b) { dynamic.applyDistortion (b, 0.25); }, { { 0, 1.4 * std::tanh (0.525) } });
        expectEffect (ramp (8, 0.1), [&] (auto& b) { dynamic.applyBitcrush (b, 5.9, 0.5); }, { { 2, 6 / 32.0 }, { 3, 6 / 32.0 }, { 4, 13 / 32.0 } });
        expectEffect (constant (442, 1.0), [&] (auto& b) { dynamic.applyFreqShift (b, 50.0); }, { { 0, 1.0 }, { 441, -1.0 } });

        auto noise = constant (20000, 0.0);
        Engine::applyNoise (noise, 0.1);
        expectWithinAbsoluteError (engine::rmsOf (noise), 0.1, 0.005);

        beginTest ("the tape stop blends in, softens and fades");
        expectEffect (constant (44100, 1.0), [&] (auto& b) { dynamic.applyTapestop (b, 0.5, 0.5); },
                      { { 22050, 1.0 }, { 33075, std::exp (-0.5) }, { 44099, 0.0 } });

        beginTest ("the stutter repeats the loudest chunk of the first half");
        expectEffect (ramp (44100), [&] (auto& b) { dynamic.applyStutter (b, 16.0, 0.25); },
                      { { 33074, 33074.0 }, { 33075, 22048.0 }, { 33075 + 5512, 22048.0 }, { 44099, 22048.0 } });

        beginTest ("shuffled slices are all there, and the last runs on to the end");
        auto sliced = ramp (403);
        Engine::applySliceShuffle (sliced, 4, 5.0);
        const auto* samples = sliced.getReadPointer (0);
        expect (std::set { samples[0], samples[100], samples[200], samples[300] } == std::set { 0.0f, 100.0f, 200.0f, 300.0f });
        expectEquals (samples[402], samples[300] + 102.0f);
    }
};

static DynamicEngineTests dynamicEngineTests;
