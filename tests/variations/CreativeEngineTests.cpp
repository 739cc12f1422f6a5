#include "support/EngineTest.h"
#include "variations/engines/SharedEffects.h"
#include "variations/engines/creative/CreativeParameterConstraints.h"
#include "variations/engines/creative/CreativeVariationEngine.h"
#include "variations/engines/creative/FrequencyAwareReverb.h"
#include "variations/engines/creative/SpectralChorus.h"

using namespace kv5;

struct CreativeEngineTests : EngineTest
{
    using Engine = CreativeVariationEngine;

    CreativeEngineTests() : EngineTest ("CreativeEngine") {}

    void runTest() override
    {
        const RecordedLog quiet;
        testChain();
        testGuards();
        testProcessors();
    }

    /** Only the steps that the parameters name. */
    static Buffer vary (const Buffer& target, const ParameterMap& params, bool isNormalised = false)
    {
        EffectToggles toggles;
        toggles.intelligentConstraints = false;
        toggles.intelligentNormalization = isNormalised;
        return engineFor<Engine> (target, toggles)->createCreativeVariation (params);
    }

    void testChain()
    {
        beginTest ("the steps of the chain");
        expectEquals ((int) Engine::generateCreativeParams (0, 1).size(), 39);
        expectSamples (vary (constant (200, 0.5), { { "filter_freq", 200.0 } }), { { 0, 0.5 * (1.0 - 0.9391) }, { 199, 0.5 } });
        expectSamples (vary (constant (1, 0.5), { { "harmonic_distortion", 0.5 } }), { { 0, 1.2 * std::tanh (0.875) } });
        expectSamples (vary (constant (442, 0.5), { { "ring_mod_probability", 1.0 }, { "ring_mod_freq", 25.0 } }), { { 0, 0.0 }, { 441, 0.5 } });
        expectSamples (vary (constant (1, 0.5), { { "bitcrush_probability", 1.0 }, { "bitcrush_bits", 4.9 } }), { { 0, 7.0 / 15.0 } });
        expectSamples (vary (constant (120000, 0.5), { { "stutter_probability", 1.0 } }), { { 22049, 0.5 }, { 22050, 0.0 }, { 110249, 0.0 }, { 110250, 0.5 } });

        beginTest ("the switches choose the form of chorus and reverb");

        for (const auto& [isAware, isProtected, form] : { std::tuple { true, true, "SPECTRAL CHORUS" }, { false, true, "TRANSIENT-PROTECTED" }, { false, false, "SIMPLE" } })
        {
            const RecordedLog log;
            EffectToggles toggles;
            toggles.creativeChorus = toggles.creativeReverb = isAware;
            toggles.intelligentPreserveTransients = isProtected;
            engineFor<Engine> (impulse (4410), toggles)->createCreativeVariation ({ { "chorus_depth", 0.5 }, { "reverb_mix", 0.5 } });
            expectEquals (log.count (form), isAware ? 1 : 2, form);
            expectEquals (log.count ("FREQUENCY-AWARE"), isAware ? 1 : 0);
        }

        beginTest ("a reversed hit survives the effects that cut the end off");

        for (const auto& [effect, value] : { std::pair { "pitch_shift", 0.5 }, { "stutter_probability", 1.0 }, { "pitch_bend_probability", 1.0 } })
        {
            const auto variation = vary (hitWithLongSilence(), { { "reverse_probability", 1.0 }, { "pitch_bend_amount", 12.0 }, { effect, value } });
            expectGreaterThan (variation.getMagnitude (40000, 4100), 0.5f, effect);
        }

        beginTest ("neither a ringing reverb clips, nor does a slow modulator leave next to nothing");
        expectWithinAbsoluteError (engine::peakOf (vary (constant (44100, 0.5), { { "reverb_mix", 0.9 } }, true)), 0.92f, 0.001f);
        expectWithinAbsoluteError (engine::peakOf (vary (hitWithLongSilence(), { { "freq_shifter_probability", 1.0 }, { "freq_shift_amount", 0.01 } }, true)),
                                   0.1f, 0.001f);
    }

    void testGuards()
    {
        beginTest ("limits follow the drum, and what is missing comes in at the lower one");

        for (const auto& [drum, pitch, depth, cutoff] : { std::tuple { 1, 1.3, 0.25, 200.0 }, { 3, 1.2, 0.2, 2000.0 }, { 4, 1.5, 0.35, 500.0 }, { 7, 1.5, 0.4, 500.0 } })
        {
            ParameterMap params { { "pitch_shift", 1.5 }, { "chorus_depth", 0.9 }, { "reverb_mix", 0.45 } };
            CreativeParameterConstraints::constrainParameters (params, { 0, 0, 0, 0, (FrequencyProfile::DrumType) drum }, { 0, 0, 0, 0, true }, {});
            expectEquals (params["pitch_shift"], pitch);
            expectEquals (params["chorus_depth"], depth);
            expectEquals (params["delay_filter_cutoff"], cutoff);
            expectEquals (params["reverb_mix"], 0.35);
        }

        beginTest ("the shield recovers over the attack");
        expectSamples (CreativeTransientProcessor::createTransientShieldEnvelope (1000, { 100, 200, 0, 0, true }, CreativeTransientProcessor::EffectType::Reverb).data(),
                       { { 99, 1.0 }, { 100, 0.5 }, { 150, 0.888 }, { 199, 0.974 }, { 200, 1.0 } });

        beginTest ("the normalisation moves the level only where it must, and only so far");

        for (const auto& [peak, length, gain] : { std::tuple { 0.5, 25, 1.0 }, { 0.98, 25, 0.939 }, { 0.02, 100, 3.0 }, { 0.8, 4, 0.625 }, { 0.0008, 4, 1.0 } })
        {
            auto click = impulse (length);
            click.applyGain ((float) peak);
            CreativeTransientProcessor::applyIntelligentNormalization (click, {});
            expectWithinAbsoluteError (click.getSample (0, 0) / peak, gain, 0.001);
        }
    }

    void testProcessors()
    {
        const Engine creative;

        beginTest ("every comb of the reverb recirculates the earlier ones");
        expectEffect (impulse (4410), [] (auto& b) { FrequencyAwareReverb::applySimpleReverb (b, rate, 0.5, 0.5); },
                      { { 0, 0.5 }, { 638, 0.0 }, { 639, 0.3 }, { 815, 0.3 }, { 1741, 0.3 }, { 1917, 0.099 }, { 2446, 0.0 }, { 2447, 0.099 }, { 2711, 0.198 } }, 0.01);

        beginTest ("the reverb doesn't magnify an offset");
        expectEffect (constant (44100, 0.02), [] (auto& b) { FrequencyAwareReverb::applySimpleReverb (b, rate, 0.5, 0.5); }, { { 44099, 0.01 } }, 0.005);

        beginTest ("choruses, phaser and flanger put their taps in place");
        expectEffect (impulse (1000), [&] (auto& b) { creative.applySimpleChorus (b, 1.0, 0.0); }, { { 0, 0.7 }, { 661, 0.297 } });
        expectEffect (impulse (1000), [] (auto& b) { SpectralChorus::applySimpleChorus (b, rate, 0.0, 0.5); }, { { 0, 0.7 }, { 441, 0.3 } });
        expectEffect (impulse (1000), [&] (auto& b) { creative.applyPhaserEffect (b, 1.0, 0.0); }, { { 0, 1.0 }, { 110, 0.7 } });

        // At the trough of its sweep the tap lies 66 samples ahead, and at the end beyond the sound.
        expectEffect (ramp (33100), [&] (auto& b) { creative.applyFlangerEffect (b, 1.0, 1.0); }, { { 33000, 33032.5 }, { 33075, 33075.0 } });

        beginTest ("tape stop, bend and shuffle");
        expectEffect (ramp (1000), [&] (auto& b) { creative.applyTapestop (b, 1.0, 0.01); }, { { 558, 558.0 }, { 999, 999.0 * std::sqrt (0.05) } });
        expectEffect (ramp (1000), [] (auto& b) { Engine::applyPitchBend (b, -12.0f, 0.5f); }, { { 500, 500.0 * std::exp2 (0.75) }, { 600, 0.0 } });
        expectEffect (ramp (1003), [] (auto& b) { Engine::applySliceShuffle (b, 4, 5.0f); }, { { 1000, 1000.0 } });
    }
};

static CreativeEngineTests creativeEngineTests;
