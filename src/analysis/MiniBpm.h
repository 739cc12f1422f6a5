#pragma once

#include "core/Juce.h"

namespace breakfastquay
{

/** Estimates the tempo of a whole drum loop.

    This is the program's own estimator behind the interface of the library of that name: where the library is
    to be had, its header takes this one's place.
*/
class MiniBPM
{
public:
    explicit MiniBPM (float sampleRate);

    void setBPMRange (double minBPM, double maxBPM);

    /** Returns 0 when the samples are too short or have no rhythm. */
    double estimateTempoOfSamples (const float* samples, int numSamples);

    /** Every tempo considered by the last estimate, the best first. */
    std::vector<double> getTempoCandidates() const { return candidates; }

private:
    const float sampleRate;
    double minTempo = 55.0;
    double maxTempo = 190.0;
    std::vector<double> candidates;
};

} // namespace breakfastquay
