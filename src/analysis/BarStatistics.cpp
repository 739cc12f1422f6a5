#include "analysis/BeatAnalysisService.h"
#include "analysis/Correlation.h"
#include "analysis/OdfLoops.h"
#include "core/Text.h"

#include <numeric>

namespace kv5
{

static void log (const juce::String& line)
{
    juce::Logger::writeToLog (line);
}

/** Takes the value at a share of the way through sorted values, between two of them if need be. */
static float percentile (const std::vector<float>& sorted, float share)
{
    const auto position = share * (float) (sorted.size() - 1);
    const auto below = (size_t) position;
    const auto above = std::min (below + 1, sorted.size() - 1);

    return sorted[below] + (position - (float) below) * (sorted[above] - sorted[below]);
}

CorrelationStats BeatAnalysisService::analyzeCorrelationDistribution (const std::vector<BarAnalysis>& bars)
{
    CorrelationStats stats;

    if (bars.size() < 2)
    {
        log (utf8 ("⚠️ [AdaptiveAnchor] Not enough bars for correlation analysis"));
        return stats;
    }

    std::vector<float> values;
    std::transform (bars.begin(), bars.end() - 1, std::back_inserter (values), [] (const auto& bar) { return bar.correlationNext; });
    std::sort (values.begin(), values.end());

    const auto count = (float) values.size();
    stats.mean = std::accumulate (values.begin(), values.end(), 0.0f) / count;

    const auto squaredDeviations = std::accumulate (values.begin(), values.end(), 0.0f, [&stats] (float sum, float value)
                                                    { return sum + juce::square (value - stats.mean); });
    stats.stdDev = std::sqrt (squaredDeviations / count);

    stats.min = values.front();
    stats.max = values.back();
    stats.p25 = percentile (values, 0.25f);
    stats.median = stats.p50 = percentile (values, 0.5f);
    stats.p60 = percentile (values, 0.6f);
    stats.p75 = percentile (values, 0.75f);

    const auto statThreshold = stats.mean + 0.3f * stats.stdDev;
    stats.adaptiveThreshold = juce::jlimit (0.45f, 0.8f, std::min (stats.p60, statThreshold));

    const auto text = [] (float value) { return juce::String (value, 3); };

    log (utf8 ("📊 [AdaptiveAnchor] Correlation distribution:"));
    log ("   N=" + juce::String (values.size()) + " mean=" + text (stats.mean) + " stdDev=" + text (stats.stdDev));
    log ("   min=" + text (stats.min) + " p25=" + text (stats.p25) + " p50=" + text (stats.p50)
         + " p60=" + text (stats.p60) + " p75=" + text (stats.p75) + " max=" + text (stats.max));
    log ("   statThreshold=" + text (statThreshold) + " percentileThreshold=" + text (stats.p60)
         + utf8 (" → adaptiveThreshold=") + text (stats.adaptiveThreshold));

    return stats;
}

/** The mean likeness of blocks that follow each other; pairs with a silent block don't count. */
static float compareNeighbours (const std::vector<float>& odf, int blockFrames, int mostPairs)
{
    if (blockFrames < 1)
        return 0.0f;

    const auto length = (size_t) blockFrames;
    float sum = 0.0f;
    int count = 0;

    for (int pair = 0; pair < mostPairs && ((size_t) pair + 2) * length <= odf.size(); ++pair)
    {
        const auto* block = odf.data() + (size_t) pair * length;

        if (const auto correlation = normalisedCorrelation (block, block + length, length))
        {
            sum += *correlation;
            ++count;
        }
    }

    return count > 0 ? sum / (float) count : 0.0f;
}

float BeatAnalysisService::compute2BarCorrelation (const std::vector<float>& odf, int barFrames, int numBars)
{
    return compareNeighbours (odf, 2 * barFrames, numBars / 2 - 1);
}

int BeatAnalysisService::detectPatternResolution (const std::vector<float>& odf, int barFrames, int numBars)
{
    if (numBars < 4)
        return 1;

    const auto oneBar = compareNeighbours (odf, barFrames, numBars - 1);
    const auto twoBars = compute2BarCorrelation (odf, barFrames, numBars);
    log (utf8 ("🔍 [PatternResolution] 1-bar avg corr: ") + juce::String (oneBar, 3) + ", 2-bar avg corr: " + juce::String (twoBars, 3));

    if (twoBars > oneBar + 0.15f && twoBars > 0.5f)
    {
        log (utf8 ("   → Detected 2-bar pattern (AABB style)"));
        return 2;
    }

    log (utf8 ("   → Using 1-bar pattern (standard)"));
    return 1;
}

struct Likeness
{
    float mean;
    float lowest;
};

/** How much the bars from first to the one before end are like those that follow them. */
static Likeness summarise (const std::vector<BarAnalysis>& bars, size_t first, size_t end)
{
    float sum = 0.0f;
    auto lowest = bars[first].correlationNext;

    for (auto i = first; i < end; ++i)
    {
        sum += bars[i].correlationNext;
        lowest = std::min (lowest, bars[i].correlationNext);
    }

    return { sum / (float) (end - first), lowest };
}

static void mark (std::vector<BarAnalysis>& bars, size_t first, size_t end, bool isAnchor)
{
    for (auto i = first; i < end; ++i)
    {
        bars[i].isAnchor = isAnchor;
        bars[i].type = isAnchor ? BarType::Anchor : BarType::None;
    }
}

std::vector<AnchorRegion> BeatAnalysisService::findAnchorsWithThreshold (std::vector<BarAnalysis>& bars, float threshold,
                                                                         int minBars, double barSeconds)
{
    std::vector<AnchorRegion> regions;
    std::optional<size_t> start;

    for (size_t i = 0; bars.size() > 1 && i < bars.size(); ++i)
    {
        const auto isAlike = bars[i].correlationNext >= threshold;
        const auto isLast = i + 1 == bars.size();

        if (isAlike && ! start)
        {
            start = i;
        }
        else if (start && (isLast || ! isAlike))
        {
            const auto end = isAlike ? i + 1 : i;

            if (const auto length = (int) (end - *start); length >= minBars)
            {
                // The last bar has no next one to be compared with.
                const auto likeness = summarise (bars, *start, i);
                regions.push_back ({ (int) *start, (int) end - 1, length, likeness.mean, likeness.lowest,
                                     (double) *start * barSeconds, (double) end * barSeconds });
                mark (bars, *start, end, true);
            }

            start.reset();
        }
    }

    return regions;
}

namespace
{

struct AnchorSearch
{
    const char* name;
    float threshold;
    int minBars;
    bool namesMinBars;

    juce::String describe() const
    {
        return juce::String (name) + " (threshold=" + juce::String (threshold, 2)
             + (namesMinBars ? ", minBars=" + juce::String (minBars) : juce::String()) + ")";
    }
};

} // namespace

static int chooseMinBars (int numBars, const CorrelationStats& stats)
{
    if (stats.patternResolution == 2)
    {
        log ("   Using minBars=2 (2-bar pattern detected)");
        return 2;
    }

    if (numBars > 15)
    {
        log ("   Using minBars=" + juce::String (stats.minAnchorBars) + " (standard)");
        return stats.minAnchorBars;
    }

    log ("   Using minBars=2 (short song: " + juce::String (numBars) + " bars)");
    return 2;
}

static void logRegions (const std::vector<AnchorRegion>& regions)
{
    for (size_t i = 0; i < regions.size(); ++i)
        log ("     Anchor " + juce::String (i) + ": bars " + juce::String (regions[i].startBar) + "-" + juce::String (regions[i].endBar)
             + " (" + juce::String (regions[i].lengthBars) + " bars, avgCorr=" + juce::String (regions[i].avgCorr, 2) + ")");
}

std::vector<AnchorRegion> BeatAnalysisService::findAnchorsAdaptive (std::vector<BarAnalysis>& bars, const CorrelationStats& stats,
                                                                    double barSeconds)
{
    log (utf8 ("🎯 [AdaptiveAnchor] Starting adaptive anchor detection..."));

    if (bars.size() < 2)
    {
        log (utf8 ("⚠️ [AdaptiveAnchor] Not enough bars"));
        return {};
    }

    const auto numBars = (int) bars.size();
    const auto minBars = chooseMinBars (numBars, stats);

    const std::array<AnchorSearch, 4> searches { {
        { "adaptive", stats.adaptiveThreshold, minBars, false },
        { "lowered", std::max (stats.adaptiveThreshold - 0.1f, 0.4f), minBars, false },
        { "median", std::max (stats.median, 0.35f), 2, true },
        { "permissive", std::max (stats.p25, 0.3f), 2, true },
    } };

    for (size_t attempt = 1; attempt <= searches.size(); ++attempt)
    {
        const auto& search = searches[attempt - 1];
        log ("   Attempt " + juce::String (attempt) + "/" + juce::String (searches.size()) + ": " + search.describe());

        mark (bars, 0, bars.size(), false);
        auto regions = findAnchorsWithThreshold (bars, search.threshold, search.minBars, barSeconds);

        if (regions.empty())
        {
            log (utf8 ("   → No anchors found, trying next fallback..."));
            continue;
        }

        const auto numAnchors = std::count_if (bars.begin(), bars.end(), [] (const auto& bar) { return bar.isAnchor; });
        const auto coverage = (double) numAnchors / numBars;
        log (utf8 ("   ✓ Found ") + juce::String (regions.size()) + " anchors, " + juce::String (numAnchors) + " bars ("
             + juce::String (100.0 * coverage, 1) + "% coverage)");

        if (coverage >= 0.2 || attempt == searches.size())
        {
            logRegions (regions);
            return regions;
        }

        log (utf8 ("   → Coverage too low, trying next fallback..."));
    }

    log (utf8 ("⚠️ [AdaptiveAnchor] All fallbacks exhausted - using entire song as anchor"));
    mark (bars, 0, bars.size(), true);
    return { { 0, numBars - 1, numBars, stats.mean, stats.min, 0.0, numBars * barSeconds } };
}

} // namespace kv5
