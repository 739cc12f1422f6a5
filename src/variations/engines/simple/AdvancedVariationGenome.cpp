#include "variations/engines/simple/AdvancedVariationGenome.h"

namespace kv5
{

AdvancedVariationGenome::AdvancedVariationGenome (const MutationConfig& config)
    : values_ { { "amplitude", 1.0 },
                { "envelope_curve", 1.0 },
                { "noise_level", 0.0 },
                { "harmonic_emphasis", 1.0 },
                { "attack_modifier", 1.0 },
                { "decay_modifier", 1.0 },
                { "saturation_mix", 0.0 },
                { "harmonic_enhance", 0.0 },
                { "compression_ratio", 1.0 },
                { "eq_low_gain", 1.0 },
                { "eq_mid_gain", 1.0 },
                { "eq_high_gain", 1.0 },
                { "reverse_probability", 0.0 } },
      choices_ { { "saturation_type", "tube" }, { "filter_type", "none" } },
      config_ (config)
{
}

void AdvancedVariationGenome::mutate (std::optional<double> rate, std::optional<double> strength)
{
    const auto chance = rate.value_or (config_.mutationRate);
    const auto stepScale = strength.value_or (config_.mutationStrength);
    juce::Logger::writeToLog ("[Genome] Mutating: rate=" + engine::fixed (chance * 100.0, 1) + "% strength=" + engine::fixed (stepScale, 3));

    for (const auto& [name, parameter] : config_.parameters)
    {
        if ((config_.preserveADSR && config_.isAdsrProtected (name)) || uniform() >= chance)
            continue;

        if (parameter.isChoice())
        {
            choices_[name] = drawOption (parameter);
        }
        else
        {
            const auto step = std::normal_distribution<double>() (rng_) * parameter.mutationScale * stepScale;
            auto& value = values_[name];
            value = std::min (std::max (value + step, parameter.minValue), parameter.maxValue);
        }
    }
}

AdvancedVariationGenome AdvancedVariationGenome::copy() const
{
    AdvancedVariationGenome twin (config_);
    twin.values_ = values_;
    twin.choices_ = choices_;
    return twin;
}

void AdvancedVariationGenome::randomize()
{
    for (const auto& [name, parameter] : config_.parameters)
    {
        if (parameter.isChoice())
            choices_[name] = drawOption (parameter);
        else
            values_[name] = juce::jmap (uniform(), parameter.minValue, parameter.maxValue);
    }
}

const std::string& AdvancedVariationGenome::drawOption (const ParameterConfig& parameter)
{
    return parameter.options[std::uniform_int_distribution<size_t> (0, parameter.options.size() - 1) (rng_)];
}

} // namespace kv5
