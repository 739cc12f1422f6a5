#pragma once

#include "variations/VariationTypes.h"

namespace kv5
{

/** Fills the target's loudness contour with filtered noise: dark in the even channels, bright in the odd ones. */
class DDSPNoiseEngine final : public IVariationEngine
{
public:
    void setTarget (const juce::AudioBuffer<float>& target, double sampleRate) override;
    std::vector<juce::AudioBuffer<float>> generate (int count, std::optional<float>, std::optional<float>) override;

private:
    void extractEnvelope();
    juce::AudioBuffer<float> shapedNoise (double cutoffHz) const;

    juce::AudioBuffer<float> target_;
    double sampleRate_ = 44100.0;
    std::vector<float> envelope_;
};

} // namespace kv5
