#include "variations/engines/dynamic/TransientAwareProcessor.h"
#include "variations/engines/EngineParameters.h"
#include "variations/engines/SharedEffects.h"

namespace kv5
{

namespace
{

constexpr TaggedLog logShield { "[SHIELD] [TransientShield] " };
constexpr TaggedLog logLevel { "[VOLUME] [Normalization] " };

constexpr int samplesBeforeAttack = 100, samplesAfterAttack = 200;
constexpr float normalPeak = 0.95f, lowestNormalRms = 0.01f, highestNormalRms = 0.5f;

} // namespace

std::vector<float> TransientAwareProcessor::createTransientShieldEnvelope (int numSamples, const TransientInfo& transient, EffectType type)
{
    std::vector<float> amounts ((size_t) numSamples, 1.0f);
    const auto strength = getShieldingStrength (type);

    if (! transient.isStrong || strength <= 0.0f)
        return amounts;

    const auto start = transient.startSample, end = transient.endSample;
    logShield ("Shielding attack phase: samples " + juce::String (start) + "-" + juce::String (end) + ", strength=" + engine::fixed (strength, 2));

    const auto first = std::max (0, start - samplesBeforeAttack);
    const auto last = std::min (end + samplesAfterAttack, numSamples - 1);

    for (auto i = first; i <= last; ++i)
    {
        auto cover = 1.0f;

        if (i < start)
            cover = createCrossfadeCurve ((float) (i - first) / (float) (start - first));
        else if (i > end)
            cover = 1.0f - createCrossfadeCurve ((float) (i - end) / (float) (last - end));

        amounts[(size_t) i] = 1.0f - strength * cover;
    }

    return amounts;
}

float TransientAwareProcessor::getShieldingStrength (EffectType type)
{
    if (type <= EffectType::AmpMod)
        return 0.7f;

    if (type <= EffectType::Granular)
        return 0.5f;

    return type <= EffectType::TimeStretch ? 0.2f : 0.0f;
}

float TransientAwareProcessor::createCrossfadeCurve (float x)
{
    return (float) engine::raisedCosine (x);
}

void TransientAwareProcessor::applyIntelligentNormalization (juce::AudioBuffer<float>& buffer, const EnvelopeInfo&, const TransientInfo&)
{
    if (buffer.getNumSamples() == 0)
        return;

    const auto peak = engine::peakOf (buffer);
    const auto rms = (float) engine::rmsOf (buffer);
    const auto gain = calculateNormalizationGain (peak, rms, normalPeak, lowestNormalRms, highestNormalRms);

    if (std::abs (gain - 1.0f) <= 0.01f)
        return logLevel ("No adjustment needed (already optimal)");

    buffer.applyGain (gain);
    engine::logGain (logLevel, gain, peak, rms, 0.0f);
}

float TransientAwareProcessor::calculateNormalizationGain (float peak, float rms, float targetPeak, float minRms, float maxRms)
{
    if (! (peak >= 1.0e-8f))
        return 1.0f;

    const auto gain = targetPeak / peak;

    if (gain * rms < minRms)
    {
        logLevel ("Boosting quiet sample: RMS-based gain");
        return gain; // The RMS asks for more, but that would pass the target peak.
    }

    if (gain * rms > maxRms)
    {
        logLevel ("Reducing over-compressed sample: RMS-based gain");
        return maxRms / rms;
    }

    return gain;
}

} // namespace kv5
