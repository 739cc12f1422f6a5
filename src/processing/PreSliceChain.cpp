#include "processing/PreSliceChain.h"

namespace kv5
{

/** Multiplies each frame by the gain that its highest peak of all channels asks for, so the stereo image stays. */
template <class GainForPeak>
static void applyLinkedGain (juce::AudioBuffer<float>& buffer, GainForPeak&& gainForPeak) noexcept
{
    auto* const* const channels = buffer.getArrayOfWritePointers();
    const auto numChannels = buffer.getNumChannels();

    for (int i = 0; i < buffer.getNumSamples(); ++i)
    {
        float peak = 0.0f;

        for (int channel = 0; channel < numChannels; ++channel)
            peak = std::max (peak, std::abs (channels[channel][i]));

        const float gain = gainForPeak (peak);

        for (int channel = 0; channel < numChannels; ++channel)
            channels[channel][i] *= gain;
    }
}

PreSliceChain::PreSliceChain()
{
    prepare (sampleRate, 512);
}

void PreSliceChain::prepare (double newSampleRate, int blockSize)
{
    sampleRate = newSampleRate;

    for (auto& filter : nyLowPass)
    {
        *filter.coefficients = juce::dsp::IIR::ArrayCoefficients<float>::makeLowPass (newSampleRate, 250.0f);
        filter.reset();
    }

    limiter.prepare ({ newSampleRate, (juce::uint32) blockSize, (juce::uint32) maxChannels });
    updateCoefficients();

    gateState = GateState::closed;
    gateGain = 0.0f;
    expanderEnvelope = 0.0f;
}

void PreSliceChain::setParams (const ProcessingParams& newParams)
{
    params = newParams;
    limiter.setThreshold (params.limiterCeiling);
    limiter.setRelease (params.limiterRelease);
    updateCoefficients();
}

void PreSliceChain::updateCoefficients()
{
    gateAttackCoeff = calculateCoeff (params.gateAttack);
    gateReleaseCoeff = calculateCoeff (params.gateRelease);
    expanderAttackCoeff = calculateCoeff (params.expanderAttack);
    expanderReleaseCoeff = calculateCoeff (params.expanderRelease);
}

float PreSliceChain::calculateCoeff (float milliseconds) const noexcept
{
    const auto rate = (float) getSampleRate();
    return milliseconds > 0.0f && rate > 0.0f ? 1.0f - std::exp (-1.0f / (milliseconds * 0.001f * rate)) : 1.0f;
}

void PreSliceChain::reset()
{
    gateState = GateState::closed;
    gateGain = 0.0f;
    gateHoldCounter = 0;
    expanderEnvelope = 0.0f;
    nyEnvelope.fill (0.0f);

    for (auto& filter : nyLowPass)
        filter.reset();

    limiter.reset();
    transientFastEnvelope = transientSlowEnvelope = 0.0f;
}

//==============================================================================
void PreSliceChain::processGate (juce::AudioBuffer<float>& buffer) noexcept
{
    const auto threshold = juce::Decibels::decibelsToGain (params.gateThreshold);
    const auto holdSamples = (int) ((double) (params.gateHold * 0.001f) * getSampleRate());

    applyLinkedGain (buffer, [&] (float peak)
                     {
                         stepGate (peak, threshold, holdSamples);
                         return gateGain;
                     });
}

void PreSliceChain::stepGate (float peak, float threshold, int holdSamples) noexcept
{
    switch (gateState)
    {
        case GateState::closed:
            if (peak > threshold)
                gateState = GateState::attack;
            break;

        case GateState::attack: // once begun it opens fully, however short the hit
            gateGain += (1.0f - gateGain) * gateAttackCoeff;

            if (gateGain >= 0.99f)
            {
                gateGain = 1.0f;
                gateState = GateState::open;
            }
            break;

        case GateState::open:
            if (peak < threshold)
            {
                gateHoldCounter = holdSamples;
                gateState = GateState::hold;
            }
            break;

        case GateState::hold:
            if (peak > threshold)
                gateState = GateState::open;
            else if (gateHoldCounter < 2)
                gateState = GateState::release;

            --gateHoldCounter;
            break;

        case GateState::release:
            gateGain -= gateGain * gateReleaseCoeff;

            if (gateGain <= 0.01f)
            {
                gateGain = 0.0f;
                gateState = GateState::closed;
            }

            if (peak > threshold)
                gateState = GateState::attack;
            break;
    }
}

void PreSliceChain::processExpander (juce::AudioBuffer<float>& buffer) noexcept
{
    const auto threshold = params.expanderThreshold;
    const auto ratio = std::max (params.expanderRatio, 1.0f); // a preset edited by hand may say 0

    applyLinkedGain (buffer, [&] (float peak)
                     {
                         const auto level = peak > 0.0001f ? std::max (20.0f * std::log10 (peak), -100.0f) : -96.0f;
                         const auto coeff = level > expanderEnvelope ? expanderAttackCoeff : expanderReleaseCoeff;
                         expanderEnvelope += (level - expanderEnvelope) * coeff;

                         return expanderEnvelope >= threshold ? 1.0f
                                                              : juce::Decibels::decibelsToGain ((expanderEnvelope - threshold) * (ratio - 1.0f) * (1.0f / ratio));
                     });
}

void PreSliceChain::processNYCompression (juce::AudioBuffer<float>& buffer) noexcept
{
    const auto amount = params.compressionAmount * 0.01f;

    for (int channel = 0; channel < std::min (maxChannels, buffer.getNumChannels()); ++channel)
    {
        auto* const samples = buffer.getWritePointer (channel);
        auto& lowPass = nyLowPass[(size_t) channel];
        auto envelope = nyEnvelope[(size_t) channel];

        for (int i = 0; i < buffer.getNumSamples(); ++i)
        {
            const auto level = std::abs (samples[i]);
            envelope = level + (envelope - level) * (envelope < level ? 0.9f : 0.999f);

            const auto squash = envelope > 0.5f ? 1.375f - 0.75f * envelope : 1.0f;
            samples[i] += amount * lowPass.processSample (squash * samples[i]);
        }

        nyEnvelope[(size_t) channel] = envelope;
    }
}

void PreSliceChain::processLimiter (juce::AudioBuffer<float>& buffer) noexcept
{
    auto block = juce::dsp::AudioBlock<float> (buffer).getSubsetChannelBlock (0, (size_t) std::min (maxChannels, buffer.getNumChannels()));
    limiter.process (juce::dsp::ProcessContextReplacing<float> (block));
}

void PreSliceChain::processTransient (juce::AudioBuffer<float>& buffer) noexcept
{
    const auto secondsPerSample = (float) (1.0 / getSampleRate());
    const auto fastAttack = std::exp (-10000.0f * secondsPerSample);   // 0.1 ms
    const auto slowAttack = std::exp (-49.999996f * secondsPerSample); // 20 ms
    const auto release = std::exp (-10.0f * secondsPerSample);         // 100 ms

    const auto follow = [release] (float& envelope, float peak, float attack)
    {
        envelope = peak + (envelope - peak) * (envelope < peak ? attack : release);
    };

    applyLinkedGain (buffer, [&] (float peak)
                     {
                         follow (transientFastEnvelope, peak, fastAttack);
                         follow (transientSlowEnvelope, peak, slowAttack);

                         const auto onset = std::max (0.0f, transientFastEnvelope - transientSlowEnvelope);
                         return juce::jlimit (0.1f, 4.0f, (1.0f + 4.0f * params.transientAttack * onset)
                                                              * (1.0f + 2.0f * params.transientSustain * (1.0f - onset)));
                     });
}

} // namespace kv5
