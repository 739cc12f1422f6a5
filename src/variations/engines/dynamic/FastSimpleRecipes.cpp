#include "variations/engines/dynamic/FastSimpleVariationEngine.h"

namespace kv5
{

namespace
{

using engine::happens;
using engine::randomChoice;
using engine::randomUniform;

ParameterMap tremolo (double hz, double depth)
{
    return { { "amp_mod_probability", 1.0 }, { "amp_mod_rate", hz }, { "amp_mod_depth", depth } };
}

ParameterMap stutter (double rate, double share)
{
    return { { "stutter_probability", 1.0 }, { "stutter_rate", rate }, { "stutter_length", share } };
}

ParameterMap bitcrush (double bits, double rateReduction)
{
    return { { "bitcrush_probability", 1.0 }, { "bit_depth", bits }, { "sample_rate_reduction", rateReduction } };
}

ParameterMap sliceShuffle (double numSlices, double swapsPerSlice)
{
    return { { "slice_shuffle_probability", 1.0 }, { "slice_count", numSlices }, { "shuffle_intensity", swapsPerSlice } };
}

ParameterMap pitch (double low, double high) { return { { "pitch_shift", randomUniform (low, high) } }; }
ParameterMap gain (double low, double high) { return { { "amplitude", randomUniform (low, high) } }; }
ParameterMap distortion (double low, double high) { return { { "distortion", randomUniform (low, high) } }; }
ParameterMap freqShift (double mostHz) { return { { "freq_shift", randomUniform (-mostHz, mostHz) } }; }
ParameterMap reversal (double probability) { return { { "reverse_probability", probability } }; }

ParameterMap maybe (double probability, ParameterMap effect)
{
    return happens (probability) ? std::move (effect) : ParameterMap();
}

ParameterMap combine (std::vector<ParameterMap> effects)
{
    ParameterMap params;

    for (auto& effect : effects)
        params.merge (effect);

    return params;
}

} // namespace

juce::AudioBuffer<float> FastSimpleVariationEngine::createReverseHighPitchVariation() const
{
    return createCleanVariation (combine ({ reversal (1.0), pitch (1.15, 1.5), gain (0.7, 1.3), maybe (0.3, distortion (0.0, 0.2)) }));
}

juce::AudioBuffer<float> FastSimpleVariationEngine::createReverseLowPitchVariation() const
{
    return createCleanVariation (combine ({ reversal (1.0), pitch (0.5, 0.85), gain (0.8, 1.4), maybe (0.4, freqShift (50.0)) }));
}

juce::AudioBuffer<float> FastSimpleVariationEngine::createHeavyDistortionVariation() const
{
    return createCleanVariation (combine ({ distortion (0.25, 0.5), pitch (0.85, 1.15), gain (0.6, 0.9),
                                            maybe (0.3, tremolo (randomUniform (6.0, 12.0), randomUniform (0.2, 0.4))) }));
}

juce::AudioBuffer<float> FastSimpleVariationEngine::createTapestopVariation() const
{
    const ParameterMap tapestop { { "tapestop_probability", 1.0 },
                                  { "tapestop_intensity", randomUniform (0.5, 0.8) },
                                  { "tapestop_duration", randomUniform (0.3, 0.5) } };

    return createCleanVariation (combine ({ tapestop, maybe (0.3, pitch (0.95, 1.05)) }));
}

juce::AudioBuffer<float> FastSimpleVariationEngine::createStutterVariation() const
{
    return createCleanVariation (combine ({ stutter (randomChoice ({ 8, 16, 32 }), randomUniform (0.2, 0.6)),
                                            maybe (0.4, pitch (0.8, 1.2)), maybe (0.3, distortion (0.0, 0.2)) }));
}

juce::AudioBuffer<float> FastSimpleVariationEngine::createBitcrushVariation() const
{
    return createCleanVariation (combine ({ bitcrush (randomUniform (5.0, 12.0), randomUniform (0.25, 0.7)), maybe (0.4, distortion (0.0, 0.15)),
                                            maybe (0.2, tremolo (randomUniform (4.0, 8.0), randomUniform (0.2, 0.4))) }));
}

juce::AudioBuffer<float> FastSimpleVariationEngine::createPitchBendVariation() const
{
    return createCleanVariation ({ { "pitch_bend_probability", 1.0 },
                                   { "pitch_bend_amount", randomUniform (-8.0, 8.0) },
                                   { "pitch_bend_curve", randomUniform (0.2, 0.8) } });
}

juce::AudioBuffer<float> FastSimpleVariationEngine::createSliceShuffleVariation() const
{
    return createCleanVariation (sliceShuffle (randomChoice ({ 4, 8, 16 }), randomUniform (0.7, 1.0)));
}

juce::AudioBuffer<float> FastSimpleVariationEngine::createAmplitudeModulationVariation() const
{
    return createCleanVariation (tremolo (randomUniform (8.0, 16.0), randomUniform (0.5, 0.8)));
}

juce::AudioBuffer<float> FastSimpleVariationEngine::createCombinationEffectVariation() const
{
    const auto roll = randomUniform();
    const auto extra = roll < 0.33 ? bitcrush (12.0, 0.7) : (roll < 0.66 ? stutter (8.0, 0.2) : reversal (0.5));

    return createCleanVariation (combine ({ pitch (0.8, 1.2), distortion (0.1, 0.3), tremolo (randomUniform (4.0, 8.0), randomUniform (0.3, 0.5)), extra }));
}

juce::AudioBuffer<float> FastSimpleVariationEngine::createExtremePitchVariation() const
{
    return createCleanVariation (combine ({ happens (0.5) ? pitch (0.4, 0.6) : pitch (1.5, 2.0), gain (0.6, 1.4) }));
}

juce::AudioBuffer<float> FastSimpleVariationEngine::createGranularChaosVariation() const
{
    return createCleanVariation (combine ({ sliceShuffle (randomChoice ({ 8, 16, 32 }), randomUniform (0.8, 1.0)),
                                            maybe (0.5, stutter (32.0, randomUniform (0.1, 0.2))) }));
}

juce::AudioBuffer<float> FastSimpleVariationEngine::createRhythmicGateVariation() const
{
    return createCleanVariation (combine ({ tremolo (randomChoice ({ 4, 8, 16 }), randomUniform (0.6, 0.9)), pitch (0.9, 1.1) }));
}

juce::AudioBuffer<float> FastSimpleVariationEngine::createFrequencyShiftVariation() const
{
    return createCleanVariation (combine ({ freqShift (150.0), pitch (0.8, 1.2), distortion (0.1, 0.3) }));
}

juce::AudioBuffer<float> FastSimpleVariationEngine::createWildCardVariation() const
{
    std::vector<ParameterMap> effects {
        reversal (randomUniform (0.3, 1.0)),
        pitch (0.5, 1.8),
        distortion (0.1, 0.4),
        { { "tapestop_probability", 1.0 }, { "tapestop_intensity", randomUniform (0.5, 0.8) } },
        { { "stutter_probability", 1.0 }, { "stutter_rate", randomChoice ({ 8, 16, 32 }) } },
        { { "bitcrush_probability", 1.0 }, { "bit_depth", randomUniform (8.0, 12.0) } },
        { { "amp_mod_probability", 1.0 }, { "amp_mod_rate", randomUniform (6.0, 12.0) } },
    };

    std::shuffle (effects.begin(), effects.end(), engine::randomGenerator());
    effects.resize ((size_t) engine::randomInt (2, 4));
    return createCleanVariation (combine (std::move (effects)));
}

} // namespace kv5
