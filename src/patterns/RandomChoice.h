#pragma once

#include "patterns/StepPattern.h"

#include <random>

namespace kv5
{

/** An engine that gives other numbers in every run. */
inline std::mt19937 makeSeededEngine()
{
    return std::mt19937 (std::random_device {}());
}

/** From 0 to 1, both included. */
inline float drawFraction (std::mt19937& engine)
{
    return (float) engine() * 0x1p-32f;
}

/** Below count, which must be at least 1. */
inline std::size_t drawIndex (std::mt19937& engine, std::size_t count)
{
    return std::uniform_int_distribution<std::size_t> (0, count - 1) (engine);
}

/** A copy of one of the candidates, each as likely as the others; a default value when there is none. */
template <typename Value>
Value pickAtRandom (const std::vector<Value>& candidates, std::mt19937& engine)
{
    if (candidates.empty())
        return {};

    return candidates[drawIndex (engine, candidates.size())];
}

/** Turns some rests into hits and some hits into rests: most in a hi-hat, fewest in a kick. The amount goes from 0 to 1. */
void varyRow (StepRow& row, DrumCategory category, float amount, juce::Random& random);

} // namespace kv5
