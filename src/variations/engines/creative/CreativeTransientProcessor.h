#pragma once

#include "variations/engines/AudioQualityAnalyzer.h"

namespace kv5
{

/** Keeps the creative engine's effects off a strong attack, and levels its finished variations. */
class CreativeTransientProcessor
{
public:
    enum class EffectType
    {
        Reverb,
        Delay,
        Chorus,
        Phaser,
        Flanger,
        RingMod,
        FreqShift,
        Filter,
        PitchShift
    };

    /** How much of the effect each sample gets: less at the start of a strong attack, nearly all again by its end. */
    static std::vector<float> createTransientShieldEnvelope (int numSamples, const TransientInfo&, EffectType);

    /** Moves the RMS towards 0.01 to 0.25 and the peak below 0.92, by a gain of 0.5 to 3. */
    static void applyIntelligentNormalization (juce::AudioBuffer<float>&, const TransientInfo&);

    static constexpr float highestPeak = 0.92f;
};

} // namespace kv5
