#include "variations/engines/DDSPNoiseEngine.h"
#include "variations/engines/EngineSupport.h"

namespace kv5
{

namespace
{

constexpr std::array cutoffsHz { 1000.0, 2500.0, 4000.0 };
constexpr double envelopeWindowSeconds = 0.003;
constexpr float safePeak = 0.7f;

} // namespace

void DDSPNoiseEngine::setTarget (const juce::AudioBuffer<float>& target, double sampleRate)
{
    target_.makeCopyOf (target);
    sampleRate_ = sampleRate;
    extractEnvelope();
}

void DDSPNoiseEngine::extractEnvelope()
{
    const auto window = std::clamp ((int) (envelopeWindowSeconds * sampleRate_), 8, 512);
    envelope_ = engine::rmsEnvelope (target_, window, window / 2);
}

std::vector<juce::AudioBuffer<float>> DDSPNoiseEngine::generate (int count, std::optional<float>, std::optional<float>)
{
    std::vector<juce::AudioBuffer<float>> variations;

    for (int i = 0; i < count; ++i)
        variations.push_back (shapedNoise (cutoffsHz[(size_t) i % cutoffsHz.size()]));

    return variations;
}

juce::AudioBuffer<float> DDSPNoiseEngine::shapedNoise (double cutoffHz) const
{
    const engine::FilterDesign filters[] { engine::lowPass (cutoffHz, sampleRate_), engine::highPass (cutoffHz / 2.0, sampleRate_) };
    juce::AudioBuffer<float> noise (std::max (1, target_.getNumChannels()), std::max (1, target_.getNumSamples()));

    for (int channel = 0; channel < noise.getNumChannels(); ++channel)
    {
        auto* samples = noise.getWritePointer (channel);
        engine::fillWithNoise (samples, noise.getNumSamples());
        engine::applyFilter (filters[channel % 2], samples, noise.getNumSamples());
        juce::FloatVectorOperations::multiply (samples, envelope_.data(), envelope_.size());
    }

    engine::guardPeak (noise, safePeak);
    return noise;
}

} // namespace kv5
