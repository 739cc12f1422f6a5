#pragma once

#include "variations/VariationTypes.h"
#include "variations/engines/simple/AdvancedVariationGenome.h"

namespace kv5
{

/** Changes a sample's level, drive and tone, but not its timing. Every variation is a mutation of the same neutral
    genome; the last of a batch is reversed.
*/
class SimpleVariationEngine final : public IVariationEngine
{
public:
    using Buffer = juce::AudioBuffer<float>;

    void setTarget (const Buffer& target, double sampleRate) override;
    std::vector<Buffer> generate (int count, std::optional<float> mutationRate, std::optional<float> mutationStrength) override;

    Buffer createVariation (const AdvancedVariationGenome&) const;

    /** Values that replace the genome's in every variation, whatever their range. */
    ParameterMap paramOverrides_;

    //==============================================================================
    // SimpleProcessors.cpp. Where an envelope is followed it is that of the untouched target.

    static float peakAbs (const Buffer&);
    static void applyAmplitude (Buffer&, double gain);

    /** A curve above 1 pushes the quiet parts down, one below 1 lifts them. */
    void applyEnvelopeCurve (Buffer&, double curve) const;
    void modifyAttackDecay (Buffer&, double attackCurve, double decayCurve) const;

    /** The level is relative to the buffer's RMS. */
    void addShapedNoise (Buffer&, double level) const;

    static void applyHarmonicEmphasis (Buffer&, double hardness);
    static void maybeReverse (Buffer&, double probability);
    static void applySaturation (Buffer&, double mix);
    static void applyHarmonicEnhance (Buffer&, double amount);
    static void applyCompression (Buffer&, double ratio);

    /** Linear gains for the bands below 200 Hz, up to 2 kHz, and above. */
    void applySimpleEQ (Buffer&, double low, double mid, double high) const;

    //==============================================================================
    // SimpleShifters.cpp. No part of the chain.

    /** Faster and higher by the factor, within the same length. */
    static Buffer timeStretch (const Buffer&, double factor);

    /** Faster, higher and shorter by the factor. */
    static Buffer resampleFactor (const Buffer&, double factor);

    static void applyPitchShift (Buffer&, double semitones);

    /** Shortens the sound as the interval would, within the same length, and leaves its pitch. */
    static Buffer phaseVocoderPitchShift (const Buffer&, double semitones);

    void applyFreqShift (Buffer&, double hz) const;

private:
    void extractEnvelope();
    void applyCoreVariations (Buffer&, const AdvancedVariationGenome&) const;
    void applyEffects (Buffer&, const AdvancedVariationGenome&) const;

    Buffer target_;
    double sampleRate_ = 44100.0;
    std::vector<float> envelope_;
    const AdvancedVariationGenome baseGenome_ { MutationConfig::Default() };
};

} // namespace kv5
