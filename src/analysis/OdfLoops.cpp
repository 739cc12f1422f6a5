#include "analysis/OdfLoops.h"
#include "analysis/BeatAnalysisService.h"
#include "analysis/Correlation.h"
#include "analysis/OdfRefinement.h"
#include "core/Text.h"

namespace kv5
{

using Source = odfRefinement::Source;

static constexpr int nearbyBars = 8;
static constexpr double searchSeconds = 0.5; // in which the first hit is looked for

static void log (const juce::String& line)
{
    juce::Logger::writeToLog (line);
}

static juce::String percent (double share)
{
    return juce::String (100.0 * share, 1) + "%";
}

static juce::String milliseconds (double seconds, int decimals)
{
    return juce::String (1000.0 * seconds, decimals);
}

/** How much the ODF repeats itself after a number of frames. */
static float correlationAtLag (const std::vector<float>& odf, int lag)
{
    return normalisedCorrelation (odf.data(), odf.data() + lag, odf.size() - (size_t) lag).value_or (0.0f);
}

/** The correlation at every lag at which the next bar may start. */
struct LagTable
{
    struct Peak
    {
        int lag;
        float value;
    };

    int minLag = 0;
    std::vector<float> values;

    int maxLag() const noexcept { return minLag + (int) values.size() - 1; }

    /** The first of the highest values between two lags, or the given one if none is higher. */
    Peak findPeak (int first, int last, Peak peak) const
    {
        for (int lag = std::max (first, minLag); lag <= std::min (last, maxLag()); ++lag)
            if (const auto value = values[(size_t) (lag - minLag)]; value > peak.value)
                peak = { lag, value };

        return peak;
    }
};

/** Empty when the ODF is too short. Without a tempo to start from, a bar may last two to four seconds. */
static LagTable correlateLags (const Source& source, int beatsPerBar, double expectedBarSeconds)
{
    log (utf8 ("🔍 [ODF-AutoLoop] Step 1: Autocorrelating ODF to find repetition period..."));

    const auto rate = source.framesPerSecond;
    const auto numFrames = source.getNumFrames();
    auto shortest = 2.0, longest = 4.0;

    if (expectedBarSeconds > 0.0)
    {
        shortest = 0.8 * expectedBarSeconds;
        longest = 1.2 * expectedBarSeconds;

        log ("   FORCED 4/4 MODE (using DWT BPM as anchor):");
        log ("   DWT BPM: " + juce::String (source.waveletBPM, 2));
        log ("   Expected bar duration: " + juce::String (expectedBarSeconds, 3) + " seconds");
        log ("   Search window: " + juce::String (shortest, 3) + " - " + juce::String (longest, 3) + utf8 (" seconds (±20%)"));
    }
    else
    {
        log (utf8 ("   ⚠️ No DWT BPM available - using generic range"));
    }

    const auto toFrames = [&] (double seconds) { return (int) std::min (seconds * rate, (double) numFrames); };
    const auto minLag = toFrames (shortest);
    auto maxLag = toFrames (longest);

    if (maxLag > numFrames / 2)
    {
        maxLag = numFrames / 2;
        log ("   Adjusted maxLag to " + juce::String (maxLag) + " (limited by ODF size)");
    }

    if (minLag <= 0 || minLag >= maxLag)
    {
        log (utf8 ("⚠️ [ODF-AutoLoop] ODF too short for autocorrelation"));
        return {};
    }

    log ("   Searching lag range: " + juce::String (minLag) + " - " + juce::String (maxLag) + " frames");
    log ("   Equivalent BPM range: " + juce::String (beatsPerBar * 60.0 * rate / maxLag, 1)
         + " - " + juce::String (beatsPerBar * 60.0 * rate / minLag, 1) + " BPM");

    LagTable table { minLag, {} };

    for (int lag = minLag; lag <= maxLag; ++lag)
        table.values.push_back (correlationAtLag (source.odf, lag));

    return table;
}

/** Prefers a peak close to the expected length of a bar, and that length itself to a weak one. */
static int chooseBarLag (const LagTable& table, const Source& source, double expectedBarSeconds)
{
    const auto best = table.findPeak (table.minLag, table.maxLag(), { table.minLag, 0.0f });
    log (utf8 ("✅ [ODF-AutoLoop] Autocorrelation complete"));
    log ("   Best lag: " + juce::String (best.lag) + " frames");
    log ("   Correlation at best lag: " + juce::String (best.value, 3));
    log (utf8 ("🔍 [ODF-AutoLoop] Step 2: Finding peak nearest to expected bar duration..."));

    if (! (expectedBarSeconds > 0.0))
    {
        log (utf8 ("   ⚠️ No DWT BPM - using best autocorr lag"));
        return best.lag;
    }

    const auto expected = (int) (expectedBarSeconds * source.framesPerSecond);
    const auto tolerance = (int) (0.05 * expected);
    const auto first = std::max (expected - tolerance, table.minLag);
    const auto last = std::min (expected + tolerance, table.maxLag());
    log ("   Expected lag: " + juce::String (expected) + " frames (" + juce::String (expectedBarSeconds, 3) + "s)");
    log ("   Tight search: " + juce::String (first) + " - " + juce::String (last) + utf8 (" frames (±5%)"));

    const auto peak = table.findPeak (first, last, { expected, -1.0f });

    if (peak.value >= 0.3f)
    {
        log (utf8 ("   ✓ Found peak at lag ") + juce::String (peak.lag) + " (corr=" + juce::String (peak.value, 3) + ")");
        return peak.lag;
    }

    log (utf8 ("   ⚠️ Low correlation (") + juce::String (peak.value, 3) + ") at expected bar duration - using expected lag anyway");
    return expected;
}

/** Halves or doubles the tempo when the wavelet found the other octave. Returns how much longer a bar has become. */
static double correctOctave (ODFLoopResult& result, double waveletBPM)
{
    if (! (waveletBPM > 0.0))
    {
        log (utf8 ("⚠️ [ODF-AutoLoop] No DWT BPM available for octave correction"));
        return 1.0;
    }

    const auto ratio = result.discoveredBPM / waveletBPM;
    log (utf8 ("🔧 [ODF-AutoLoop] Octave correction check:"));
    log ("   Raw ODF BPM: " + juce::String (result.discoveredBPM, 2));
    log ("   DWT BPM: " + juce::String (waveletBPM, 2));
    log ("   Ratio: " + juce::String (ratio, 3));

    auto stretch = 1.0;

    if (ratio > 1.7 && ratio < 2.3)
    {
        stretch = 2.0;
        log (utf8 ("   ⚡ OCTAVE CORRECTION: Halving BPM (detected half-bars)"));
    }
    else if (ratio > 0.4 && ratio < 0.6)
    {
        stretch = 0.5;
        log (utf8 ("   ⚡ OCTAVE CORRECTION: Doubling BPM (detected 2-bar phrases)"));
    }
    else
    {
        log (utf8 ("   ✓ No octave correction needed (ratio within range)"));
        return stretch;
    }

    result.discoveredBPM /= (float) stretch;
    result.barPeriodFrames = (int) (stretch * result.barPeriodFrames);
    log ("   Corrected BPM: " + juce::String (result.discoveredBPM, 2));
    return stretch;
}

static std::vector<BarAnalysis> compareBars (const std::vector<float>& odf, int barFrames, int numBars, double barSeconds)
{
    std::vector<BarAnalysis> bars ((size_t) numBars);
    const auto length = (size_t) barFrames;

    for (size_t i = 0; i < bars.size(); ++i)
    {
        auto& bar = bars[i];
        const auto isLast = i + 1 == bars.size();
        const auto* frames = odf.data() + i * length;

        bar.barIndex = (int) i;
        bar.startTime = (double) i * barSeconds;
        bar.endTime = (double) (i + 1) * barSeconds;
        bar.correlationNext = isLast ? 0.0f : normalisedCorrelation (frames, frames + length, length).value_or (0.0f);
        bar.correlationPrev = i == 0 ? 0.0f : bars[i - 1].correlationNext;
        bar.localCorrelation = (bar.correlationNext + bar.correlationPrev) * (i == 0 || isLast ? 1.0f : 0.5f);
    }

    return bars;
}

static BarType classify (const std::vector<BarAnalysis>& bars, int index)
{
    const auto numBars = (int) bars.size();
    const auto hasAnchor = [&] (int first, int end)
    {
        return std::any_of (bars.begin() + std::max (first, 0), bars.begin() + std::min (end, numBars),
                            [] (const auto& bar) { return bar.isAnchor; });
    };

    const auto isAfterAnchor = hasAnchor (index - nearbyBars, index);
    const auto isBeforeAnchor = hasAnchor (index + 1, index + 1 + nearbyBars);

    if (index < nearbyBars && ! isAfterAnchor)
        return BarType::Intro;

    if (index >= numBars - nearbyBars && ! isBeforeAnchor)
        return BarType::Outro;

    const auto breaksPattern = bars[(size_t) index].localCorrelation < 0.4f;
    return isAfterAnchor && isBeforeAnchor && breaksPattern ? BarType::Fill : BarType::Transition;
}

static void findAnchors (const Source& source, ODFLoopResult& result, double barSeconds)
{
    log (utf8 ("🔍 [ODF-AutoLoop] Step 4: ADAPTIVE anchor detection..."));

    auto stats = BeatAnalysisService::analyzeCorrelationDistribution (result.bars);
    stats.patternResolution = BeatAnalysisService::detectPatternResolution (source.odf, result.barPeriodFrames, result.totalBars);
    stats.twoBarCorrelation = BeatAnalysisService::compute2BarCorrelation (source.odf, result.barPeriodFrames, result.totalBars);
    result.anchors = BeatAnalysisService::findAnchorsAdaptive (result.bars, stats, barSeconds);

    log (utf8 ("🔍 [ODF-AutoLoop] Step 5: Classifying non-anchor bars..."));

    for (auto& bar : result.bars)
        if (bar.type == BarType::None)
            bar.type = classify (result.bars, bar.barIndex);
}

static void rateGrid (ODFLoopResult& result)
{
    log (utf8 ("🔍 [ODF-AutoLoop] Step 6: Computing grid alignment confidence..."));

    float sum = 0.0f;

    for (const auto& region : result.anchors)
    {
        result.anchorBars += region.lengthBars;
        sum += (float) region.lengthBars * region.avgCorr;
    }

    const auto coverage = (float) result.anchorBars / (float) result.totalBars;
    result.avgAnchorCorrelation = sum / (float) result.anchorBars;
    result.gridConfidence = coverage * result.avgAnchorCorrelation;
    result.gridAligned = true;

    log ("   Anchor coverage: " + juce::String (result.anchorBars) + "/" + juce::String (result.totalBars) + " bars (" + percent (coverage) + ")");
    log ("   Avg anchor correlation: " + juce::String (result.avgAnchorCorrelation, 3));
    log ("   Grid confidence: " + percent (result.gridConfidence));
}

/** Where the audio first gets louder than a twentieth of its peak, in seconds; 0 when its start is silent. */
static double findFirstHit (const juce::AudioBuffer<float>& audio, double sampleRate)
{
    const auto searchLength = (int) std::min ((double) audio.getNumSamples(), searchSeconds * sampleRate);
    const auto windowLength = (int) (0.002 * sampleRate);
    const auto hop = std::max (1, windowLength / 2);
    std::vector<float> levels;

    if (audio.getNumSamples() > 0)
    {
        for (int start = 0; windowLength > 0 && start < searchLength - windowLength; start += hop)
            levels.push_back (audio.getMagnitude (0, start, windowLength));

        const auto loudest = levels.empty() ? 0.0f : *std::max_element (levels.begin(), levels.end());
        const auto threshold = 0.05f * loudest;
        log ("   Search range: 0-500ms");
        log ("   Local envelope max: " + juce::String (loudest, 4));
        log ("   Transient threshold (5%): " + juce::String (threshold, 4));

        const auto first = std::find_if (levels.begin(), levels.end(), [threshold] (float level) { return level > threshold; });

        if (first != levels.end())
        {
            const auto sample = hop * (int) (first - levels.begin());
            log (utf8 ("   ✓ First transient at sample ") + juce::String (sample) + " = " + milliseconds (sample / sampleRate, 2) + " ms");
            return sample / sampleRate;
        }
    }

    log (utf8 ("   ⚠️ No transient in first 500ms, assuming kick at start"));
    return 0.0;
}

/** Sharpens the tempo and lets the grid start at the first hit, which is more exact than any frame of the ODF. */
static void alignGrid (const Source& source, ODFLoopResult& result)
{
    odfRefinement::logAnchorPhase (source, result);

    log (utf8 ("🔍 [ODF-AutoLoop] Step 6.4b: Find first transient from raw audio..."));
    log ("   Bar duration: " + milliseconds (result.barPeriodFrames / source.framesPerSecond, 1) + " ms");
    const auto firstHit = findFirstHit (source.audio, source.sampleRate);
    log (utf8 ("   ✓ GRID START FROM RAW AUDIO: ") + milliseconds (firstHit, 2) + " ms");
    log (utf8 ("🔍 [ODF-AutoLoop] Step 6.5: Phase detection complete (see 6.4)"));

    odfRefinement::refineTempo (source, result);

    log (utf8 ("🔍 [ODF-AutoLoop] Step 6.7: Restoring raw audio first kick..."));
    log ("   ODF-based phase was: " + milliseconds (result.downbeatShift, 2) + " ms");
    log ("   Raw audio first kick: " + milliseconds (firstHit, 2) + " ms");
    result.downbeatShift = firstHit;
    log (utf8 ("   ✓ USING RAW AUDIO FIRST KICK: ") + milliseconds (firstHit, 2) + " ms");
}

static void makeLoops (ODFLoopResult& result, double countedBarSeconds)
{
    log (utf8 ("🔍 [ODF-AutoLoop] Step 7: Generating 1-bar loops for UI..."));

    const auto offset = result.downbeatShift;
    const auto barSeconds = 240.0 / result.discoveredBPM;
    log ("   Grid offset: " + milliseconds (offset, 1) + "ms");
    log ("   Using bar duration: " + milliseconds (barSeconds, 3) + "ms (BPM: " + juce::String (result.discoveredBPM, 3) + ")");

    if (result.tempoMicroCorrected)
        log (utf8 ("   ✓ Using CORRECTED bar duration (was: ") + milliseconds (countedBarSeconds, 3) + "ms)");

    for (int bar = 0; bar < result.totalBars; ++bar)
        result.loops.emplace_back (offset + bar * barSeconds, offset + (bar + 1) * barSeconds);

    const auto& [start, end] = result.loops.front();
    log ("   Loop 0: " + juce::String (start, 3) + "s - " + juce::String (end, 3) + "s");
}

static void logSummary (const ODFLoopResult& result)
{
    const auto count = [&result] (BarType type, const char* name)
    {
        return juce::String (std::count_if (result.bars.begin(), result.bars.end(), [type] (const auto& bar) { return bar.type == type; })) + name;
    };

    log (utf8 ("✅ [ODF-AutoLoop] Analysis complete:"));
    log ("   Total bars: " + juce::String (result.totalBars));
    log ("   Anchor regions: " + juce::String (result.anchors.size()));
    log ("   Anchor bars: " + juce::String (result.anchorBars) + " (" + percent ((double) result.anchorBars / result.totalBars) + ")");
    log ("   Discovered BPM: " + juce::String (result.discoveredBPM, 2));
    log ("   Grid confidence: " + percent (result.gridConfidence));
    log ("   Bar types: " + count (BarType::Anchor, " anchor, ") + count (BarType::Intro, " intro, ") + count (BarType::Outro, " outro, ")
         + count (BarType::Fill, " fill, ") + count (BarType::Transition, " transition"));
}

/** Sets the result's bar length, tempo and confidence. Returns the bar's seconds, or 0 when the ODF is too short to tell. */
static double findBarLength (const Source& source, int beatsPerBar, ODFLoopResult& result)
{
    const auto expectedBarSeconds = source.waveletBPM > 0.0 ? beatsPerBar * 60.0 / source.waveletBPM : 0.0;
    const auto table = correlateLags (source, beatsPerBar, expectedBarSeconds);

    if (table.values.empty())
        return 0.0;

    const auto lag = chooseBarLag (table, source, expectedBarSeconds);
    result.barPeriodFrames = lag;
    result.confidence = correlationAtLag (source.odf, lag);
    result.discoveredBPM = (float) (beatsPerBar * 60.0 * source.framesPerSecond / lag);

    const auto barSeconds = lag / source.framesPerSecond * correctOctave (result, source.waveletBPM);
    return result.barPeriodFrames > 0 ? barSeconds : 0.0;
}

ODFLoopResult BeatAnalysisService::detectLoopsFromODF (const BPMResult& bpmResult, const juce::AudioBuffer<float>& buffer,
                                                       double sampleRate, int beatsPerBar)
{
    log (utf8 ("🎵 [ODF-AutoLoop] === AUTO LOOP DETECTION FROM ODF (AUTOCORRELATION) ==="));

    ODFLoopResult result;
    const auto rate = bpmResult.odfFrameRate;

    if (bpmResult.odf.empty() || ! (rate > 0.0 && std::isfinite (rate)))
    {
        log (utf8 ("❌ [ODF-AutoLoop] No ODF data available"));
        return result;
    }

    log ("   ODF frames: " + juce::String (bpmResult.odf.size()));
    log ("   ODF sample rate: " + juce::String (rate, 2) + " fps");
    log ("   Beats per bar: " + juce::String (beatsPerBar));

    const juce::AudioBuffer<float> silence;
    const auto hasAudio = buffer.getNumChannels() > 0 && sampleRate > 0.0;
    const Source source { bpmResult.odf, rate, bpmResult.dwtBPM, hasAudio ? buffer : silence, sampleRate };

    const auto barSeconds = findBarLength (source, std::max (1, beatsPerBar), result);

    if (barSeconds <= 0.0)
        return result;

    log (utf8 ("✅ [ODF-AutoLoop] Discovered tempo from ODF:"));
    log ("   Bar period: " + juce::String (result.barPeriodFrames) + " frames = " + juce::String (barSeconds, 3) + " seconds");
    log ("   Discovered BPM: " + juce::String (result.discoveredBPM, 2));
    log ("   Confidence: " + percent (result.confidence));

    log (utf8 ("🔍 [ODF-AutoLoop] Step 3: 1-Bar Analysis (pattern-based grid alignment)..."));
    const auto numBars = source.getNumFrames() / result.barPeriodFrames;

    if (numBars < 2)
    {
        log (utf8 ("⚠️ [ODF-AutoLoop] Not enough bars for analysis"));
        return result;
    }

    result.totalBars = numBars;
    log ("   Total bars: " + juce::String (numBars));
    result.bars = compareBars (source.odf, result.barPeriodFrames, numBars, barSeconds);

    findAnchors (source, result, barSeconds);
    rateGrid (result);
    alignGrid (source, result);
    makeLoops (result, barSeconds);
    logSummary (result);
    return result;
}

} // namespace kv5
