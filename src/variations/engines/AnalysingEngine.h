#pragma once

#include "variations/VariationTypes.h"
#include "variations/engines/AudioQualityAnalyzer.h"

namespace kv5
{

/** The base of the engines that measure their target once and make all variations with that knowledge. */
class AnalysingEngine : public IVariationEngine
{
protected:
    void copyAndAnalyse (const juce::AudioBuffer<float>& target, double sampleRate)
    {
        target_.makeCopyOf (target);
        sampleRate_ = sampleRate;
        AudioQualityAnalyzer::analyze (target_, sampleRate_, transientInfo_, frequencyProfile_, envelopeInfo_);
    }

    juce::AudioBuffer<float> target_;
    double sampleRate_ = 44100.0;
    TransientInfo transientInfo_;
    FrequencyProfile frequencyProfile_;
    EnvelopeInfo envelopeInfo_;
};

} // namespace kv5
