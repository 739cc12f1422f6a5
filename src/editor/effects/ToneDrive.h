#pragma once

#include "editor/effects/Biquad.h"
#include "editor/effects/TableEffect.h"

namespace kv4juce
{

/** Fewer bits and fewer samples. The hold runs on from one channel into the next. */
class BitcrusherProcessor final : public TableEffect
{
public:
    BitcrusherProcessor();
    void reset() override;

private:
    enum Row { bitDepth, rateReduction, mix };

    void render (juce::AudioBuffer<float>& buffer) override;

    float heldSample = 0.0f;
    juce::uint32 counter = 0;
};

/** Gain, a tanh curve, a tone filter and a limiter, in this order. */
class DistortionProcessor final : public TableEffect
{
public:
    DistortionProcessor();
    void reset() override;

private:
    enum Row { preGain, drive, tone, level, limiterCeiling, limiterEnabled };

    void prepareEngine() override;
    void render (juce::AudioBuffer<float>& buffer) override;
    void parameterChanged (size_t row, float oldValue) override;
    void updateToneFilter() noexcept;
    float waveshape (float sample) const noexcept;

    Biquad toneFilter;
    juce::dsp::Limiter<float> limiter;
};

/** Adds noise that follows the envelope of the signal.

    The noise is always the same, so that the export is what the preview played, and an edit that is opened again too.
*/
class RoZeruProcessor final : public TableEffect
{
public:
    RoZeruProcessor();
    void reset() override;

private:
    enum Row { noiseVolume, cutoffFrequency, envelopeFollow, noiseType };

    void render (juce::AudioBuffer<float>& buffer) override;
    float generateNoise() noexcept;
    float extractEnvelope (float sample) noexcept;

    juce::Random random;
    float envelope = 0.0f;
};

/** Turns the level down, never up, in the rhythm of one of four waves. */
class TremoloProcessor final : public TableEffect
{
public:
    TremoloProcessor();
    void reset() override { lfoRadians = 0.0; }

private:
    enum Row { rate, depth, phase, stereoPhase, waveform };

    void render (juce::AudioBuffer<float>& buffer) override;
    double generateLFO (double radians) const noexcept;

    double lfoRadians = 0.0;
};

} // namespace kv4juce
