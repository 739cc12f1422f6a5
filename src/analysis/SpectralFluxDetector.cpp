#include "analysis/SpectralFluxDetector.h"

#include "analysis/HannWindow.h"
#include "analysis/SpectralFlux.h"
#include "analysis/UpperMedian.h"
#include "core/TaggedLog.h"

#include <algorithm>
#include <limits>
#include <numeric>

namespace kv5
{

namespace
{

constexpr TaggedLog logLine { "[SpectralFluxDetector] " };

/** The roots of a frame's magnitudes, in which a hat counts beside a kick. Outside the audio there is silence. */
std::vector<float> measureLevels (const RealFft& fft, const float* samples, int numSamples, juce::int64 start)
{
    std::vector<float> frame ((std::size_t) fft.getSize());

    for (std::size_t i = 0; i < frame.size(); ++i)
        if (const auto position = start + (juce::int64) i; position >= 0 && position < numSamples)
            frame[i] = samples[position];

    applySymmetricHann (frame.data(), fft.getSize());
    std::vector<std::complex<float>> bins (frame.size() / 2 + 1);
    fft.transform (frame.data(), bins.data());

    std::vector<float> levels (bins.size());
    std::transform (bins.begin(), bins.end(), levels.begin(), [] (const auto& bin) { return std::sqrt (std::abs (bin)); });
    return levels;
}

} // namespace

std::vector<juce::int64> SpectralFluxDetector::detect (const float* samples, int numSamples, double sampleRate) const
{
    if (samples == nullptr || numSamples < (1 << fftOrder))
        return {};

    logLine ("=== detect START ===");
    logLine ("  samples=" + juce::String (numSamples) + " sr=" + juce::String (sampleRate) + " fftOrder=" + juce::String (fftOrder) + " hop=" + juce::String (hop));

    const auto flux = computeSpectralFlux (samples, numSamples);
    logLine ("  Stage 1: " + juce::String (flux.size()) + " flux frames computed");

    if (flux.empty())
        return {};

    const auto threshold = computeAdaptiveThreshold (flux);
    logLine ("  Stage 2: adaptive threshold computed");

    const auto peaks = pickPeaks (flux, threshold);
    logLine ("  Stage 3: " + juce::String (peaks.size()) + " raw peaks detected");

    if (peaks.empty())
        return {};

    std::vector<juce::int64> positions;

    for (const auto peak : peaks)
        if (const auto position = backtrack (samples, numSamples, std::min ((juce::int64) peak * hop, (juce::int64) numSamples - 1));
            hasNewSound (samples, numSamples, position))
            positions.push_back (position);

    auto onsets = enforceMinSpacing (positions, sampleRate);
    logLine ("  Stage 4: " + juce::String (onsets.size()) + " onsets after backtrack + spacing filter");
    logLine ("=== detect END ===");
    return onsets;
}

std::vector<float> SpectralFluxDetector::computeSpectralFlux (const float* samples, int numSamples) const
{
    const RealFft fft (1 << fftOrder);
    return spectralFlux (fft, samples, numSamples, hop, fft.getSize() / 2);
}

std::vector<float> SpectralFluxDetector::computeAdaptiveThreshold (const std::vector<float>& flux) const
{
    const auto reach = std::max (0, medianWindow / 2);
    const auto numFrames = (int) flux.size();
    std::vector<float> threshold;

    for (int frame = 0; frame < numFrames; ++frame)
        threshold.push_back (thresholdMultiplier * median ({ flux.begin() + std::max (0, frame - reach), flux.begin() + std::min (numFrames, frame + reach + 1) }));

    return threshold;
}

std::vector<int> SpectralFluxDetector::pickPeaks (const std::vector<float>& flux, const std::vector<float>& threshold) const
{
    std::vector<int> peaks;

    for (std::size_t i = 1; i + 1 < flux.size(); ++i)
        if (flux[i] > threshold[i] && flux[i] > flux[i - 1] && flux[i] >= flux[i + 1])
            peaks.push_back ((int) i);

    return peaks;
}

juce::int64 SpectralFluxDetector::backtrack (const float* samples, int numSamples, juce::int64 position) const
{
    constexpr juce::int64 blockLength = 32;

    const auto meanEnergy = [&] (juce::int64 start)
    {
        const auto* block = samples + start;
        const auto length = std::min (blockLength, numSamples - start);
        return std::inner_product (block, block + length, block, 0.0f) / (float) length;
    };

    auto quietest = position;
    auto least = std::numeric_limits<float>::infinity();

    for (auto start = position; start < numSamples && start >= std::max ((juce::int64) 0, position - backtrackWindow); start -= blockLength)
    {
        const auto energy = meanEnergy (start);

        if (energy < least)
        {
            least = energy;
            quietest = start;
        }
    }

    return quietest;
}

bool SpectralFluxDetector::hasNewSound (const float* samples, int numSamples, juce::int64 position) const
{
    constexpr float leastShare = 0.125f;

    const RealFft fft (1 << fftOrder);
    const auto size = fft.getSize();
    const auto levelsFrom = [&] (juce::int64 start) { return measureLevels (fft, samples, numSamples, start); };
    const auto before = levelsFrom (position - size - hop), justBefore = levelsFrom (position - size);
    const auto justAfter = levelsFrom (position), after = levelsFrom (position + hop);
    auto total = 0.0f, risen = 0.0f;

    for (std::size_t bin = 0; bin < after.size(); ++bin)
    {
        const auto level = 0.5f * (justAfter[bin] + after[bin]);
        total += level;
        risen += std::max (0.0f, level - std::max (before[bin], justBefore[bin]));
    }

    return risen > leastShare * total;
}

std::vector<juce::int64> SpectralFluxDetector::enforceMinSpacing (const std::vector<juce::int64>& positions, double sampleRate) const
{
    const auto minGap = (juce::int64) (sampleRate * minSpacingSeconds);
    std::vector<juce::int64> kept;

    for (const auto position : positions)
        if (kept.empty() || position - kept.back() >= minGap)
            kept.push_back (position);

    return kept;
}

float SpectralFluxDetector::median (std::vector<float> values)
{
    return upperMedian (std::move (values));
}

} // namespace kv5
