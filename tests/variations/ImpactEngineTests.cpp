#include "support/EngineTest.h"
#include "variations/engines/SharedEffects.h"
#include "variations/engines/impact/ImpactVariationEngine.h"

using namespace kv5;

struct ImpactEngineTests : EngineTest
{
    using Engine = ImpactVariationEngine;

    ImpactEngineTests() : EngineTest ("ImpactEngine") {}

    static EffectToggles only (std::initializer_list<bool EffectToggles::*> stages)
    {
        EffectToggles toggles;
        toggles.impactReverb = toggles.impactDelay = toggles.impactStereoWidth = false;
        toggles.impactPitchShift = toggles.impactReverse = toggles.impactSwell = false;

        for (const auto stage : stages)
            toggles.*stage = true;

        return toggles;
    }

    void runTest() override
    {
        const RecordedLog quiet;
        const juce::ScopedNoDenormals noDenormals;
        testChain();
        testProcessors();
    }

    void testChain()
    {
        const auto target = ramp (501, 0.001);

        beginTest ("the tail is as long as the effects that are on need it");
        const Engine::Parameters params { { "reverb_decay", 0.8 }, { "delay_feedback", 0.5 }, { "delay_time", 0.4 } };
        expectEquals (engineFor<Engine> (target, only ({ &EffectToggles::impactReverb }))->createImpactVariation (params).getNumSamples(), 501 + 326340);
        expectEquals (engineFor<Engine> (target, only ({ &EffectToggles::impactDelay }))->createImpactVariation (params).getNumSamples(), 501 + 123480);
        expectEquals (engine::rmsOf (engineFor<Engine> (target, only ({}))->generate (1, {}, {})[0]), engine::rmsOf (target));

        beginTest ("the first variation is reversed, and from ten on the one after the middle");

        for (const auto count : { 9, 10 })
        {
            const auto results = engineFor<Engine> (target, only ({ &EffectToggles::impactReverse }))->generate (count, {}, {});

            for (int i = 0; i < count; ++i)
                expectEquals (engine::indexOfPeak (results[(size_t) i]), i == 0 || (count == 10 && i == 5) ? 0 : 500);
        }

        beginTest ("only the hit is reversed, and the gate waits for it");
        const auto gated = engineFor<Engine> (hitWithLongSilence(), only ({ &EffectToggles::impactReverse, &EffectToggles::impactPitchShift, &EffectToggles::impactReverb }))
                               ->createImpactVariation ({ { "reverse_probability", 1.0 }, { "pitch_shift", 0.25 }, { "gate_reverb_probability", 1.0 } });
        expectWithinAbsoluteError (engine::indexOfPeak (gated) / rate, 4.0, 0.1);
        expectWithinAbsoluteError (endOfSound (gated) / rate, 4.1, 0.1);
    }

    void testProcessors()
    {
        const Engine impact;

        beginTest ("delays: limited time and feedback, echoes that change sides, echoes that come first");
        expectEffect (impulse (2000), [&] (auto& b) { impact.applyLongDelay (b, 0.005, 0.95, 1.0); }, { { 0, 0.5 }, { 441, 0.5 }, { 882, 0.425 }, { 1323, 0.36125 } });
        expectEffect (impulse (2000), [&] (auto& b) { impact.applyReverseDelay (b, 0.01, 0.5); }, { { 0, 0.5 }, { 1999, 0.25 }, { 1999 - 882, 0.125 } });

        auto pingPong = impulse (2000, 2);
        pingPong.clear (1, 0, 2000);
        impact.applyPingPongDelay (pingPong, 0.01, 0.5, 0.5);
        expectSamples (pingPong, { { 0, 1.0 }, { 441, 0.0 }, { 882, 0.125 } });
        expectSamples (pingPong.getReadPointer (1), { { 441, 0.25 } });

        beginTest ("the width scales the side signal, by five at most");
        Engine::applyMassiveStereoWidth (pingPong, 7.0);
        expectEquals (pingPong.getSample (0, 0), 3.0f);
        expectEquals (pingPong.getSample (1, 0), -2.0f);

        beginTest ("the reverb rings on in the first two channels only");
        auto room = impulse (10000, 3);
        Engine::applyMassiveReverb (room, 0.9, 0.9, 1.0);
        expectGreaterThan (room.getRMSLevel (1, 5000, 5000), 0.001f);
        expectEquals (room.getSample (2, 0), 1.0f);
        expectEquals (room.getRMSLevel (2, 1, 9999), 0.0f);

        beginTest ("the reverb of a hit that a swell has all but silenced dies away too");
        auto swollen = hitWithLongSilence();
        swollen.setSize (1, (int) (8 * rate), true, true);
        Engine::applySwellEffect (swollen, 0.7, 0.9);
        expectLessThan (swollen.getMagnitude ((int) (7 * rate), (int) rate), 0.001f * engine::peakOf (swollen));

        beginTest ("swell, gate and shimmer, heard without their reverb");
        expectEffect (constant (1000, 1.0), [] (auto& b) { Engine::applySwellEffect (b, 0.5, 0.0); }, { { 250, 0.25 }, { 500, 1.0 } });
        expectEffect (constant (2400, 1.0), [] (auto& b) { Engine::applyGateReverb (b, 0.8, 0.5, 0.0); }, { { 1200, 1.0 }, { 1700, 0.5 }, { 2200, 0.0 } });
        expectEffect (ramp (1000), [] (auto& b) { Engine::applyShimmerReverb (b, 0.8, 0.0, 2.0); }, { { 100, 130.0 }, { 600, 420.0 } });
    }
};

static ImpactEngineTests impactEngineTests;
