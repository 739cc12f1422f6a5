#pragma once

#include "variations/engines/EngineSupport.h"

namespace kv5
{

/** The settings of one variation's effects, by name. */
using ParameterMap = std::unordered_map<std::string, double>;

namespace engine
{

/** Looks a parameter up without adding it. */
template <typename Map>
double valueOr (const Map& params, const std::string& name, double whenMissing)
{
    const auto found = params.find (name);
    return found != params.end() ? found->second : whenMissing;
}

/** A probability from here on counts as a promise. */
constexpr double certain = 0.99;

/** Rolls the dice. */
inline bool happens (double probability)
{
    return probability >= certain || randomUniform() < probability;
}

/** One of the values, each as likely as the others; 0 without any. */
inline double randomChoice (const std::vector<double>& values)
{
    return values.empty() ? 0.0 : values[(size_t) randomInt (0, (int) values.size() - 1)];
}

/** For the log: always with this many decimals. */
inline juce::String fixed (double value, int numDecimals)
{
    return juce::String (value, numDecimals);
}

} // namespace engine
} // namespace kv5
