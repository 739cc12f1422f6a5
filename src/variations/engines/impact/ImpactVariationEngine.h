#pragma once

#include "variations/engines/AnalysingEngine.h"

namespace kv5
{

/** Makes a hit huge: a jump in pitch, a reverb, a delay and a wide image, with seconds of tail to ring out in.
    The first variation of a batch is reversed, and from ten on another in the middle.
*/
class ImpactVariationEngine final : public AnalysingEngine
{
public:
    using Buffer = juce::AudioBuffer<float>;
    using Parameters = std::map<std::string, double>;

    ImpactVariationEngine();

    void setTarget (const Buffer& target, double sampleRate) override;
    std::vector<Buffer> generate (int count, std::optional<float>, std::optional<float>) override;

    /** Every variation has the same odds, whatever its place in the batch. */
    static Parameters generateImpactParams (int variationIndex, int count);

    Buffer createImpactVariation (const Parameters&) const;

    //==============================================================================
    // ImpactProcessors.cpp. All keep the length; reverb, reversal and what is stereo concern the first two channels.

    /** Changes the speed. */
    static void applyDramaticPitchShift (Buffer&, double ratio);

    /** Fades in over a share of the length, into a reverb. */
    static void applySwellEffect (Buffer&, double share, double reverbMix);

    /** A mix of 1 is half wet. The room is tuned in samples, so it is smaller at high rates. */
    static void applyMassiveReverb (Buffer&, double size, double decay, double mix);

    static void applyShimmerReverb (Buffer&, double size, double mix, double shimmerRatio);

    /** Everything is cut off at the gate's position, a share of the length. */
    static void applyGateReverb (Buffer&, double size, double gatePosition, double mix);

    /** A mix of 1 is half wet. */
    void applyLongDelay (Buffer&, double seconds, double feedback, double mix) const;

    void applyPingPongDelay (Buffer&, double seconds, double feedback, double mix) const;

    /** The echoes come backwards, and lead to the hit at the very end. */
    void applyReverseDelay (Buffer&, double seconds, double mix) const;

    static void applyMassiveStereoWidth (Buffer&, double width);
    static void applyImpactNormalization (Buffer&);
    static void applyReverseWithTail (Buffer&, double mix);

private:
    Buffer targetWithTail (const Parameters&) const;
    void logToggles() const;

    // The stages, in their order.
    void reverseHit (Buffer&, const Parameters&) const;
    void shiftPitch (Buffer&, const Parameters&) const;
    void swell (Buffer&, const Parameters&) const;
    void addReverb (Buffer&, const Parameters&) const;
    void addDelay (Buffer&, const Parameters&) const;
    void widen (Buffer&, const Parameters&) const;
};

} // namespace kv5
