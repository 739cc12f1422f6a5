#pragma once

#include "variations/engines/AnalysingEngine.h"
#include "variations/engines/EngineParameters.h"
#include "variations/engines/dynamic/TransientAwareProcessor.h"

namespace kv5
{

/** The dynamic engine. Every variation follows one of fifteen archetypes: a recipe that draws a few parameters for
    one fixed chain of effects. No archetype comes twice before all have had their turn.
*/
class FastSimpleVariationEngine final : public AnalysingEngine
{
public:
    using Buffer = juce::AudioBuffer<float>;

    void setTarget (const Buffer& target, double sampleRate) override;
    std::vector<Buffer> generate (int count, std::optional<float>, std::optional<float>) override;

    /** The target after the effects that the parameters name and the user's switches allow, levelled. */
    Buffer createCleanVariation (const ParameterMap& params) const;

    //==============================================================================
    // FastSimpleRecipes.cpp

    Buffer createReverseHighPitchVariation() const;
    Buffer createReverseLowPitchVariation() const;
    Buffer createHeavyDistortionVariation() const;
    Buffer createTapestopVariation() const;
    Buffer createStutterVariation() const;
    Buffer createBitcrushVariation() const;
    Buffer createPitchBendVariation() const;
    Buffer createSliceShuffleVariation() const;
    Buffer createAmplitudeModulationVariation() const;
    Buffer createCombinationEffectVariation() const;
    Buffer createExtremePitchVariation() const;
    Buffer createGranularChaosVariation() const;
    Buffer createRhythmicGateVariation() const;
    Buffer createFrequencyShiftVariation() const;
    Buffer createWildCardVariation() const;

    //==============================================================================
    // FastSimpleProcessors.cpp. All but the time stretch keep the length.

    static void applyReverse (Buffer&);

    /** Changes the speed by the nearest tenth from 0.6 to 1.4. */
    static void applyPitchShift (Buffer&, double ratio);

    /** Changes speed and length by a tenth at most. */
    static void applyTimeStretch (Buffer&, double ratio);

    void applyDistortion (Buffer&, double amount) const;
    static void applyNoise (Buffer&, double standardDeviation);
    void applyFreqShift (Buffer&, double hz) const;
    void applyTapestop (Buffer&, double intensity, double seconds) const;

    /** Fills the last share of the sound with repeats of its loudest chunk, which lasts 2 / rate seconds. */
    void applyStutter (Buffer&, double rate, double share) const;

    void applyBitcrush (Buffer&, double bits, double rateReduction) const;
    static void applyPitchBend (Buffer&, double semitones, double curve);
    static void applySliceShuffle (Buffer&, int numSlices, double swapsPerSlice);
    void applyAmpMod (Buffer&, double hz, double depth) const;

private:
    ParameterMap constrained (ParameterMap) const;
    void applySteadyEffects (Buffer&, const ParameterMap&) const;
    void applyChanceEffects (Buffer&, const ParameterMap&) const;
    void normalise (Buffer&) const;

    /** Runs an effect on the buffer and, if the user wants that, takes most of it back inside a strong attack. */
    void applyShielded (Buffer&, TransientAwareProcessor::EffectType, const std::function<void()>& effect) const;
};

} // namespace kv5
