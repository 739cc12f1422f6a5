#pragma once

#include "variations/VariationTypes.h"

namespace kv5
{

/** Synthesises mono kicks and snares. Of the target it takes only the sample rate. */
class PowerSynthEngine final : public IVariationEngine
{
public:
    void setTarget (const juce::AudioBuffer<float>& target, double sampleRate) override;
    std::vector<juce::AudioBuffer<float>> generate (int count, std::optional<float>, std::optional<float>) override;

    /** A decaying sine that glides from one frequency towards the other. */
    juce::AudioBuffer<float> synthKick (double seconds, float startHz, float endHz) const;

    /** A decaying blend of a low tone and white noise; noiseMix is from 0 to 1. */
    juce::AudioBuffer<float> synthSnare (double seconds, float noiseMix) const;

private:
    int lengthOf (double seconds) const;

    double sampleRate_ = 44100.0;
};

} // namespace kv5
