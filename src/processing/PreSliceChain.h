#pragma once

#include "processing/ProcessingParams.h"

namespace kv5
{

/** The dynamics stages themselves: gate, expander, parallel compression, limiter and transient shaper.

    All work in place and keep their state from call to call, so that consecutive blocks sound like one signal.
    After the constructor nothing here allocates, locks or logs. Only one thread at a time may use it.
*/
class PreSliceChain
{
public:
    PreSliceChain();

    void prepare (double newSampleRate, int blockSize);
    void setParams (const ProcessingParams& newParams);
    const ProcessingParams& getParams() const noexcept { return params; }

    /** Makes the next block sound as if it came after silence. */
    void reset();

    void processGate (juce::AudioBuffer<float>& buffer) noexcept;
    void processExpander (juce::AudioBuffer<float>& buffer) noexcept;
    void processTransient (juce::AudioBuffer<float>& buffer) noexcept;

    // These leave all channels after the second as they are.
    void processNYCompression (juce::AudioBuffer<float>& buffer) noexcept;
    void processLimiter (juce::AudioBuffer<float>& buffer) noexcept;

    /** How far an envelope moves towards its target in one sample. */
    float calculateCoeff (float milliseconds) const noexcept;

    /** May be called from any thread. */
    double getSampleRate() const noexcept { return sampleRate; }

private:
    enum class GateState
    {
        closed,
        attack,
        open,
        hold,
        release
    };

    void updateCoefficients();
    void stepGate (float peak, float threshold, int holdSamples) noexcept;

    static constexpr int maxChannels = 2;

    std::atomic<double> sampleRate { 44100.0 };
    ProcessingParams params;

    GateState gateState = GateState::closed;
    float gateGain = 0.0f;
    int gateHoldCounter = 0; // in samples
    float gateAttackCoeff = 1.0f, gateReleaseCoeff = 1.0f;

    float expanderEnvelope = 0.0f; // in dB
    float expanderAttackCoeff = 1.0f, expanderReleaseCoeff = 1.0f;

    std::array<float, maxChannels> nyEnvelope {};
    std::array<juce::dsp::IIR::Filter<float>, maxChannels> nyLowPass;

    juce::dsp::Limiter<float> limiter;

    float transientFastEnvelope = 0.0f, transientSlowEnvelope = 0.0f;

    JUCE_DECLARE_NON_COPYABLE (PreSliceChain)
};

} // namespace kv5
