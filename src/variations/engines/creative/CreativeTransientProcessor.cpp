#include "variations/engines/creative/CreativeTransientProcessor.h"
#include "variations/engines/EngineParameters.h"
#include "variations/engines/SharedEffects.h"

namespace kv5
{

namespace
{

constexpr TaggedLog logShield { "[SHIELD] [CreativeTransient] " };
constexpr TaggedLog logLevel { "[VOLUME] [CreativeNormalization] " };

/** The dry share at the start of the attack, by effect type. */
constexpr std::array shieldStrengths { 0.5f, 0.5f, 0.3f, 0.3f, 0.3f, 0.3f, 0.3f, 0.2f, 0.4f };

constexpr float silentLevel = 0.001f;
constexpr float lowestRms = 0.01f, highestRms = 0.25f;
constexpr float lowestGain = 0.5f, highestGain = 3.0f;

} // namespace

std::vector<float> CreativeTransientProcessor::createTransientShieldEnvelope (int numSamples, const TransientInfo& transient, EffectType type)
{
    std::vector<float> amounts ((size_t) numSamples, 1.0f);

    if (! transient.isStrong)
        return amounts;

    const auto strength = (size_t) type < shieldStrengths.size() ? shieldStrengths[(size_t) type] : 0.0f;
    const auto start = transient.startSample, end = transient.endSample;

    for (auto i = start; i < std::min (end, numSamples); ++i)
        amounts[(size_t) i] = 1.0f - strength * std::exp (-3.0f * (float) (i - start) / (float) (end - start));

    logShield ("Shield envelope created: " + juce::String (start) + "-" + juce::String (end) + ", strength=" + engine::fixed (strength, 2));
    return amounts;
}

void CreativeTransientProcessor::applyIntelligentNormalization (juce::AudioBuffer<float>& buffer, const TransientInfo&)
{
    const auto peak = engine::peakOf (buffer);

    if (peak <= silentLevel)
        return;

    const auto rms = (float) engine::rmsOf (buffer);
    const auto rmsGain = std::clamp (rms, lowestRms, highestRms) / rms;
    const auto gain = std::clamp (std::min (rmsGain, highestPeak / peak), lowestGain, highestGain);

    if (std::abs (gain - 1.0f) <= 0.01f)
        return;

    buffer.applyGain (gain);
    engine::logGain (logLevel, gain, peak, rms, silentLevel);
}

} // namespace kv5
