#include "variations/engines/simple/MutationConfig.h"

#include <algorithm>

namespace kv5
{

MutationConfig MutationConfig::Default()
{
    MutationConfig config;
    config.mutationRate = 0.5;
    config.mutationStrength = 0.15;
    config.parameters = {
        { "amplitude", { 0.1, 5.0, 1.0 } },
        { "envelope_curve", { 0.5, 2.0, 0.3 } },
        { "noise_level", { 0.0, 0.5, 0.2 } },
        { "harmonic_emphasis", { 0.1, 5.0, 1.0 } },
        { "attack_modifier", { 0.5, 2.0, 0.3 } },
        { "decay_modifier", { 0.5, 2.0, 0.3 } },
        { "saturation_mix", { 0.0, 1.0, 0.3 } },
        { "harmonic_enhance", { 0.0, 2.0, 0.5 } },
        { "compression_ratio", { 1.0, 4.0, 0.5 } },
        { "eq_low_gain", { 0.1, 2.0, 0.3 } },
        { "eq_mid_gain", { 0.1, 2.0, 0.3 } },
        { "eq_high_gain", { 0.1, 2.0, 0.3 } },
        { "reverse_probability", { 0.0, 0.3, 0.1 } },
        { "saturation_type", { 0.0, 1.0, 1.0, ParameterConfig::Choice, { "tube", "tape", "transistor", "digital" } } },
        { "filter_type", { 0.0, 1.0, 1.0, ParameterConfig::Choice, { "none", "lowpass", "highpass", "bandpass" } } },
    };

    return config;
}

const ParameterConfig* MutationConfig::getParameterConfig (const std::string& name) const
{
    const auto found = parameters.find (name);
    return found != parameters.end() ? &found->second : nullptr;
}

bool MutationConfig::isAdsrProtected (const std::string& name) const
{
    return std::find (protectedParams.begin(), protectedParams.end(), name) != protectedParams.end();
}

} // namespace kv5
