#pragma once

#include "core/Juce.h"

#include <vector>

namespace kv5
{

/** Finds where new sounds start in a mono signal.

    A sudden rise of the spectrum against its surroundings marks an onset, which then moves back to the
    quietest moment just before it. Fading and held sounds ripple, which is no onset: nothing new sounds there.
    A detector keeps no state between calls: threads may share it.
*/
class SpectralFluxDetector
{
public:
    int fftOrder = 10;                ///< frames of 2^fftOrder samples
    int hop = 512;                    ///< samples between frames
    float thresholdMultiplier = 1.5f; ///< how far a peak stands above the median around it
    int medianWindow = 11;            ///< in frames
    int backtrackWindow = 256;        ///< in samples
    double minSpacingSeconds = 0.05;

    /** Returns onsets as sample positions. */
    std::vector<juce::int64> detect (const float* samples, int numSamples, double sampleRate) const;

    std::vector<float> computeSpectralFlux (const float* samples, int numSamples) const;
    std::vector<float> computeAdaptiveThreshold (const std::vector<float>& flux) const;
    std::vector<int> pickPeaks (const std::vector<float>& flux, const std::vector<float>& threshold) const;

    /** The start of the quietest short block in the backtrack window before a position. */
    juce::int64 backtrack (const float* samples, int numSamples, juce::int64 position) const;

    /** Whether an eighth or more of what sounds from a position on rises above what sounds just before it. */
    bool hasNewSound (const float* samples, int numSamples, juce::int64 position) const;

    std::vector<juce::int64> enforceMinSpacing (const std::vector<juce::int64>& positions, double sampleRate) const;

    /** The upper of the two middle values when their number is even; 0 without values. */
    static float median (std::vector<float> values);
};

} // namespace kv5
