#pragma once

#include "core/Juce.h"

namespace kv5
{

struct IOIResult
{
    /** 0 when the audio gave no tempo. */
    float bpm = 0.0f;
    float confidence = 0.0f;
    int numOnsets = 0;
    /** Seconds, ascending; only with a tempo. */
    std::vector<double> onsetTimes;
};

/** Measures the tempo of drums from the spacing of their hits: the most frequent interval between
    neighbouring hits, refined by a line through all hits that lie on its grid.
*/
IOIResult detectBPMFromTransients (const float* samples, int numSamples, double sampleRate);

} // namespace kv5
