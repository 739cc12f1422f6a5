#include "analysis/LoopDetector.h"

#include "core/Text.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>

namespace kv5
{

namespace
{

/** Bars are compared by the energy of their sixteenths. */
constexpr auto segmentsPerBar = 16;

using BarPattern = std::array<double, segmentsPerBar>;

void log (const char* mark, const juce::String& message)
{
    juce::Logger::writeToLog (utf8 (mark) + " [LoopDetector] " + message);
}

juce::String inMilliseconds (juce::int64 samples, double sampleRate)
{
    return juce::String (1000.0 * (double) samples / sampleRate, 1) + "ms";
}

float rootMeanSquare (double sumOfSquares, juce::int64 count)
{
    const auto meanSquare = (float) (sumOfSquares / (double) count);
    return meanSquare < std::numeric_limits<float>::min() ? 0.0f : std::sqrt (meanSquare);
}

float level (const float* samples, juce::int64 count)
{
    return rootMeanSquare (std::inner_product (samples, samples + count, samples, 0.0), count);
}

float bassLevel (const float* samples, juce::int64 count, double sampleRate)
{
    const auto feedback = (float) std::exp (-juce::MathConstants<double>::twoPi * 200.0 / sampleRate);
    float filtered = 0.0f;
    double sum = 0.0;

    for (juce::int64 i = 0; i < count; ++i)
    {
        filtered = feedback * (filtered - samples[i]) + samples[i];
        sum += (double) filtered * filtered;
    }

    return rootMeanSquare (sum, count);
}

/** The correlation coefficient of two patterns, 0 when one of them is flat. */
double correlate (const BarPattern& a, const BarPattern& b)
{
    constexpr auto n = (double) segmentsPerBar;
    const auto sumA = std::accumulate (a.begin(), a.end(), 0.0);
    const auto sumB = std::accumulate (b.begin(), b.end(), 0.0);
    const auto product = [] (const BarPattern& x, const BarPattern& y)
    { return std::inner_product (x.begin(), x.end(), y.begin(), 0.0); };

    const auto root = std::sqrt ((n * product (a, a) - sumA * sumA) * (n * product (b, b) - sumB * sumB));
    return root > 1e-10 ? (n * product (a, b) - sumA * sumB) / root : 0.0;
}

/** How well up to eight bars from a segment on agree with their mean. The worst one, often a fill, doesn't count. */
double barConsistency (const std::vector<float>& levels, std::size_t firstSegment)
{
    std::vector<BarPattern> bars (std::min ((levels.size() - firstSegment) / segmentsPerBar, (std::size_t) 8));
    BarPattern mean {};
    auto segment = levels.begin() + (std::ptrdiff_t) firstSegment;

    for (auto& bar : bars)
    {
        std::copy_n (segment, segmentsPerBar, bar.begin());
        std::transform (bar.begin(), bar.end(), mean.begin(), mean.begin(), std::plus<>());
        segment += segmentsPerBar;
    }

    for (auto& value : mean)
        value /= (double) bars.size();

    double sum = 0.0;
    double worst = 1.0;

    for (const auto& bar : bars)
    {
        const auto correlation = correlate (bar, mean);
        sum += correlation;
        worst = std::min (worst, correlation);
    }

    return (sum - worst) / (double) (bars.size() - 1);
}

/** The sixteenth of the first bar from which on the bars agree best and the bass is strong. */
juce::int64 findBestPhase (const float* samples, juce::int64 numSamples, juce::int64 segmentLength, double sampleRate)
{
    std::vector<float> levels;

    for (juce::int64 start = 0; start + segmentLength <= numSamples; start += segmentLength)
        levels.push_back (level (samples + start, segmentLength));

    log ("🎯", "Computed energy envelope (" + juce::String (levels.size()) + " segments)");

    juce::int64 best = 0;
    double bestScore = -1.0;

    for (std::size_t segment = 0; segment < segmentsPerBar && segment + 2 * segmentsPerBar <= levels.size(); ++segment)
    {
        const auto bass = bassLevel (samples + (juce::int64) segment * segmentLength, segmentLength, sampleRate);
        const auto score = barConsistency (levels, segment) + 0.5 * bass;

        if (score > bestScore)
        {
            bestScore = score;
            best = (juce::int64) segment;
        }
    }

    log ("✅", "Best phase: segment " + juce::String (best) + " (correlation score: " + juce::String (bestScore, 3) + ")");
    return best;
}

/** The earlier one of two equally near onsets, or the position itself without onsets. */
juce::int64 nearestTo (juce::int64 position, const std::vector<juce::int64>& onsets)
{
    const auto nearest = std::min_element (onsets.begin(), onsets.end(), [position] (juce::int64 a, juce::int64 b)
                                           { return std::abs (a - position) < std::abs (b - position); });

    return nearest != onsets.end() ? *nearest : position;
}

bool isUsable (double sampleRate, double bpm)
{
    return sampleRate > 0.0 && bpm > 0.0;
}

} // namespace

LoopDetector::Result LoopDetector::analyze (const float* samples, juce::int64 numSamples, double sampleRate, double bpm)
{
    Result result;
    result.bpm = bpm;

    if (! isUsable (sampleRate, bpm))
    {
        log ("⚠️", "No tempo to cut loops by");
        result.loopBoundaries = { 0 };
        result.sampleOnsets = detectOnsets (samples, numSamples, sampleRate);
        return result;
    }

    log ("🔄", "=== AUTOCORRELATION LOOP DETECTION ===");
    log ("🔄", "BPM: " + juce::String (bpm, 1));
    log ("🔄", "Target: " + juce::String (targetBars) + "-bar loops");
    log ("🔄", "Audio: " + juce::String ((double) numSamples / sampleRate, 2) + "s @ " + juce::String (sampleRate) + " Hz");

    bestLoopLength = findBestLoopLength (samples, numSamples, sampleRate, bpm);
    result.loopBars = bestLoopLength.bars;
    log ("✅", "Best loop: " + juce::String (bestLoopLength.bars) + " bars (" + juce::String (bestLoopLength.seconds, 2) + "s), correlation: " + juce::String (bestLoopLength.correlation, 3));

    const auto beatSeconds = 60.0 / bpm;
    const auto barSeconds = beatSeconds * beatsPerBar;
    const auto loopSeconds = barSeconds * targetBars;
    const auto loopSamples = (juce::int64) (loopSeconds * sampleRate);
    log ("🔄", "Generating " + juce::String (targetBars) + "-bar loop boundaries:");
    log ("🔄", "  Beat: " + juce::String (beatSeconds, 4) + "s");
    log ("🔄", "  Bar: " + juce::String (barSeconds, 4) + "s");
    log ("🔄", "  Loop: " + juce::String (loopSeconds, 4) + "s (" + juce::String (loopSamples) + " samples)");

    const auto downbeat = findFirstDownbeat (samples, numSamples, sampleRate, bpm);
    log ("🎯", "First downbeat at: " + juce::String (downbeat) + " samples (" + inMilliseconds (downbeat, sampleRate) + ")");

    for (auto position = downbeat; position < numSamples; position += loopSamples)
    {
        result.loopBoundaries.push_back (position);

        if (loopSamples <= 0)
            break;
    }

    if (downbeat > loopSamples / 4)
        log ("⚠️", "Audio starts " + inMilliseconds (downbeat, sampleRate) + " before beat 1 - this portion will be trimmed");

    log ("✅", "Found " + juce::String (result.loopBoundaries.size()) + " loop boundaries");
    log ("🔄", "Detecting individual sample onsets...");
    result.sampleOnsets = detectOnsets (samples, numSamples, sampleRate);
    log ("✅", "Found " + juce::String (result.sampleOnsets.size()) + " sample onsets");

    log ("✅", "=== ANALYSIS COMPLETE ===");
    log ("✅", "LOOPS: " + juce::String (result.loopBoundaries.size()) + " x " + juce::String (targetBars) + "-bar sections");
    log ("✅", "SAMPLES: " + juce::String (result.sampleOnsets.size()) + " individual hits");
    return result;
}

LoopDetector::LoopLength LoopDetector::findBestLoopLength (const float* samples, juce::int64 numSamples, double sampleRate, double bpm) const
{
    if (! isUsable (sampleRate, bpm))
        return { targetBars };

    // Drum patterns tend to repeat every two or four bars.
    constexpr std::pair<int, float> weightedBars[] { { 1, 1.0f }, { 2, 1.05f }, { 4, 1.1f }, { 8, 1.0f } };

    const auto barSeconds = beatsPerBar * 60.0 / bpm;
    const auto window = std::min ((juce::int64) (sampleRate * 30.0), numSamples / 2);
    const auto lengthOf = [&] (int bars, float correlation) -> LoopLength
    {
        const auto seconds = bars * barSeconds;
        return { bars, (int) (seconds * sampleRate), seconds, correlation };
    };

    log ("🔄", "Checking autocorrelation at musical lags:");
    LoopLength best { targetBars };
    auto bestScore = -1.0f;

    for (const auto& [bars, weight] : weightedBars)
    {
        const auto lag = (juce::int64) (bars * barSeconds * sampleRate);

        if (lag >= numSamples)
            continue;

        const auto correlation = computeAutocorrelation (samples, numSamples, lag, window);
        log ("🔄", "  " + juce::String (bars) + " bar(s) = " + juce::String ((double) lag / sampleRate, 3) + "s: correlation = " + juce::String (correlation, 4));

        if (correlation * weight > bestScore)
        {
            bestScore = correlation * weight;
            best = lengthOf (bars, correlation);
        }
    }

    if (best.correlation < 0.1f)
    {
        log ("⚠️", "Low correlation, using default " + juce::String (targetBars) + "-bar loops");
        return lengthOf (targetBars, best.correlation);
    }

    return best;
}

juce::int64 LoopDetector::findFirstDownbeat (const float* samples, juce::int64 numSamples, double sampleRate, double bpm) const
{
    log ("🎯", "=== PHASE CORRELATION DOWNBEAT DETECTION ===");
    log ("🎯", "BPM: " + juce::String (bpm, 1) + ", SampleRate: " + juce::String (sampleRate));

    const auto barSeconds = beatsPerBar * 60.0 / bpm;
    const auto barSamples = isUsable (sampleRate, bpm) ? (juce::int64) (barSeconds * sampleRate) : 0;

    if (numSamples <= 0 || barSamples < segmentsPerBar)
    {
        log ("⚠️", "Invalid parameters, returning 0");
        return 0;
    }

    log ("🎯", "Bar: " + juce::String (barSeconds, 3) + "s (" + juce::String (barSamples) + " samples)");

    if (numSamples / barSamples < 2)
    {
        log ("⚠️", "Less than 2 bars, using position 0");
        return 0;
    }

    log ("🎯", "Audio contains " + juce::String (numSamples / barSamples) + " complete bars");

    const auto segmentLength = barSamples / segmentsPerBar;
    auto downbeat = segmentLength * findBestPhase (samples, numSamples, segmentLength, sampleRate);
    log ("✅", "First downbeat at sample " + juce::String (downbeat) + " (" + inMilliseconds (downbeat, sampleRate) + ")");

    const auto onset = nearestTo (downbeat, detectOnsets (samples, numSamples, sampleRate));

    if (onset != downbeat && std::abs (onset - downbeat) < barSamples / 32)
    {
        log ("🎯", "Snapped to nearest onset: " + juce::String (onset) + " (was " + juce::String (downbeat) + ")");
        downbeat = onset;
    }

    log ("✅", "Final downbeat: " + juce::String (downbeat) + " samples (" + inMilliseconds (downbeat, sampleRate) + ")");
    return downbeat;
}

std::vector<juce::int64> LoopDetector::detectOnsets (const float* samples, juce::int64 numSamples, double sampleRate) const
{
    const auto flux = computeSpectralFlux (samples, numSamples, sampleRate);

    if (flux.empty())
        return {};

    if (flux.size() < 3)
        return { 0 };

    const auto count = (double) flux.size();
    const auto mean = std::accumulate (flux.begin(), flux.end(), 0.0) / count;
    const auto variance = std::accumulate (flux.begin(), flux.end(), 0.0, [mean] (double sum, float value)
                                           { return sum + (value - mean) * (value - mean); })
                          / count;
    const auto threshold = mean + 1.5 * std::sqrt (variance);

    const auto hop = (juce::int64) (sampleRate * 0.01);
    const auto minGap = (juce::int64) (sampleRate * 0.05);
    std::vector<juce::int64> onsets;

    for (std::size_t i = 1; i + 1 < flux.size(); ++i)
    {
        const auto position = (juce::int64) i * hop;
        const auto previous = onsets.empty() ? -minGap : onsets.back();

        if (flux[i] > threshold && flux[i] > flux[i - 1] && flux[i] >= flux[i + 1] && position - previous >= minGap)
            onsets.push_back (position);
    }

    if (onsets.empty() || onsets.front() > hop)
        onsets.insert (onsets.begin(), 0);

    return onsets;
}

std::vector<float> LoopDetector::computeSpectralFlux (const float* samples, juce::int64 numSamples, double sampleRate) const
{
    const auto frameLength = (juce::int64) (sampleRate * 0.02);
    const auto hop = (juce::int64) (sampleRate * 0.01);

    if (frameLength <= 0 || hop <= 0 || numSamples < frameLength)
        return {};

    std::vector<float> flux;
    auto previous = level (samples, frameLength);

    for (juce::int64 start = 0; start + frameLength <= numSamples; start += hop)
    {
        const auto current = level (samples + start, frameLength);
        flux.push_back (std::max (0.0f, current - previous));
        previous = current;
    }

    return flux;
}

float LoopDetector::computeAutocorrelation (const float* values, juce::int64 count, juce::int64 lag, juce::int64 maxLength) const
{
    const auto length = std::min (count - lag, maxLength);
    double product = 0.0, energy = 0.0, laggedEnergy = 0.0;

    for (juce::int64 i = 0; i < length; ++i)
    {
        const auto a = (double) values[i];
        const auto b = (double) values[i + lag];
        product += a * b;
        energy += a * a;
        laggedEnergy += b * b;
    }

    const auto root = std::sqrt (energy * laggedEnergy);
    return root < 1e-10 ? 0.0f : (float) (product / root);
}

} // namespace kv5
