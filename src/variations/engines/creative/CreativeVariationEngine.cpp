#include "variations/engines/creative/CreativeVariationEngine.h"
#include "variations/engines/SharedEffects.h"
#include "variations/engines/creative/CreativeParameterConstraints.h"
#include "variations/engines/creative/FrequencyAwareReverb.h"
#include "variations/engines/creative/SpectralChorus.h"

namespace kv5
{

namespace
{

using engine::valueOr;

constexpr TaggedLog logLine { "[Creative] " };
constexpr TaggedLog logState { "[CREATIVE] [Creative] " };
constexpr TaggedLog logStep { "[CREATIVE] [Creative] Applying " };
constexpr TaggedLog logDecision { "[TARGET] [Creative] " };
constexpr TaggedLog logLevel { "[VOLUME] [Creative] " };

constexpr float lowestAudiblePeak = 0.1f;

struct UniformDraw
{
    const char* name;
    double low, high;
};

constexpr UniformDraw uniformDraws[] {
    { "reverb_size", 0.1, 0.9 },
    { "reverb_decay", 0.3, 0.9 },
    { "chorus_rate", 0.5, 4.0 },
    { "filter_freq", 200.0, 8000.0 },
    { "filter_resonance", 0.1, 0.8 },
    { "harmonic_distortion", 0.0, 0.7 },
    { "phaser_probability", 0.0, 0.4 },
    { "phaser_rate", 0.2, 2.0 },
    { "phaser_depth", 0.3, 0.8 },
    { "flanger_probability", 0.0, 0.3 },
    { "flanger_rate", 0.1, 1.0 },
    { "flanger_depth", 0.4, 0.9 },
    { "ring_mod_probability", 0.0, 0.2 },
    { "ring_mod_freq", 20.0, 200.0 },
    { "freq_shifter_probability", 0.0, 0.25 },
    { "freq_shift_amount", -100.0, 100.0 },
    { "tapestop_probability", 0.0, 0.25 },
    { "tapestop_intensity", 0.3, 0.9 },
    { "tapestop_duration", 0.3, 0.7 },
    { "stutter_probability", 0.0, 0.2 },
    { "stutter_rate", 2.0, 8.0 },
    { "stutter_length", 0.1, 0.3 },
    { "bitcrush_probability", 0.0, 0.2 },
    { "bitcrush_bits", 4.0, 12.0 },
    { "bitcrush_rate", 0.3, 0.9 },
    { "pitch_bend_probability", 0.0, 0.15 },
    { "pitch_bend_amount", -12.0, 12.0 },
    { "pitch_bend_curve", 0.2, 0.8 },
    { "slice_shuffle_probability", 0.0, 0.15 },
    { "slice_count", 4.0, 16.0 },
    { "shuffle_intensity", 0.3, 0.9 },
    { "amp_mod_probability", 0.0, 0.2 },
    { "amp_mod_rate", 2.0, 12.0 },
    { "amp_mod_depth", 0.3, 0.8 },
    { "reverse_probability", 0.0, 0.3 },
    { "stereo_width", 0.5, 2.0 },
};

/** One of several ranges of a parameter. It is taken by a roll from the limit of the range before it up to its own. */
struct Tier
{
    double rollLimit, low, high;
};

constexpr Tier pitchTiers[] { { 0.2, 0.4, 0.7 }, { 0.4, 0.8, 0.9 }, { 0.6, 1.0, 1.0 }, { 0.8, 1.1, 1.3 }, { 1.0, 1.4, 1.8 } };
constexpr Tier reverbMixTiers[] { { 0.35, 0.0, 0.15 }, { 0.65, 0.2, 0.5 }, { 1.0, 0.5, 0.9 } };
constexpr Tier chorusDepthTiers[] { { 0.4, 0.0, 0.15 }, { 0.7, 0.2, 0.5 }, { 1.0, 0.5, 0.95 } };

template <size_t numTiers>
double drawFrom (const Tier (&tiers)[numTiers])
{
    const auto roll = engine::randomUniform();
    const auto* tier = std::find_if (tiers, tiers + numTiers - 1, [roll] (const Tier& each) { return roll < each.rollLimit; });
    return engine::randomUniform (tier->low, tier->high);
}

/** Rolls the dice for a step, and announces it when it is to run. */
bool comesUp (const ParameterMap& params, const char* probability, const char* stepName)
{
    if (engine::randomUniform() >= valueOr (params, probability, 0.0))
        return false;

    logStep (stepName);
    return true;
}

/** The normalisation moves the level only so far, but the reverb can pile up beyond that, and filter and modulators
    can take away more.
*/
void keepUnclippedAndAudible (juce::AudioBuffer<float>& buffer, float sourcePeak)
{
    if (const auto peak = engine::peakOf (buffer); peak > 1.0f)
        buffer.applyGain (CreativeTransientProcessor::highestPeak / peak);
    else
        engine::keepAudible (buffer, std::min (lowestAudiblePeak, sourcePeak));
}

} // namespace

void CreativeVariationEngine::setTarget (const Buffer& target, double sampleRate)
{
    copyAndAnalyse (target, sampleRate);
    logState ("Audio analysis complete for intelligent processing");
}

void CreativeVariationEngine::setEffectToggles (const EffectToggles& toggles)
{
    effectToggles_ = toggles;
    logState ("Effect toggles updated");
}

std::vector<juce::AudioBuffer<float>> CreativeVariationEngine::generate (int count, std::optional<float>, std::optional<float>)
{
    if (target_.getNumSamples() == 0)
    {
        logLine ("ERROR: No target audio set!");
        return {};
    }

    logLine ("Generating " + juce::String (count) + " variations using KV4 Creative system");
    std::vector<Buffer> variations;

    for (int i = 0; i < count; ++i)
    {
        auto params = generateCreativeParams (i, count);

        if (i == 0)
            params["reverse_probability"] = 1.0;

        variations.push_back (createCreativeVariation (std::move (params)));
        logLine ("Generated variation " + juce::String (i + 1) + "/" + juce::String (count));
    }

    return variations;
}

ParameterMap CreativeVariationEngine::generateCreativeParams (int, int)
{
    ParameterMap params { { "pitch_shift", drawFrom (pitchTiers) },
                          { "reverb_mix", drawFrom (reverbMixTiers) },
                          { "chorus_depth", drawFrom (chorusDepthTiers) } };

    for (const auto& draw : uniformDraws)
        params[draw.name] = engine::randomUniform (draw.low, draw.high);

    return params;
}

juce::AudioBuffer<float> CreativeVariationEngine::createCreativeVariation (ParameterMap params) const
{
    auto variation = target_;
    constrain (params);

    if (engine::happens (valueOr (params, "reverse_probability", 0.0)))
        engine::reverse (variation);

    changePitchAndTone (variation, params);
    addChorus (variation, params);
    addReverb (variation, params);
    modulate (variation, params);
    mangle (variation, params);
    normalise (variation);
    return variation;
}

void CreativeVariationEngine::constrain (ParameterMap& params) const
{
    if (! effectToggles_.intelligentConstraints)
        return logDecision ("Intelligent Constraints: DISABLED (using raw parameters)");

    logDecision ("Intelligent Constraints: ENABLED");
    CreativeParameterConstraints::constrainParameters (params, frequencyProfile_, transientInfo_, envelopeInfo_);
}

void CreativeVariationEngine::changePitchAndTone (Buffer& buffer, const ParameterMap& params) const
{
    if (const auto ratio = valueOr (params, "pitch_shift", 1.0); std::abs (ratio - 1.0) > 0.05)
        engine::keepingTheHit (buffer, [&] { protectsAttack() ? applyPitchShiftWithTransientProtection (buffer, ratio) : applyPitchShift (buffer, ratio); });

    if (const auto hz = valueOr (params, "filter_freq", 0.0); hz > 100.0)
    {
        logStep ("CREATIVE FILTER");
        applyLowPass (buffer, hz);
    }

    if (const auto amount = valueOr (params, "harmonic_distortion", 0.0); amount > 0.01)
    {
        logStep ("HARMONIC DISTORTION");
        applyHarmonicDistortion (buffer, amount);
    }
}

void CreativeVariationEngine::addChorus (Buffer& buffer, const ParameterMap& params) const
{
    const auto depth = valueOr (params, "chorus_depth", 0.0), hz = valueOr (params, "chorus_rate", 1.0);

    if (depth <= 0.1)
        return;

    if (effectToggles_.creativeChorus)
    {
        logStep ("SPECTRAL CHORUS");
        SpectralChorus::apply (buffer, sampleRate_, hz, depth, frequencyProfile_);
    }
    else if (protectsAttack())
    {
        logStep ("TRANSIENT-PROTECTED chorus");
        applyChorusWithTransientProtection (buffer, hz, depth);
    }
    else
    {
        logStep ("SIMPLE chorus");
        applySimpleChorus (buffer, hz, depth);
    }
}

void CreativeVariationEngine::addReverb (Buffer& buffer, const ParameterMap& params) const
{
    const auto mix = valueOr (params, "reverb_mix", 0.0), size = valueOr (params, "reverb_size", 0.5);

    if (mix <= 0.1)
        return;

    if (effectToggles_.creativeReverb)
    {
        logStep ("FREQUENCY-AWARE reverb");
        FrequencyAwareReverb::apply (buffer, sampleRate_, size, mix, frequencyProfile_);
    }
    else if (protectsAttack())
    {
        logStep ("TRANSIENT-PROTECTED reverb");
        applyReverbWithTransientProtection (buffer, size, mix);
    }
    else
    {
        logStep ("SIMPLE reverb");
        applySimpleReverb (buffer, size, mix);
    }
}

void CreativeVariationEngine::modulate (Buffer& buffer, const ParameterMap& params) const
{
    if (comesUp (params, "phaser_probability", "PHASER"))
        applyPhaserEffect (buffer, valueOr (params, "phaser_rate", 1.0), valueOr (params, "phaser_depth", 0.5));

    if (comesUp (params, "flanger_probability", "FLANGER"))
        applyFlangerEffect (buffer, valueOr (params, "flanger_rate", 0.5), valueOr (params, "flanger_depth", 0.7));

    if (comesUp (params, "ring_mod_probability", "RING MODULATION"))
        engine::ringModulate (buffer, engine::Carrier::sine, valueOr (params, "ring_mod_freq", 100.0), sampleRate_);

    if (comesUp (params, "freq_shifter_probability", "FREQUENCY SHIFTER"))
        engine::ringModulate (buffer, engine::Carrier::sine, valueOr (params, "freq_shift_amount", 0.0), sampleRate_);

    if (const auto width = valueOr (params, "stereo_width", 1.0); std::abs (width - 1.0) > 0.1)
    {
        logStep ("STEREO WIDTH");
        engine::scaleStereoWidth (buffer, std::clamp (width, 0.0, 2.0));
    }
}

void CreativeVariationEngine::mangle (Buffer& buffer, const ParameterMap& params) const
{
    const auto value = [&] (const char* name, double whenMissing) { return valueOr (params, name, whenMissing); };

    if (comesUp (params, "tapestop_probability", "TAPESTOP"))
        applyTapestop (buffer, value ("tapestop_intensity", 0.6), value ("tapestop_duration", 0.5));

    if (comesUp (params, "stutter_probability", "STUTTER"))
        engine::keepingTheHit (buffer, [&] { applyStutter (buffer, (float) value ("stutter_rate", 4.0), (float) value ("stutter_length", 0.2)); });

    if (comesUp (params, "bitcrush_probability", "BITCRUSH"))
        applyBitcrush (buffer, (int) value ("bitcrush_bits", 8.0), (int) value ("bitcrush_rate", 4.0));

    if (comesUp (params, "pitch_bend_probability", "PITCH BEND"))
        engine::keepingTheHit (buffer, [&] { applyPitchBend (buffer, (float) value ("pitch_bend_amount", 0.0), (float) value ("pitch_bend_curve", 0.5)); });

    if (comesUp (params, "slice_shuffle_probability", "SLICE SHUFFLE"))
        applySliceShuffle (buffer, (int) value ("slice_count", 8.0), (float) value ("shuffle_intensity", 0.6));

    if (comesUp (params, "amp_mod_probability", "AMPLITUDE MODULATION"))
        engine::applyTremolo (buffer, value ("amp_mod_rate", 6.0), std::clamp (value ("amp_mod_depth", 0.5), 0.0, 1.0), sampleRate_);
}

void CreativeVariationEngine::normalise (Buffer& buffer) const
{
    if (effectToggles_.intelligentNormalization)
    {
        logLevel ("INTELLIGENT NORMALIZATION: ENABLED");
        CreativeTransientProcessor::applyIntelligentNormalization (buffer, transientInfo_);
        keepUnclippedAndAudible (buffer, engine::peakOf (target_));
    }
    else
    {
        logLevel ("KV4 CONSERVATIVE NORMALIZATION");
        engine::guardLevel (buffer, 0.6f, 0.4f);
    }
}

} // namespace kv5
