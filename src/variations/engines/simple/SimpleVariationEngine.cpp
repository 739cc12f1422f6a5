#include "variations/engines/simple/SimpleVariationEngine.h"
#include "variations/engines/SharedEffects.h"

namespace kv5
{

namespace
{

constexpr TaggedLog logLine { "[SimpleEngine] " };

bool differsFromOne (double value, double tolerance)
{
    return std::abs (value - 1.0) > tolerance;
}

} // namespace

void SimpleVariationEngine::setTarget (const Buffer& target, double sampleRate)
{
    logLine ("setTarget ENTER");
    target_.makeCopyOf (target);
    sampleRate_ = sampleRate;
    extractEnvelope();
    logLine ("setTarget OK (sr=" + juce::String (sampleRate) + ")");
}

void SimpleVariationEngine::extractEnvelope()
{
    const auto window = std::clamp (target_.getNumSamples() / 1000, 1, 512);
    envelope_ = engine::rmsEnvelope (target_, window, std::max (1, window / 4));
}

std::vector<juce::AudioBuffer<float>> SimpleVariationEngine::generate (int count, std::optional<float> mutationRate,
                                                                       std::optional<float> mutationStrength)
{
    logLine ("generate ENTER count=" + juce::String (count));

    if (target_.getNumSamples() == 0)
        return {};

    std::vector<Buffer> variations;

    for (int i = 0; i < count; ++i)
    {
        auto genome = baseGenome_.copy();
        genome.mutate (mutationRate, mutationStrength);

        if (i == count - 1)
            genome.values_["reverse_probability"] = 1.0;

        for (const auto& [name, value] : paramOverrides_)
            genome.values_[name] = value;

        variations.push_back (createVariation (genome));
    }

    logLine ("generate DONE");
    return variations;
}

juce::AudioBuffer<float> SimpleVariationEngine::createVariation (const AdvancedVariationGenome& genome) const
{
    auto variation = target_;
    applyCoreVariations (variation, genome);
    applyEffects (variation, genome);
    engine::guardLevel (variation, 0.6f, 0.4f);
    return variation;
}

void SimpleVariationEngine::applyCoreVariations (Buffer& buffer, const AdvancedVariationGenome& genome) const
{
    const auto value = [&] (const char* name, double whenMissing) { return engine::valueOr (genome.values_, name, whenMissing); };

    applyAmplitude (buffer, value ("amplitude", 1.0));

    if (const auto curve = value ("envelope_curve", 1.0); differsFromOne (curve, 0.001))
        applyEnvelopeCurve (buffer, curve);

    if (const auto level = value ("noise_level", 0.0); level > 0.001)
        addShapedNoise (buffer, level);

    if (const auto hardness = value ("harmonic_emphasis", 1.0); differsFromOne (hardness, 0.001))
        applyHarmonicEmphasis (buffer, hardness);

    const auto attack = value ("attack_modifier", 1.0), decay = value ("decay_modifier", 1.0);

    if (differsFromOne (attack, 0.001) || differsFromOne (decay, 0.001))
        modifyAttackDecay (buffer, attack, decay);

    maybeReverse (buffer, value ("reverse_probability", 0.0));
}

void SimpleVariationEngine::applyEffects (Buffer& buffer, const AdvancedVariationGenome& genome) const
{
    const auto value = [&] (const char* name, double whenMissing) { return engine::valueOr (genome.values_, name, whenMissing); };

    if (const auto mix = value ("saturation_mix", 0.0); mix > 0.01)
        applySaturation (buffer, mix);

    if (const auto amount = value ("harmonic_enhance", 0.0); amount > 0.01)
        applyHarmonicEnhance (buffer, amount);

    if (const auto ratio = value ("compression_ratio", 1.0); ratio > 1.01)
        applyCompression (buffer, ratio);

    const auto low = value ("eq_low_gain", 1.0), mid = value ("eq_mid_gain", 1.0), high = value ("eq_high_gain", 1.0);

    if (differsFromOne (low, 0.01) || differsFromOne (mid, 0.01) || differsFromOne (high, 0.01))
        applySimpleEQ (buffer, low, mid, high);
}

} // namespace kv5
