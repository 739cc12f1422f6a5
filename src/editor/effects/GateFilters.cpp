#include "editor/effects/GateFilters.h"

#include "editor/effects/EffectTools.h"

namespace kv4juce
{

NoiseGateProcessor::NoiseGateProcessor()
    : TableEffect ("Noise Gate", { { "threshold",       0.3f, 0.01f, 1.0f },
                                   { "reduction",       2.0f, 0.1f,  3.0f },
                                   { "preservation",    0.1f, 0.01f, 0.5f },
                                   { "frequency_focus", 1.5f, 0.1f,  3.0f } }) // kept for sessions and presets; not heard
{
}

void NoiseGateProcessor::render (juce::AudioBuffer<float>& buffer)
{
    // The level outlasts the waves of a bass, and a fading one has to fall somewhat below the threshold: a gate that closed
    // within each wave would distort.
    constexpr double levelSeconds = 0.05, closingSeconds = 0.02;
    const auto levelFall = (float) std::exp (-1.0 / (levelSeconds * getSampleRate()));
    const auto closing = (float) std::exp (-1.0 / (closingSeconds * getSampleRate()));

    const auto opensAt = get (threshold), closesAt = 0.7f * opensAt;
    const auto closedGain = std::max (1.5f - 0.5f * get (reduction), get (preservation));

    for (int i = 0; i < buffer.getNumSamples(); ++i)
    {
        level = std::max (level * levelFall, buffer.getMagnitude (i, 1));
        openness = level >= (openness < 1.0f ? opensAt : closesAt) ? 1.0f : openness * closing;
        buffer.applyGain (i, 1, blend (closedGain, 1.0f, openness));
    }
}

//==============================================================================
PassFilterEffect::PassFilterEffect (const char* effectName, const ParameterRule& cutoffRule)
    : FilterBankEffect (effectName, 1, { cutoffRule,
                                         { "resonance", 0.1f,   0.0f,  0.9f },
                                         { "gain",      0.0f, -12.0f, 12.0f } }) // kept for sessions and presets; not heard
{
}

HighPassFilterProcessor::HighPassFilterProcessor() : PassFilterEffect ("High-Pass Filter", { "cutoff", 200.0f, 20.0f, 8000.0f }) {}

void HighPassFilterProcessor::updateFilters()
{
    bands.front().setHighPass (getSampleRate(), getCutoff(), getQ());
}

LowPassFilterProcessor::LowPassFilterProcessor() : PassFilterEffect ("Low-Pass Filter", { "cutoff", 8000.0f, 100.0f, 20000.0f }) {}

void LowPassFilterProcessor::updateFilters()
{
    bands.front().setLowPass (getSampleRate(), getCutoff(), getQ());
}

} // namespace kv4juce
