#pragma once

#include "patterns/StepPattern.h"

#include <random>

namespace kv5
{

/** A copy of one of the candidates, each as likely as the others; a default value when there is none. */
template <typename Value>
Value pickAtRandom (const std::vector<Value>& candidates, std::mt19937& engine)
{
    if (candidates.empty())
        return {};

    return candidates[std::uniform_int_distribution<size_t> (0, candidates.size() - 1) (engine)];
}

/** Turns some rests into hits and some hits into rests: most in a hi-hat, fewest in a kick. The amount goes from 0 to 1. */
void varyRow (StepRow& row, DrumCategory category, float amount, juce::Random& random);

} // namespace kv5
