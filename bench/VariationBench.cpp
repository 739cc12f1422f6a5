#include "support/VariationFigures.h"
#include "variations/EngineFactory.h"

#include <benchmark/benchmark.h>

using namespace kv5;

namespace
{

constexpr double sampleRate = 44100.0;

/** Means over the variations: peak, RMS in dB, length, and spectral distance in dB from the source and from each other. */
void reportFigures (benchmark::State& state, const juce::AudioBuffer<float>& source, const std::vector<juce::AudioBuffer<float>>& results)
{
    const auto count = (double) results.size();
    const auto sourceSpectrum = variations::spectrumOf (source);
    std::vector<variations::Spectrum> earlier;

    for (const auto& result : results)
    {
        const auto spectrum = variations::spectrumOf (result);
        state.counters["peak"].value += engine::peakOf (result) / count;
        state.counters["rmsDb"].value += juce::Decibels::gainToDecibels (engine::rmsOf (result)) / count;
        state.counters["seconds"].value += result.getNumSamples() / sampleRate / count;
        state.counters["fromSource"].value += variations::spectralDistance (spectrum, sourceSpectrum) / count;

        for (const auto& other : earlier)
            state.counters["fromOthers"].value += variations::spectralDistance (spectrum, other) / (count * (count - 1.0) / 2.0);

        earlier.push_back (spectrum);
    }
}

/** Ten variations of a one-second stereo hit. */
void tenVariations (benchmark::State& state, const EngineFactory* factory, const variations::Hit& hit)
{
    const auto source = hit.render (1.0, sampleRate, 2);
    std::vector<juce::AudioBuffer<float>> results;

    for (auto _ : state)
        results = factory->run (source, sampleRate, { 10, 1.0f, 1.0f, {}, {} });

    reportFigures (state, source, results);
}

[[maybe_unused]] const auto areRegistered = []
{
    for (const auto& factory : EngineFactory::all())
        for (const auto& hit : { variations::kick, variations::snare, variations::hat })
            benchmark::RegisterBenchmark ((std::string ("tenVariations/") + factory.key + "/" + hit.name).c_str(), tenVariations, &factory, hit)
                ->Iterations (1)
                ->Unit (benchmark::kMillisecond);

    return true;
}();

} // namespace
