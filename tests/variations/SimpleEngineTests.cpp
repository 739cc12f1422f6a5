#include "support/EngineTest.h"
#include "variations/EngineFactory.h"
#include "variations/engines/simple/FastSimpleGenome.h"
#include "variations/engines/simple/SimpleVariationEngine.h"

using namespace kv5;

struct SimpleEngineTests : EngineTest
{
    using Engine = SimpleVariationEngine;

    SimpleEngineTests() : EngineTest ("SimpleEngine") {}

    void runTest() override
    {
        const RecordedLog quiet;
        testGenomes();
        testChain();
        testProcessors();
    }

    void testGenomes()
    {
        const auto config = MutationConfig::Default();
        const AdvancedVariationGenome neutral (config);

        beginTest ("mutation stays in range, spares the envelope, and differs between copies");
        auto first = neutral.copy(), second = neutral.copy(), unmoved = neutral.copy();
        first.mutate (1.0, 1.0);
        second.mutate (1.0, 1.0);
        unmoved.mutate (0.0, 1.0);
        unmoved.mutate (1.0, 0.0);
        expect (first.values_ != second.values_);
        expect (unmoved.values_ == neutral.values_);

        first.mutate (1.0, 100.0);
        second.randomize();
        expectEquals (first.values_["attack_modifier"], 1.0);
        expectNotEquals (second.values_["attack_modifier"], 1.0);

        for (const auto* genome : { &first, &second })
            for (const auto& [key, value] : genome->values_)
                expect (value >= config.getParameterConfig (key)->minValue && value <= config.getParameterConfig (key)->maxValue, key);

        beginTest ("the archetype genome redraws some parameters even without strength");
        auto genome = FastSimpleGenome().copy();
        genome.mutate (1.0, 0.0, true);
        expectEquals ((int) genome.params_.size(), 33);
        expectEquals (genome.params_["amplitude"], 1.0);
        expectLessThan (genome.params_["bit_depth"], 14.0);
        expectGreaterOrEqual (genome.params_["reverse_probability"], 0.3);
    }

    void testChain()
    {
        beginTest ("without mutation only the last variation differs: it is reversed");
        const auto plain = engineFor<Engine> (ramp (501, 0.001))->generate (2, 0.0f, 1.0f);
        expectSamples (plain[0], { { 100, 0.1 } });
        expectSamples (plain[1], { { 100, 0.4 } });

        beginTest ("a job's parameters win over that rule, and the level is guarded after them");

        for (const auto& [key, value, wanted] : { std::tuple { "amplitude", 1.5, 0.375 },
                                                  { "amplitude", 4.0, 0.3 },
                                                  { "amplitude", 0.1, 0.2 },
                                                  { "harmonic_emphasis", 2.0, std::tanh (0.5) / 2.0 },
                                                  { "harmonic_emphasis", 0.0, 0.25 },
                                                  { "saturation_mix", 0.5, (0.25 + std::tanh (0.5)) / 2.0 },
                                                  { "harmonic_enhance", 1.0, 0.25 + 0.3 * std::tanh (0.75) },
                                                  { "envelope_curve", 2.0, 0.125 },
                                                  { "attack_modifier", 2.0, 0.125 },
                                                  { "decay_modifier", 2.0, 0.25 },
                                                  { "pitch_semitones", 12.0, 0.25 } })
        {
            const EngineSettings settings { 1, 0.0f, 0.0f, { { "reverse_probability", false }, { key, value } }, {} };
            const auto results = EngineFactory::find ("simple")->run (ramp (501, 0.001), rate, settings);
            expectWithinAbsoluteError ((double) results[0].getSample (0, 250), wanted, 1.0e-3, key);
            expectLessThan (results[0].getSample (0, 100), results[0].getSample (0, 250), "reversed");
        }
    }

    void testProcessors()
    {
        beginTest ("each gain of the equaliser moves its own band");

        for (const auto& [hz, gain] : { std::pair { 20.0, 0.5 }, { 632.0, 1.5 }, { 18000.0, 2.0 } })
        {
            auto tone = sine (hz);
            Engine().applySimpleEQ (tone, 0.5, 1.5, 2.0);
            expectWithinAbsoluteError (engine::rmsOf (tone) / engine::rmsOf (sine (hz)), gain, 0.1);
        }

        beginTest ("noise follows the envelope, and differs between the channels");
        auto gated = signal (900, [] (int i) { return i < 450 ? 0.5 : 0.0; }, 2);
        engineFor<Engine> (gated)->addShapedNoise (gated, 0.5);
        expectNotEquals (gated.getRMSLevel (0, 0, 450), gated.getRMSLevel (1, 0, 450));
        expectEquals (endOfSound (gated), 450);

        beginTest ("compressor and resamplers");
        expectEffect (ramp (3, -0.5), [] (auto& b) { Engine::applyCompression (b, 4.0); }, { { 1, -0.5 }, { 2, -0.625 } });
        expectSamples (Engine::timeStretch (ramp (1000), 2.0), { { 499, 999.0 }, { 500, 0.0 }, { 999, 0.0 } });
        expectEquals (Engine::resampleFactor (ramp (1000), 2.0).getNumSamples(), 500);

        beginTest ("the phase vocoder halves the length for an octave, and needs a whole frame");
        auto octave = sine (440.0, 8192);
        Engine::applyPitchShift (octave, 12.0);
        expectWithinAbsoluteError (endOfSound (octave), 28 * 128 + 1024, 2);
        expect (engine::peakOf (octave) > 0.05f && engine::peakOf (octave) <= 1.0f);
        expectEquals (endOfSound (Engine::phaseVocoderPitchShift (sine (440.0, 1023), 12.0)), 0);
    }
};

static SimpleEngineTests simpleEngineTests;
