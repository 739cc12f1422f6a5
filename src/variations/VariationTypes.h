#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The user's switches for the effects of the engines. A prefix names the engine that a switch is meant for. */
struct EffectToggles
{
    bool dynamicReverse = true;
    bool dynamicPitchShift = true;
    bool dynamicDistortion = true;
    bool dynamicNoise = true;
    bool dynamicFreqShift = true;
    bool dynamicTapeStop = true;
    bool dynamicStutter = true;
    bool dynamicBitcrush = true;
    bool dynamicPitchBend = true;
    bool dynamicSliceShuffle = true;
    bool dynamicAmpMod = true;
    bool dynamicTimeStretch = true;
    bool dynamicAmplitude = true;

    bool creativeReverb = true;
    bool creativeDelay = true;
    bool creativeChorus = true;

    bool impactReverb = true;
    bool impactDelay = true;
    bool impactStereoWidth = true;
    bool impactPitchShift = true;
    bool impactReverse = true;
    bool impactSwell = true;
    double impactReverbMix = 0.35;

    bool intelligentPreserveTransients = true;
    bool intelligentConstraints = true;
    bool intelligentNormalization = true;
};

/** Makes new samples from one. An engine serves one job on one thread, and can't be interrupted. */
class IVariationEngine
{
public:
    virtual ~IVariationEngine() = default;

    /** Gives the engine the sample to start from, which may be empty. The engine copies what it needs. */
    virtual void setTarget (const juce::AudioBuffer<float>& target, double sampleRate) = 0;

    /** The variations, at the target's rate. Each may have its own length and number of channels. */
    virtual std::vector<juce::AudioBuffer<float>> generate (int count, std::optional<float> mutationRate,
                                                            std::optional<float> mutationStrength) = 0;

    virtual void setEffectToggles (const EffectToggles& toggles) { toggles_ = toggles; }

protected:
    EffectToggles toggles_;
};

} // namespace kv5
