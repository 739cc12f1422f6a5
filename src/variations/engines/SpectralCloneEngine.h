#pragma once

#include "variations/VariationTypes.h"

namespace kv5
{

/** Mixes eight bands of noise in the balance that the target has in them, for as long as the target lasts. */
class SpectralCloneEngine final : public IVariationEngine
{
public:
    void setTarget (const juce::AudioBuffer<float>& target, double sampleRate) override;
    std::vector<juce::AudioBuffer<float>> generate (int count, std::optional<float>, std::optional<float>) override;

    /** The level in each band, lowest first, scaled so that the levels average 1. */
    std::vector<float> estimateBands (const juce::AudioBuffer<float>& audio) const;

private:
    juce::AudioBuffer<float> mixNoiseBands (const std::vector<float>& levels) const;

    juce::AudioBuffer<float> target_;
    double sampleRate_ = 44100.0;
};

} // namespace kv5
