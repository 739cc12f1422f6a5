#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Estimates the tempo of a buffer with the discrete wavelet transform.

    In overlapping windows the detail bands of a Daubechies decomposition become onset envelopes, whose sum is
    autocorrelated; the windows' tempos are combined by a median weighted with their confidences.
    A tempo of 0 means that nothing was found. Keeps no state, so any number of threads may detect at once.
*/
class DWTTempoDetector
{
public:
    struct Config
    {
        int levels = 2;
        float minBPM = 40.0f;
        float maxBPM = 220.0f;
        float windowSeconds = 6.0f;
        float hopSeconds = 3.0f;
    };

    struct Result
    {
        float bpm = 0.0f;
        float confidence = 0.0f;
        /** The accepted windows' tempos, in window order. */
        std::vector<float> windowEstimates;
    };

    /** Reads the first channel only. */
    static Result detect (const juce::AudioBuffer<float>& buffer, double sampleRate, const Config& config);
    static Result detect (const juce::AudioBuffer<float>& buffer, double sampleRate);

    /** Reads the mean of the first two channels. */
    static Result detect (const juce::File& file, const Config& config);
    static Result detect (const juce::File& file);

    /** The tempo of one window, with its confidence. */
    static float processWindow (const float* samples, int numSamples, double sampleRate, const Config& config, float& confidence);

    /** One level of decomposition; both bands have half the input's rate. */
    static void dwtDecompose (const std::vector<float>& input, std::vector<float>& approximation, std::vector<float>& detail);

    static void envelopeFilter (std::vector<float>& signal);
    static void rectifyAndNormalize (std::vector<float>& signal);
    static std::vector<float> downsample (const std::vector<float>& signal, int factor);

    /** One value for each lag from 0, relative to the value at lag 0. */
    static std::vector<float> autocorrelate (const std::vector<float>& signal);

    static float findBPMFromAutocorr (const std::vector<float>& autocorrelation, double sampleRate, int decimationFactor,
                                      const Config& config, float& confidence);
};

} // namespace kv5
