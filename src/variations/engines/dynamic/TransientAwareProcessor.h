#pragma once

#include "variations/engines/AudioQualityAnalyzer.h"

namespace kv5
{

/** Keeps the dynamic engine's effects off a strong attack, and levels its finished variations. */
class TransientAwareProcessor
{
public:
    /** In the order of the harm they do to an attack. */
    enum class EffectType
    {
        Distortion,
        Bitcrush,
        FreqShift,
        AmpMod,
        Noise,
        Stutter,
        SliceShuffle,
        Granular,
        PitchShift,
        TimeStretch,
        Reverse,
        Amplitude,
        Tapestop,
        PitchBend,
        FormantShift
    };

    /** How much of the effect each sample gets: all of it, but less in and around a strong attack. */
    static std::vector<float> createTransientShieldEnvelope (int numSamples, const TransientInfo&, EffectType);

    /** The share of the dry sound that the attack keeps. */
    static float getShieldingStrength (EffectType);

    /** A raised cosine from 0 to 1. */
    static float createCrossfadeCurve (float x);

    /** Brings the peak to 0.95, or a dense sound only to an RMS of 0.5. */
    static void applyIntelligentNormalization (juce::AudioBuffer<float>&, const EnvelopeInfo&, const TransientInfo&);

    static float calculateNormalizationGain (float peak, float rms, float targetPeak, float minRms, float maxRms);
};

} // namespace kv5
