#pragma once

#include "analysis/RealFft.h"

#include <vector>

namespace kv5
{

/** How much the magnitudes of the first numBins bins rise from frame to frame, summed up for every frame.

    The frames are as long as the transform and lie hop samples apart, each under a Hann window; only whole
    frames count. The first frame rises from silence.
*/
std::vector<float> spectralFlux (const RealFft& fft, const float* samples, int numSamples, int hop, int numBins);

} // namespace kv5
