#pragma once

#include <string>
#include <unordered_map>
#include <vector>

namespace kv5
{

/** How one parameter of a genome may change. */
struct ParameterConfig
{
    enum Kind
    {
        Continuous = 0,
        Choice = 2
    };

    double minValue = 0.0;
    double maxValue = 1.0;
    double mutationScale = 1.0; ///< The standard deviation of a step at strength 1.
    int kind = Continuous;
    std::vector<std::string> options;

    bool isChoice() const noexcept { return kind == Choice && ! options.empty(); }
};

/** How a genome mutates. */
struct MutationConfig
{
    double mutationRate = 0.3;     ///< The chance of each parameter to change.
    double mutationStrength = 0.1; ///< Scales every step.
    bool preserveADSR = true;      ///< Keeps the protected parameters as they are.
    std::vector<std::string> protectedParams { "attack_modifier", "decay_modifier", "envelope_curve", "envelope_power" };
    std::unordered_map<std::string, ParameterConfig> parameters;

    /** The settings of the simple engine. */
    static MutationConfig Default();

    /** Null for an unknown name. */
    const ParameterConfig* getParameterConfig (const std::string& name) const;

    bool isAdsrProtected (const std::string& name) const;
};

} // namespace kv5
