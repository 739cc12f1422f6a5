#include "variations/engines/DirectMorphEngine.h"
#include "variations/engines/SharedEffects.h"

namespace kv5
{

namespace
{

constexpr double lowestCrossoverHz = 200.0;
constexpr double highestCrossoverHz = 8000.0;
constexpr double envelopeWindowSeconds = 0.005;
constexpr float safePeak = 0.7f;

} // namespace

void DirectMorphEngine::setTarget (const juce::AudioBuffer<float>& target, double sampleRate)
{
    target_.makeCopyOf (target);
    sampleRate_ = sampleRate;
    extractEnvelope();
}

void DirectMorphEngine::extractEnvelope()
{
    const auto window = std::clamp ((int) (envelopeWindowSeconds * sampleRate_), 8, 1024);
    envelope_ = engine::rmsEnvelope (target_, window, window / 2);
}

std::vector<juce::AudioBuffer<float>> DirectMorphEngine::generate (int count, std::optional<float>, std::optional<float>)
{
    std::vector<juce::AudioBuffer<float>> variations;

    for (int i = 0; i < count; ++i)
        variations.push_back (morphOnce ((float) engine::randomUniform(), (float) engine::randomUniform()));

    return variations;
}

juce::AudioBuffer<float> DirectMorphEngine::morphOnce (float tone, float drive) const
{
    auto morphed = crossfadeBands (tone);
    engine::softClip (morphed, 1.0f + 3.0f * drive);
    modifyAttackDecay (morphed, 1.2f - 0.4f * tone, 0.8f + 0.4f * drive);
    engine::guardPeak (morphed, safePeak);
    return morphed;
}

juce::AudioBuffer<float> DirectMorphEngine::crossfadeBands (float tone) const
{
    const auto crossoverHz = juce::mapToLog10 ((double) tone, lowestCrossoverHz, highestCrossoverHz);

    auto low = target_, high = target_;
    engine::applyFilter (engine::lowPass (crossoverHz, sampleRate_), low);
    engine::applyFilter (engine::highPass (crossoverHz, sampleRate_), high);
    low.applyGain (1.0f - tone);

    for (int channel = 0; channel < low.getNumChannels(); ++channel)
        low.addFrom (channel, 0, high, channel, 0, low.getNumSamples(), tone);

    return low;
}

void DirectMorphEngine::modifyAttackDecay (juce::AudioBuffer<float>& buffer, float attackFactor, float decayFactor) const
{
    jassert ((size_t) buffer.getNumSamples() == envelope_.size());
    engine::bendEnvelope (buffer, envelope_, attackFactor, decayFactor);
}

} // namespace kv5
