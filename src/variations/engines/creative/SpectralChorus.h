#pragma once

#include "variations/engines/AudioQualityAnalyzer.h"

namespace kv5
{

/** A chorus of one voice that sways less on drums whose weight lies low. */
class SpectralChorus
{
public:
    static void apply (juce::AudioBuffer<float>&, double sampleRate, double hz, double depth, const FrequencyProfile&);

    /** The voice follows 10 ms behind, give or take the depth's share of that. */
    static void applySimpleChorus (juce::AudioBuffer<float>&, double sampleRate, double hz, double depth);
};

} // namespace kv5
