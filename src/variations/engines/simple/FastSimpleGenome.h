#pragma once

#include "variations/engines/EngineParameters.h"

namespace kv5
{

/** A genome for the dynamic engine's palette of effects, with a rule of mutation for each parameter. */
class FastSimpleGenome
{
public:
    FastSimpleGenome() { initializeDefaults(); }

    void initializeDefaults();

    /** Each parameter changes with the chance of the rate. Some take a step that grows with the strength, the others
        are drawn anew. A forced reverse gets a probability of 0.3 at least, whatever the rate.
    */
    void mutate (double rate, double strength, bool forceReverse);

    /** The same values with dice of their own. */
    FastSimpleGenome copy() const;

    ParameterMap params_;

private:
    double uniform (double low = 0.0, double high = 1.0) { return std::uniform_real_distribution<double> (low, high) (rng_); }

    std::mt19937 rng_ { std::random_device()() };
};

} // namespace kv5
