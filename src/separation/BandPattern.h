#pragma once

#include "core/Juce.h"

namespace kv5
{

/** On which steps one band of a loop is hit. */
struct BandPattern
{
    float rms = 0.0f; ///< Of the whole band.
    int hitCount = 0;
    std::vector<bool> pattern; ///< One flag a step.
    bool hasSignal = false;

    /** Divides the first channel into equal steps and compares each with the whole. The index, from 0 for the lowest
        band to 4, chooses the thresholds: the higher the band, the less a hit has to stand out.
    */
    static BandPattern detect (int bandIndex, const juce::AudioBuffer<float>& band, int numSteps);

    /** "X...X...", with a stroke after every sixteen steps. */
    juce::String toText() const;
};

} // namespace kv5
