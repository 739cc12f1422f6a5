#include "separation/ShapedBands.h"

namespace kv5
{

static auto fieldsOf (const BandProcessor::Settings& settings)
{
    return std::tie (settings.highPassAmount, settings.lowPassAmount, settings.floorGateEnabled, settings.floorThreshold,
                     settings.ceilingGateEnabled, settings.ceilingThreshold, settings.transientBoostDb);
}

static constexpr int leadInSamples = SpectralSeparator::fadeInSamples;

static juce::AudioBuffer<float> withLeadIn (const juce::AudioBuffer<float>& loop)
{
    if (loop.getNumSamples() == 0)
        return loop;

    juce::AudioBuffer<float> longer (loop.getNumChannels(), leadInSamples + loop.getNumSamples());
    longer.clear();

    for (int channel = 0; channel < loop.getNumChannels(); ++channel)
        longer.copyFrom (channel, leadInSamples, loop, channel, 0, loop.getNumSamples());

    return longer;
}

static juce::AudioBuffer<float> withoutLeadIn (const juce::AudioBuffer<float>& band)
{
    juce::AudioBuffer<float> shorter (band.getNumChannels(), band.getNumSamples() - leadInSamples);

    for (int channel = 0; channel < band.getNumChannels(); ++channel)
        shorter.copyFrom (channel, 0, band, channel, leadInSamples, shorter.getNumSamples());

    return shorter;
}

static std::shared_ptr<const juce::AudioBuffer<float>> withinFullScale (std::shared_ptr<const juce::AudioBuffer<float>> band)
{
    const auto peak = band->getMagnitude (0, band->getNumSamples());

    if (peak <= 1.0f)
        return band;

    auto quieter = std::make_shared<juce::AudioBuffer<float>> (*band);
    quieter->applyGain (1.0f / peak);
    return quieter;
}

juce::Result ShapedBands::separate (const Crossovers& crossovers, std::function<bool()> shouldStop)
{
    const Edges wanted { 0.0f, crossovers.lowToMidLow, crossovers.midLowToMid, crossovers.midToMidHigh, crossovers.midHighToHigh, (float) sampleRate * 0.5f };

    if (edges == wanted)
        return juce::Result::ok();

    separator.shouldStop = std::move (shouldStop);
    auto result = separator.separate (withLeadIn (source), sampleRate, crossovers);

    if (! result.success)
        return juce::Result::fail (result.errorMessage);

    for (auto& band : result.bands)
        band = withoutLeadIn (band);

    for (size_t i = 0; i < split.size(); ++i)
        if (! edges || (*edges)[i] != wanted[i] || (*edges)[i + 1] != wanted[i + 1])
            shapedWith[i].reset();

    split = std::move (result.bands);
    edges = wanted;
    return juce::Result::ok();
}

void ShapedBands::shape (const PerBand<BandProcessor::Settings>& settings, const std::function<bool()>& shouldStop)
{
    if (! edges)
        return;

    for (size_t i = 0; i < split.size() && ! shouldStop(); ++i)
    {
        if (shapedWith[i] && fieldsOf (*shapedWith[i]) == fieldsOf (settings[i]))
            continue;

        const auto buffer = std::make_shared<juce::AudioBuffer<float>> (
            bandProcessor.computeDisplayBuffer (split[i], sampleRate, (*edges)[i], (*edges)[i + 1], settings[i]));
        shaped[i] = { buffer, BandProcessor::computeWaveformPeaks (*buffer, numPeaks), withinFullScale (buffer) };
        shapedWith[i] = settings[i];
    }
}

} // namespace kv5
