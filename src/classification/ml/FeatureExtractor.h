#pragma once

#include "classification/ml/DrumFeatures.h"
#include "core/Juce.h"

namespace kv5::ml
{

/** Turns a drum sample into the numbers that the learning classifier works with. All of them are finite.

    Keeps no state, so several threads may use one extractor at once.
*/
class FeatureExtractor
{
public:
    /** Measures the first 131072 frames, mixed to mono. The defaults when the file can't be read. */
    DrumFeatures extractFeatures (const juce::File& file) const;

    /** Measures all of channel 0. The defaults without samples or without a rate. */
    DrumFeatures extractFeatures (const juce::AudioBuffer<float>& buffer, double sampleRate) const;

    /** Single measures; SpectralMeasures.h says what they mean. */
    static float calculateDominantFrequency (const float* samples, int numSamples, double sampleRate);
    static float calculateSpectralFlatness (const float* samples, int numSamples, double sampleRate);
    static float calculateAttackTime (const float* samples, int numSamples, double sampleRate);
    static float calculateTransientCentroid (const float* samples, int numSamples, double sampleRate);
    static float calculateTransientRatio (const float* samples, int numSamples, double sampleRate);
    static float calculateSpectralRolloff (const float* samples, int numSamples, double sampleRate, float energyFraction);
    static float calculateSpectralFlux (const float* samples, int numSamples, double sampleRate);
    static float calculateZeroCrossingRate (const float* samples, int numSamples);
    static float calculateRMSEnergy (const float* samples, int numSamples);
    static std::array<float, 4> calculateMFCCs (const float* samples, int numSamples, double sampleRate);
};

} // namespace kv5::ml
