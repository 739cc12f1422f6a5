#pragma once

#include "core/Juce.h"

#include <vector>

namespace kv5
{

/** The sum of products of a signal's deviations from its mean, for every lag below its length.

    Goes through a Fourier transform, so that the envelope of a whole song takes milliseconds.
*/
std::vector<double> autocorrelation (const std::vector<float>& signal);

/** The mean product at every lag, scaled to 1 at lag 0. All 0 for a constant signal. */
std::vector<float> normalisedAutocorrelation (const std::vector<float>& signal);

} // namespace kv5
