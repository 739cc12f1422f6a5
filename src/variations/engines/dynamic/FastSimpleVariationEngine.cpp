#include "variations/engines/dynamic/FastSimpleVariationEngine.h"
#include "variations/engines/SharedEffects.h"
#include "variations/engines/dynamic/IntelligentParameterConstraints.h"

namespace kv5
{

namespace
{

using Engine = FastSimpleVariationEngine;

constexpr TaggedLog logLine { "[FastSimple] " };
constexpr TaggedLog logDecision { "[TARGET] [FastSimple] " };
constexpr TaggedLog logLevel { "[VOLUME] [FastSimple] " };

constexpr std::array archetypes {
    &Engine::createReverseHighPitchVariation,
    &Engine::createReverseLowPitchVariation,
    &Engine::createHeavyDistortionVariation,
    &Engine::createTapestopVariation,
    &Engine::createStutterVariation,
    &Engine::createBitcrushVariation,
    &Engine::createPitchBendVariation,
    &Engine::createSliceShuffleVariation,
    &Engine::createAmplitudeModulationVariation,
    &Engine::createCombinationEffectVariation,
    &Engine::createExtremePitchVariation,
    &Engine::createGranularChaosVariation,
    &Engine::createRhythmicGateVariation,
    &Engine::createFrequencyShiftVariation,
    &Engine::createWildCardVariation,
};

std::vector<size_t> drawArchetypes (size_t count)
{
    std::vector<size_t> order (archetypes.size());
    std::iota (order.begin(), order.end(), 0u);

    while (order.size() < count)
        order.push_back ((size_t) engine::randomInt (0, (int) archetypes.size() - 1));

    std::shuffle (order.begin(), order.end(), engine::randomGenerator());
    order.resize (count);
    return order;
}

} // namespace

void FastSimpleVariationEngine::setTarget (const Buffer& target, double sampleRate)
{
    logLine ("setTarget: " + juce::String (target.getNumSamples()) + " samples @ " + juce::String (sampleRate) + " Hz");
    logLine ("========== PHASE 1A: AUDIO ANALYSIS ==========");
    copyAndAnalyse (target, sampleRate);
    logLine ("================================================");
}

std::vector<Engine::Buffer> FastSimpleVariationEngine::generate (int count, std::optional<float>, std::optional<float>)
{
    if (target_.getNumSamples() == 0)
    {
        logLine ("ERROR: No target audio set!");
        return {};
    }

    logLine ("Generating " + juce::String (count) + " variations using ARCHETYPE system (KV4 parity)");
    std::vector<Buffer> variations;

    for (const auto archetype : drawArchetypes ((size_t) std::max (0, count)))
    {
        variations.push_back ((this->*archetypes[archetype])());
        logLine ("Generated variation " + juce::String (variations.size()) + "/" + juce::String (count) + " (archetype " + juce::String (archetype + 1) + ")");
    }

    return variations;
}

Engine::Buffer FastSimpleVariationEngine::createCleanVariation (const ParameterMap& params) const
{
    const auto suited = constrained (params);
    auto variation = target_;

    if (toggles_.dynamicReverse && engine::happens (engine::valueOr (suited, "reverse_probability", 0.0)))
        applyReverse (variation);

    applySteadyEffects (variation, suited);
    applyChanceEffects (variation, suited);
    normalise (variation);
    return variation;
}

ParameterMap FastSimpleVariationEngine::constrained (ParameterMap params) const
{
    if (toggles_.intelligentConstraints)
    {
        logDecision ("Intelligent Constraints: ENABLED");
        IntelligentParameterConstraints::constrainParameters (params, transientInfo_, frequencyProfile_, envelopeInfo_);
    }
    else
    {
        logDecision ("Intelligent Constraints: DISABLED (using raw parameters)");
    }

    return params;
}

void FastSimpleVariationEngine::applySteadyEffects (Buffer& buffer, const ParameterMap& params) const
{
    const auto value = [&] (const char* name, double whenMissing) { return engine::valueOr (params, name, whenMissing); };

    if (const auto gain = value ("amplitude", 1.0); toggles_.dynamicAmplitude && std::abs (gain - 1.0) > 0.001)
        buffer.applyGain ((float) gain);

    if (const auto ratio = value ("pitch_shift", 1.0); toggles_.dynamicPitchShift && std::abs (ratio - 1.0) > 0.01)
        engine::keepingTheHit (buffer, [&] { applyPitchShift (buffer, ratio); });

    if (const auto ratio = value ("time_stretch", 1.0); toggles_.dynamicTimeStretch && std::abs (ratio - 1.0) > 0.01)
        applyTimeStretch (buffer, ratio);

    if (const auto amount = value ("distortion", 0.0); toggles_.dynamicDistortion && amount > 0.001)
        applyDistortion (buffer, amount);

    if (const auto level = value ("noise_level", 0.0); toggles_.dynamicNoise && level > 0.001)
        applyNoise (buffer, level);

    if (const auto hz = value ("freq_shift", 0.0); toggles_.dynamicFreqShift && std::abs (hz) > 0.1)
        applyFreqShift (buffer, hz);
}

void FastSimpleVariationEngine::applyChanceEffects (Buffer& buffer, const ParameterMap& params) const
{
    const auto value = [&] (const char* name, double whenMissing) { return engine::valueOr (params, name, whenMissing); };
    const auto happens = [&] (const char* name) { return engine::happens (value (name, 0.0)); };

    if (toggles_.dynamicTapeStop && happens ("tapestop_probability"))
        applyTapestop (buffer, value ("tapestop_intensity", 0.5), value ("tapestop_duration", 0.3));

    if (toggles_.dynamicStutter && happens ("stutter_probability"))
        engine::keepingTheHit (buffer, [&] { applyStutter (buffer, value ("stutter_rate", 16.0), value ("stutter_length", 0.25)); });

    if (toggles_.dynamicBitcrush && happens ("bitcrush_probability"))
        applyBitcrush (buffer, value ("bit_depth", 16.0), value ("sample_rate_reduction", 1.0));

    if (toggles_.dynamicPitchBend && happens ("pitch_bend_probability"))
        engine::keepingTheHit (buffer, [&] { applyPitchBend (buffer, value ("pitch_bend_amount", 0.0), value ("pitch_bend_curve", 0.5)); });

    if (toggles_.dynamicSliceShuffle && happens ("slice_shuffle_probability"))
        applySliceShuffle (buffer, (int) value ("slice_count", 4.0), value ("shuffle_intensity", 0.5));

    if (toggles_.dynamicAmpMod && happens ("amp_mod_probability"))
        applyAmpMod (buffer, value ("amp_mod_rate", 8.0), value ("amp_mod_depth", 0.3));
}

void FastSimpleVariationEngine::normalise (Buffer& buffer) const
{
    if (toggles_.intelligentNormalization)
    {
        logLevel ("========== INTELLIGENT NORMALIZATION: ENABLED ==========");
        TransientAwareProcessor::applyIntelligentNormalization (buffer, envelopeInfo_, transientInfo_);
        logLevel ("================================================================");
    }
    else
    {
        logLevel ("Intelligent Normalization: DISABLED (using basic normalization)");
        engine::guardLevel (buffer, 1.0f, 0.4f);
    }
}

} // namespace kv5
