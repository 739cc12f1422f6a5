#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Finds the attacks in a block of audio: peaks of the spectral flux above a threshold and a minimum distance apart. */
class OnsetDetector
{
public:
    struct Result
    {
        std::vector<int> onsetSamples; ///< first sample of the frame whose flux peaks, ascending
        std::vector<float> strengths;  ///< that flux, relative to the largest of the buffer
    };

    /** All channels count, mixed to mono. The transform size must be a power of two, the hop positive. */
    static Result detect (const juce::AudioBuffer<float>& buffer, double sampleRate, int fftSize, int hopSize, float threshold, float minGapMs);

    /** The frames of the accepted peaks; of peaks closer than the gap the strongest stays. */
    static std::vector<int> pickPeaks (const std::vector<float>& flux, float threshold, int minGapFrames);

    static std::vector<float> samplesToTimes (const std::vector<int>& samples, double sampleRate);
};

} // namespace kv5
