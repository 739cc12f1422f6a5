#include "separation/ShapedBands.h"

namespace kv5
{

static auto fieldsOf (const BandProcessor::Settings& settings)
{
    return std::tie (settings.highPassAmount, settings.lowPassAmount, settings.floorGateEnabled, settings.floorThreshold,
                     settings.ceilingGateEnabled, settings.ceilingThreshold, settings.transientBoostDb);
}

juce::Result ShapedBands::separate (const Crossovers& crossovers, std::function<bool()> shouldStop)
{
    const Edges wanted { 0.0f, crossovers.lowToMidLow, crossovers.midLowToMid, crossovers.midToMidHigh, crossovers.midHighToHigh, (float) sampleRate * 0.5f };

    if (edges == wanted)
        return juce::Result::ok();

    separator.shouldStop = std::move (shouldStop);
    auto result = separator.separate (source, sampleRate, crossovers);

    if (! result.success)
        return juce::Result::fail (result.errorMessage);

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

        auto buffer = bandProcessor.computeDisplayBuffer (split[i], sampleRate, (*edges)[i], (*edges)[i + 1], settings[i]);
        auto peaks = BandProcessor::computeWaveformPeaks (buffer, numPeaks);
        shaped[i] = { std::make_shared<juce::AudioBuffer<float>> (std::move (buffer)), std::move (peaks) };
        shapedWith[i] = settings[i];
    }
}

} // namespace kv5
