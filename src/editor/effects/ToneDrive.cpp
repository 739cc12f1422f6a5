#include "editor/effects/ToneDrive.h"

#include "editor/effects/EffectTools.h"

namespace kv4juce
{

BitcrusherProcessor::BitcrusherProcessor()
    : TableEffect ("Bitcrusher", { { "bit_depth",            16.0f, 1.0f, 16.0f },
                                   { "sample_rate_reduction", 1.0f, 1.0f, 50.0f },
                                   { "mix",                   1.0f, 0.0f,  1.0f } })
{
}

void BitcrusherProcessor::reset()
{
    heldSample = 0.0f;
    counter = 0;
}

void BitcrusherProcessor::render (juce::AudioBuffer<float>& buffer)
{
    const auto holds = get (rateReduction) > 1.0f, quantises = get (bitDepth) < 16.0f;
    const auto holdLength = (juce::uint32) get (rateReduction);
    const auto step = 2.0f * std::exp2 (-get (bitDepth));
    const auto wetShare = get (mix);

    transformSamples (buffer, [&] (float sample)
    {
        if (! holds || counter++ % holdLength == 0)
            heldSample = quantises ? juce::jlimit (-1.0f, 1.0f, step * std::round (sample / step)) : sample;

        return blend (sample, heldSample, wetShare);
    });
}

//==============================================================================
DistortionProcessor::DistortionProcessor()
    : TableEffect ("Distortion", { { "pre_gain",         0.0f, -20.0f, 20.0f },
                                   { "drive",            0.5f,   0.0f,  1.0f },
                                   { "tone",             0.5f,   0.0f,  1.0f },
                                   { "level",            0.5f,   0.0f,  1.0f },
                                   { "limiter_ceiling", -0.1f, -20.0f,  0.0f },
                                   { "limiter_enabled",  1.0f,   0.0f,  1.0f, ParameterRule::onAboveHalf } })
{
}

void DistortionProcessor::prepareEngine()
{
    constexpr float limiterReleaseMs = 10.0f;

    limiter.setThreshold (get (limiterCeiling));
    limiter.setRelease (limiterReleaseMs);
    limiter.prepare (getSpec());

    toneFilter.prepare (getSpec().numChannels);
    updateToneFilter();

    traceOffline ("[DISTORTION] Prepared with built-in limiter ceiling: ", get (limiterCeiling), " dB");
}

void DistortionProcessor::reset()
{
    toneFilter.reset();
    limiter.reset();
}

void DistortionProcessor::updateToneFilter() noexcept
{
    toneFilter.setLowPass (getSampleRate(), 500.0 + 8000.0 * get (tone), 1.0 / juce::MathConstants<double>::sqrt2);
}

float DistortionProcessor::waveshape (float sample) const noexcept
{
    return std::tanh (sample * (1.0f + 9.0f * get (drive)));
}

void DistortionProcessor::render (juce::AudioBuffer<float>& buffer)
{
    prepareForChannelsOf (buffer);
    traceOffline ("[DISTORTION] Processing: preGain=", get (preGain), "dB, drive=", get (drive), ", tone=", get (tone),
                  ", level=", get (level), ", limiterCeiling=", get (limiterCeiling), "dB");

    const auto inputGain = juce::Decibels::decibelsToGain (get (preGain));
    buffer.applyGain (inputGain);
    traceOffline ("[DISTORTION] Applied pre-gain: ", get (preGain), "dB (linear=", inputGain, ")");

    transformSamples (buffer, [this] (float sample) { return waveshape (sample) * get (level); });
    traceOffline ("[DISTORTION] Applied waveshaping with drive=", get (drive), ", level=", get (level));

    toneFilter.process (buffer);
    traceOffline ("[DISTORTION] Applied tone filter");

    if (isOn (limiterEnabled))
    {
        runInPlace (limiter, buffer);
        traceOffline ("[DISTORTION] Applied built-in limiter with ceiling=", get (limiterCeiling), "dB");
    }
}

void DistortionProcessor::parameterChanged (size_t row, float)
{
    updateToneFilter();
    limiter.setThreshold (get (limiterCeiling));

    switch ((Row) row)
    {
        case preGain:        return trace ("[DISTORTION] Pre-gain set: ", get (row), " dB");
        case drive:          return trace ("[DISTORTION] Drive set: ", get (row));
        case tone:           return trace ("[DISTORTION] Tone set: ", get (row));
        case level:          return trace ("[DISTORTION] Level set: ", get (row));
        case limiterCeiling: return trace ("[DISTORTION] Limiter ceiling set: ", get (row), " dB");
        case limiterEnabled: return trace ("[DISTORTION] Limiter enabled: ", isOn (row) ? "ON" : "OFF");
    }
}

//==============================================================================
RoZeruProcessor::RoZeruProcessor()
    : TableEffect ("RoZeru+", { { "noise_volume",      0.2f,    0.0f,     1.0f },
                                { "cutoff_freq",    8000.0f, 1000.0f, 20000.0f }, // kept for sessions and presets; not heard
                                { "envelope_follow",   0.8f,    0.0f,     1.0f },
                                { "noise_type",        0.0f,    0.0f,     2.0f, ParameterRule::truncated } })
{
}

void RoZeruProcessor::reset()
{
    random.setSeed (0);
    envelope = 0.0f;
}

float RoZeruProcessor::generateNoise() noexcept
{
    constexpr float widthOfType[] { 2.0f, 1.4f, 1.0f };
    return widthOfType[(int) get (noiseType)] * (random.nextFloat() - 0.5f);
}

float RoZeruProcessor::extractEnvelope (float sample) noexcept
{
    const auto magnitude = std::abs (sample);
    const auto inertia = magnitude > envelope ? 0.9f : 0.999f;

    return envelope = inertia * envelope + (1.0f - inertia) * magnitude;
}

void RoZeruProcessor::render (juce::AudioBuffer<float>& buffer)
{
    const auto amount = get (noiseVolume) * get (envelopeFollow);
    transformSamples (buffer, [&] (float sample) { return sample + amount * extractEnvelope (sample) * generateNoise(); });
}

//==============================================================================
namespace
{
constexpr auto pi = juce::MathConstants<double>::pi, twoPi = juce::MathConstants<double>::twoPi;
} // namespace

TremoloProcessor::TremoloProcessor()
    : TableEffect ("Tremolo", { { "rate",         4.0f, 0.1f, 20.0f },
                                { "depth",        0.5f, 0.0f,  1.0f },
                                { "phase",        0.0f, 0.0f,  1.0f },
                                { "stereo_phase", 0.0f, 0.0f,  1.0f },
                                { "waveform",     0.0f, 0.0f,  3.0f, ParameterRule::roundedToEven } })
{
}

double TremoloProcessor::generateLFO (double radians) const noexcept
{
    enum Shape { sine, triangle, square, sawtooth };
    const auto halfTurns = std::fmod (radians, twoPi) / pi;

    switch ((Shape) (int) get (waveform))
    {
        case triangle: return halfTurns < 1.0 ? 2.0 * halfTurns - 1.0 : 3.0 - 2.0 * halfTurns;
        case square:   return halfTurns <= 1.0 ? 1.0 : -1.0;
        case sawtooth: return halfTurns - 1.0;
        case sine:     break;
    }

    return std::sin (radians);
}

void TremoloProcessor::render (juce::AudioBuffer<float>& buffer)
{
    const auto startRadians = lfoRadians, radiansPerSample = twoPi * get (rate) / getSampleRate();

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        const auto offset = twoPi * get (phase) + (channel == 1 ? twoPi * get (stereoPhase) : 0.0);
        auto* samples = buffer.getWritePointer (channel);
        lfoRadians = startRadians;

        for (int i = 0; i < buffer.getNumSamples(); ++i)
        {
            samples[i] *= (float) std::min (1.0, 1.0 + 0.5 * get (depth) * generateLFO (lfoRadians + offset));
            lfoRadians += radiansPerSample;

            if (lfoRadians >= twoPi)
                lfoRadians -= twoPi;
        }
    }
}

} // namespace kv4juce
