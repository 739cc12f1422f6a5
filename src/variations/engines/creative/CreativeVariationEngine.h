#pragma once

#include "variations/engines/AnalysingEngine.h"
#include "variations/engines/EngineParameters.h"
#include "variations/engines/creative/CreativeTransientProcessor.h"

namespace kv5
{

/** Sends the target through a long chain of effects, whose settings and, for most of them, whether they run at all are
    drawn for each variation. The first of a batch is reversed. Length and channels stay the target's.
*/
class CreativeVariationEngine final : public AnalysingEngine
{
public:
    using Buffer = juce::AudioBuffer<float>;

    void setTarget (const Buffer& target, double sampleRate) override;
    std::vector<Buffer> generate (int count, std::optional<float>, std::optional<float>) override;

    /** The switches choose between forms of an effect; none turns an effect off. */
    void setEffectToggles (const EffectToggles&) override;

    /** Every variation has the same odds, whatever its place in the batch. */
    static ParameterMap generateCreativeParams (int variationIndex, int count);

    Buffer createCreativeVariation (ParameterMap params) const;

    //==============================================================================
    // CreativeProcessors.cpp

    /** Changes the speed within the buffer's length. */
    static void applyPitchShift (Buffer&, double ratio);
    void applyPitchShiftWithTransientProtection (Buffer&, double ratio) const;

    /** Three voices, a third of a cycle apart. */
    void applySimpleChorus (Buffer&, double hz, double depth) const;
    void applyChorusWithTransientProtection (Buffer&, double hz, double depth) const;

    void applySimpleReverb (Buffer&, double size, double mix) const;
    void applyReverbWithTransientProtection (Buffer&, double size, double mix) const;

    void applyPhaserEffect (Buffer&, double hz, double depth) const;
    void applyFlangerEffect (Buffer&, double hz, double depth) const;
    void applyTapestop (Buffer&, double intensity, double seconds) const;

    /** A curve of 0.5 or more bends early, a lower one late. Positive semitones slow the sound down. */
    static void applyPitchBend (Buffer&, float semitones, float curve);

    static void applySliceShuffle (Buffer&, int numSlices, float swapsPerSlice);

private:
    // The chain, in its order.
    void constrain (ParameterMap&) const;
    void changePitchAndTone (Buffer&, const ParameterMap&) const;
    void addChorus (Buffer&, const ParameterMap&) const;
    void addReverb (Buffer&, const ParameterMap&) const;
    void modulate (Buffer&, const ParameterMap&) const;
    void mangle (Buffer&, const ParameterMap&) const;
    void normalise (Buffer&) const;

    // CreativeProcessors.cpp
    void applyLowPass (Buffer&, double hz) const;
    static void applyHarmonicDistortion (Buffer&, double amount);
    void applyStutter (Buffer&, float secondsOpen, float shareOpen) const;
    static void applyBitcrush (Buffer&, int bits, int numHeld);
    void applyShielded (Buffer&, CreativeTransientProcessor::EffectType, const char* effectName, const std::function<void()>& effect) const;

    bool protectsAttack() const noexcept { return effectToggles_.intelligentPreserveTransients && transientInfo_.isStrong; }

    EffectToggles effectToggles_;
};

} // namespace kv5
