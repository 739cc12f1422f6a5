#pragma once

#include "core/Juce.h"

namespace kv5
{

/** One channel at another rate; the speed is the old rate divided by the new one. Straight lines between the samples would
    dull the highs and add noise to them; this takes some two seconds for a minute in stereo.
*/
std::vector<float> convertRate (const float* samples, int numSamples, double speed);

} // namespace kv5
