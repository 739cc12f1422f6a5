#pragma once

#include "variations/engines/EngineParameters.h"
#include "variations/engines/simple/MutationConfig.h"

namespace kv5
{

/** The settings of one variation of the simple engine. It starts with values that leave a sound as it is. */
class AdvancedVariationGenome
{
public:
    explicit AdvancedVariationGenome (const MutationConfig& config);

    /** Moves some numbers by a normal step and draws some choices anew. What is not given comes from the configuration. */
    void mutate (std::optional<double> rate, std::optional<double> strength);

    /** The same values with dice of their own. */
    AdvancedVariationGenome copy() const;

    /** Draws every parameter of the configuration anew, the protected ones too. */
    void randomize();

    ParameterMap values_; ///< May also hold names that the configuration lacks; they never mutate.
    std::unordered_map<std::string, std::string> choices_;

private:
    double uniform() { return std::uniform_real_distribution<double>() (rng_); }
    const std::string& drawOption (const ParameterConfig&);

    MutationConfig config_;
    std::mt19937 rng_ { std::random_device()() };
};

} // namespace kv5
