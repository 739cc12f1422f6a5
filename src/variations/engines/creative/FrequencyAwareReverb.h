#pragma once

#include "variations/engines/AudioQualityAnalyzer.h"

namespace kv5
{

/** A small room of twelve combs, whose size suits the kind of drum. */
class FrequencyAwareReverb
{
public:
    static void apply (juce::AudioBuffer<float>&, double sampleRate, double size, double mix, const FrequencyProfile&);

    /** Every comb also recirculates the earlier ones, so the result can be far louder than the source. */
    static void applySimpleReverb (juce::AudioBuffer<float>&, double sampleRate, double size, double mix);
};

} // namespace kv5
