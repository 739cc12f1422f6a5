#include "variations/engines/SpectralCloneEngine.h"
#include "variations/engines/EngineSupport.h"

namespace kv5
{

namespace
{

constexpr std::array bandCentresHz { 120.0, 200.0, 330.0, 550.0, 900.0, 1500.0, 2500.0, 4000.0 };
constexpr float bandQ = 1.0f;
constexpr float lowestLevel = 1.0e-4f;
constexpr double gainSpread = 0.15;
constexpr float safePeak = 0.8f;

} // namespace

void SpectralCloneEngine::setTarget (const juce::AudioBuffer<float>& target, double sampleRate)
{
    target_.makeCopyOf (target);
    sampleRate_ = sampleRate;
}

std::vector<juce::AudioBuffer<float>> SpectralCloneEngine::generate (int count, std::optional<float>, std::optional<float>)
{
    const auto levels = estimateBands (target_);
    std::vector<juce::AudioBuffer<float>> variations;

    for (int i = 0; i < count; ++i)
        variations.push_back (mixNoiseBands (levels));

    return variations;
}

std::vector<float> SpectralCloneEngine::estimateBands (const juce::AudioBuffer<float>& audio) const
{
    std::vector<float> levels;

    for (const auto centreHz : bandCentresHz)
    {
        auto band = audio;
        engine::applyFilter (engine::bandPass (centreHz, sampleRate_, bandQ), band);
        levels.push_back (std::max (lowestLevel, (float) engine::rmsOf (band)));
    }

    const auto mean = std::accumulate (levels.begin(), levels.end(), 0.0) / (double) levels.size();

    for (auto& level : levels)
        level = (float) (level / mean);

    return levels;
}

juce::AudioBuffer<float> SpectralCloneEngine::mixNoiseBands (const std::vector<float>& levels) const
{
    const auto length = std::max (1, target_.getNumSamples());
    std::vector<float> noise ((size_t) length);
    juce::AudioBuffer<float> mix (std::max (1, target_.getNumChannels()), length);
    mix.clear();

    for (size_t band = 0; band < bandCentresHz.size(); ++band)
    {
        const auto filter = engine::bandPass (bandCentresHz[band], sampleRate_, bandQ);
        const auto gain = levels[band] * (float) engine::randomUniform (1.0 - gainSpread, 1.0 + gainSpread);

        for (int channel = 0; channel < mix.getNumChannels(); ++channel)
        {
            engine::fillWithNoise (noise.data(), length);
            engine::applyFilter (filter, noise.data(), length);
            mix.addFrom (channel, 0, noise.data(), length, gain);
        }
    }

    engine::guardPeak (mix, safePeak);
    return mix;
}

} // namespace kv5
