#pragma once

#include "variations/VariationTypes.h"

namespace kv5
{

/** Keeps the target's timing and reshapes its tone, its drive and the curves of its attack and decay. */
class DirectMorphEngine final : public IVariationEngine
{
public:
    void setTarget (const juce::AudioBuffer<float>& target, double sampleRate) override;
    std::vector<juce::AudioBuffer<float>> generate (int count, std::optional<float>, std::optional<float>) override;

    /** Both from 0 to 1. The tone goes from dark with a steep attack to thin with a soft one; more drive also decays faster. */
    juce::AudioBuffer<float> morphOnce (float tone, float drive) const;

    /** Raises the target's envelope before and after its peak to these powers, and gives the buffer the difference.
        The buffer has the target's length.
    */
    void modifyAttackDecay (juce::AudioBuffer<float>& buffer, float attackFactor, float decayFactor) const;

private:
    void extractEnvelope();
    juce::AudioBuffer<float> crossfadeBands (float tone) const;

    juce::AudioBuffer<float> target_;
    double sampleRate_ = 44100.0;
    std::vector<float> envelope_;
};

} // namespace kv5
