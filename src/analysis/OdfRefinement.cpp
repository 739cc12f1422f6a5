#include "analysis/OdfRefinement.h"
#include "analysis/LineFit.h"
#include "core/Text.h"

#include <numeric>

namespace kv5::odfRefinement
{

static constexpr int slowestBPM = 60;
static constexpr int fastestBPM = 180;
static constexpr int beatsPerBar = 4;
static constexpr int numPhaseSteps = 200;
static constexpr double phaseStep = 0.005; // of a bar
static constexpr int latencyMs = 10; // by which onset frames come late
static constexpr size_t fewestDownbeats = 20;

static void log (const juce::String& line)
{
    juce::Logger::writeToLog (line);
}

static juce::String inMilliseconds (double seconds, int decimals)
{
    return juce::String (1000.0 * seconds, decimals) + "ms";
}

static float sumOf (const std::vector<float>& values)
{
    return std::accumulate (values.begin(), values.end(), 0.0f);
}

/** The strongest onset in the first half of a bar, as an offset from the bar's start. */
static std::optional<int> findPeakOffset (const std::vector<float>& odf, int barStart, int barFrames, float threshold)
{
    const auto numFrames = (int) odf.size();
    const auto at = [&odf] (int frame) { return odf[(size_t) frame]; };
    std::optional<int> peak;

    for (int frame = barStart; frame < std::min (numFrames, barStart + barFrames / 2); ++frame)
    {
        const auto rises = frame == 0 || at (frame) > at (frame - 1);
        const auto falls = frame == numFrames - 1 || at (frame) >= at (frame + 1);

        if (rises && falls && at (frame) > threshold && (! peak || at (frame) > at (*peak)))
            peak = frame;
    }

    if (peak)
        *peak -= barStart;

    return peak;
}

void logAnchorPhase (const Source& source, const ODFLoopResult& result)
{
    log (utf8 ("🔍 [ODF-AutoLoop] Step 6.4: Anchor-Based Phase Detection..."));

    const auto longest = std::max_element (result.anchors.begin(), result.anchors.end(),
                                           [] (const auto& a, const auto& b) { return a.lengthBars < b.lengthBars; });

    if (longest == result.anchors.end())
        return;

    log ("   Using anchor: bars " + juce::String (longest->startBar) + "-" + juce::String (longest->endBar)
         + " (" + juce::String (longest->lengthBars) + " bars)");

    const auto threshold = 1.5f * sumOf (source.odf) / (float) source.getNumFrames();
    std::vector<int> offsets;

    for (int bar = longest->startBar; bar <= longest->endBar; ++bar)
        if (const auto offset = findPeakOffset (source.odf, bar * result.barPeriodFrames, result.barPeriodFrames, threshold))
            offsets.push_back (*offset);

    if (offsets.empty())
        return;

    std::sort (offsets.begin(), offsets.end());
    const auto median = offsets[offsets.size() / 2];
    const auto mean = std::accumulate (offsets.begin(), offsets.end(), 0.0) / (double) offsets.size();

    log ("   Peak offsets analyzed: " + juce::String (offsets.size()) + " bars");
    log ("   Median peak offset: " + juce::String (median) + " frames");
    log ("   Mean peak offset: " + juce::String (mean, 1) + " frames");
    log ("   Phase correction from anchors: " + juce::String (1000.0 * median / source.framesPerSecond, 1) + " ms");
}

/** The ODF value from which on a frame counts as an onset. */
static float findOnsetThreshold (const Source& source)
{
    const auto& odf = source.odf;
    const auto rate = source.framesPerSecond;

    log ("   PHASE 1: Using spectral flux ODF from LTE...");
    log ("   ODF: " + juce::String (odf.size()) + " samples @ " + juce::String (rate, 1) + " Hz");
    log ("   ODF window: " + inMilliseconds (1.0 / rate, 2) + " per sample");
    log ("   ODF duration: " + juce::String ((double) odf.size() / rate, 2) + "s");

    const auto highest = *std::max_element (odf.begin(), odf.end());
    const auto mean = sumOf (odf) / (float) odf.size();
    const auto threshold = mean + 0.5f * (highest - mean);

    log ("   ODF max: " + juce::String (highest, 4));
    log ("   ODF mean: " + juce::String (mean, 4));
    log ("   Threshold: " + juce::String (threshold, 4));

    return threshold;
}

static double meanProductAtLag (const std::vector<float>& odf, int lag)
{
    const auto numProducts = (int) odf.size() - lag;
    return numProducts > 0 ? std::inner_product (odf.begin() + lag, odf.end(), odf.begin(), 0.0) / numProducts : 0.0;
}

/** Hits on dotted notes make a beat look a quarter shorter than it is. Returns the slower tempo if the ODF repeats as well at it. */
static std::optional<double> findTripletCorrection (const Source& source, double beatBPM, int beatLag, double beatScore, int minLag, int maxLag)
{
    const auto lag = (int) (beatLag * (4.0 / 3.0));
    const auto score = lag > minLag && lag < maxLag ? meanProductAtLag (source.odf, lag) : 0.0;
    const auto bpm = 60.0 * source.framesPerSecond / lag;
    const auto strength = score / (beatScore + 0.001);

    log ("   Triplet check: " + juce::String (bpm, 1) + " BPM, strength: " + juce::String (100.0 * strength, 1) + "% of main peak");

    if (! (strength > 0.7 && bpm >= 80.0 && bpm <= 110.0 && beatBPM > 115.0))
        return {};

    log (utf8 ("   ⚠️ TRIPLET CORRECTION: ") + juce::String (beatBPM, 1) + " BPM looks like 4/3 of actual tempo");
    log (utf8 ("   ⚠️ Switching to 3/4 tempo: ") + juce::String (bpm, 1) + " BPM");
    return bpm;
}

static double reconcileWithWavelet (double beatBPM, double waveletBPM)
{
    const auto ratio = waveletBPM > 0.0 ? beatBPM / waveletBPM : 0.0;

    if (ratio > 1.8 && ratio < 2.2)
    {
        log (utf8 ("   ⚠️ Autocorr ~2x DWT, halving autocorr result"));
        return 0.5 * beatBPM;
    }

    if (ratio > 0.45 && ratio < 0.55)
    {
        log (utf8 ("   ⚠️ Autocorr ~0.5x DWT, doubling autocorr result"));
        return 2.0 * beatBPM;
    }

    if (std::abs (ratio - 1.0) < 0.15)
    {
        log (utf8 ("   ✓ Autocorr agrees with DWT, using average"));
        return 0.5 * (waveletBPM + beatBPM);
    }

    log (utf8 ("   ⚠️ Autocorr and DWT disagree, using autocorr"));
    return beatBPM;
}

/** The tempo of the beat after which the ODF repeats best. */
static double findBeatTempo (const Source& source)
{
    const auto rate = source.framesPerSecond;
    const auto minLag = std::max (1, (int) (60.0 * rate / fastestBPM));
    const auto maxLag = (int) (60.0 * rate / slowestBPM);

    log ("   PHASE 2: Autocorrelation on ODF to discover tempo...");
    log ("   Searching tempo range: " + juce::String (slowestBPM) + " - " + juce::String (fastestBPM) + " BPM");
    log ("   Lag range: " + juce::String (minLag) + " - " + juce::String (maxLag) + " samples");

    auto bestLag = minLag;
    double bestScore = 0.0;

    for (int lag = minLag; lag <= std::min (maxLag, source.getNumFrames() - 1); ++lag)
    {
        if (const auto score = meanProductAtLag (source.odf, lag); score > bestScore)
        {
            bestScore = score;
            bestLag = lag;
        }
    }

    const auto beatBPM = 60.0 * rate / bestLag;
    log ("   Best autocorr lag: " + juce::String (bestLag) + " samples");
    log ("   Autocorr BPM (beat): " + juce::String (beatBPM, 2));
    log ("   DWT BPM for comparison: " + juce::String (source.waveletBPM, 2));

    const auto corrected = findTripletCorrection (source, beatBPM, bestLag, bestScore, minLag, maxLag);
    const auto bpm = corrected ? *corrected : reconcileWithWavelet (beatBPM, source.waveletBPM);

    log ("   Final BPM decision: " + juce::String (bpm, 2));
    return bpm;
}

/** The phase in the bar at which a grid of beats meets the strongest onsets. */
static double findGridPhase (const Source& source, double barSeconds)
{
    log ("   PHASE 2B: Cross-correlation to find grid phase...");

    double bestPhase = 0.0, bestScore = 0.0;

    for (int step = 0; step < numPhaseSteps; ++step)
    {
        const auto phase = barSeconds * phaseStep * step;
        double score = 0.0;

        for (auto time = phase; time < source.getDuration(); time += barSeconds / beatsPerBar)
        {
            const auto frame = (size_t) (time * source.framesPerSecond);

            if (frame >= source.odf.size())
                break;

            score += source.odf[frame];
        }

        if (score > bestScore)
        {
            bestScore = score;
            bestPhase = phase;
        }
    }

    log ("   Best phase offset: " + inMilliseconds (bestPhase, 1));
    log ("   ODF correlation score: " + juce::String (bestScore, 2));
    return bestPhase;
}

/** The level below 100 Hz in every ODF frame. */
static std::vector<float> followBass (const Source& source)
{
    const auto numSamples = source.audio.getNumSamples();
    const auto hop = (juce::int64) (source.sampleRate / source.framesPerSecond);

    if (hop < 1 || numSamples == 0)
        return {};

    const juce::ScopedNoDenormals noDenormals;
    const auto coefficient = (float) (juce::MathConstants<double>::twoPi * 100.0 / source.sampleRate);
    const auto* sample = source.audio.getReadPointer (0);
    float filtered = 0.0f;

    std::vector<float> levels ((size_t) (numSamples / hop));

    for (auto& level : levels)
    {
        float energy = 0.0f;

        for (juce::int64 i = 0; i < hop; ++i)
        {
            filtered += (*sample++ - filtered) * coefficient;
            energy += filtered * filtered;
        }

        level = std::sqrt (energy / (float) hop);
    }

    return levels;
}

/** Moves the grid's phase to the beat with the most bass, where the bar starts. */
static double findKickPhase (const Source& source, double barSeconds, double gridPhase, int numBars)
{
    log ("   PHASE 2.5: Searching for kick (low-freq) near detected peaks...");

    const auto bass = followBass (source);
    const auto beatSeconds = barSeconds / beatsPerBar;
    std::array<double, beatsPerBar> scores {};
    log ("   Bass envelope: " + juce::String (bass.size()) + " samples");

    for (int beat = 0; beat < numBars * beatsPerBar; ++beat)
    {
        const auto time = gridPhase + beat * beatSeconds;
        const auto frame = (size_t) (time * source.framesPerSecond);

        if (time < source.getDuration() && frame < bass.size())
            scores[(size_t) (beat % beatsPerBar)] += bass[frame];
    }

    const auto kick = std::max_element (scores.begin(), scores.end()) - scores.begin();
    log ("   Analyzed " + juce::String (numBars) + " bars for kick detection (FULL SONG)");
    log ("   Beat offset scores (bass energy):");

    for (int beat = 0; beat < beatsPerBar; ++beat)
        log ("     Beat " + juce::String (beat + 1) + ": " + juce::String (scores[(size_t) beat], 2) + (beat == kick ? utf8 (" ← KICK") : juce::String()));

    auto phase = std::fmod (gridPhase + (double) kick * beatSeconds, barSeconds) - 0.001 * latencyMs;

    if (phase < 0.0)
        phase += barSeconds;

    log ("   Original phase (from ODF correlation): " + inMilliseconds (gridPhase, 1));
    log ("   Kick beat offset: " + juce::String (kick) + " beats");
    log ("   STFT latency compensation: -" + juce::String (latencyMs) + "ms");
    log ("   Final kick phase: " + inMilliseconds (phase, 1));
    return phase;
}

/** A bar's number and the second at which its first beat sounds. */
using Downbeat = std::pair<double, double>;

static std::vector<Downbeat> findDownbeats (const Source& source, double barSeconds, double phase, int numBars, float threshold)
{
    log ("   PHASE 3: Finding downbeat transients for tempo refinement (using ODF)...");

    const auto numFrames = source.getNumFrames();
    const auto frameAt = [&] (double seconds) { return (int) juce::jlimit (0.0, (double) numFrames, seconds * source.framesPerSecond); };
    const auto reach = 0.0375 * barSeconds;
    std::vector<Downbeat> downbeats;

    for (int bar = 0; bar < numBars; ++bar)
    {
        const auto time = phase + bar * barSeconds;

        const auto first = frameAt (time - reach);
        const auto end = std::min (numFrames, frameAt (time + reach) + 1);

        if (time >= source.getDuration() || first >= end)
            break;

        const auto loudest = std::max_element (source.odf.begin() + first, source.odf.begin() + end);

        if (*loudest > threshold)
            downbeats.emplace_back (bar, (double) (loudest - source.odf.begin()) / source.framesPerSecond);
    }

    log ("   Found " + juce::String (downbeats.size()) + " downbeat transients");
    log ("   First 10 downbeats:");

    for (size_t i = 0; i < std::min (downbeats.size(), (size_t) 10); ++i)
        log ("     Bar " + juce::String ((int) downbeats[i].first) + ": " + inMilliseconds (downbeats[i].second, 1));

    return downbeats;
}

static void logLine (const LineFit& line, const std::vector<Downbeat>& downbeats, double waveletBPM)
{
    log ("   REGRESSION RESULTS:");
    log ("     Slope (bar duration): " + inMilliseconds (line.slope, 3));
    log ("     Intercept (offset): " + inMilliseconds (line.intercept, 1));
    log (utf8 ("     R²: ") + juce::String (line.rSquared, 6));
    log ("     TRUE BPM: " + juce::String (60.0 * beatsPerBar / line.slope, 4));
    log ("     DWT BPM: " + juce::String (waveletBPM, 4));
    log ("   First 5 residuals:");

    for (size_t i = 0; i < std::min (downbeats.size(), (size_t) 5); ++i)
        log ("     Bar " + juce::String ((int) downbeats[i].first) + ": error " + inMilliseconds (downbeats[i].second - line.at (downbeats[i].first), 2));
}

static void setTempo (ODFLoopResult& result, double bpm, double shift, double confidence)
{
    result.discoveredBPM = result.microCorrectedBPM = (float) bpm;
    result.downbeatShift = shift;
    result.microCorrectionConfidence = (float) confidence;
    result.tempoMicroCorrected = true;
}

void refineTempo (const Source& source, ODFLoopResult& result)
{
    log (utf8 ("🔍 [ODF-AutoLoop] Step 6.6: Pattern-Based Tempo Correction (4-Phase)..."));
    log ("   Audio: " + juce::String (source.audio.getNumSamples()) + " samples, " + juce::String (source.getDuration(), 2)
         + "s @ " + juce::String (source.sampleRate) + " Hz");

    const auto threshold = findOnsetThreshold (source);
    const auto beatBPM = findBeatTempo (source);
    const auto barSeconds = 60.0 * beatsPerBar / beatBPM;
    log ("   Bar duration: " + inMilliseconds (barSeconds, 3));
    log ("   Beat duration: " + inMilliseconds (barSeconds / beatsPerBar, 3));

    // The bars may turn out shorter than they were counted, so there may be a few more.
    const auto gridPhase = findGridPhase (source, barSeconds);
    const auto phase = findKickPhase (source, barSeconds, gridPhase, result.totalBars + 10);
    const auto downbeats = findDownbeats (source, barSeconds, phase, result.totalBars + 5, threshold);
    log ("   PHASE 4: Linear regression on downbeats...");

    if (downbeats.size() < fewestDownbeats)
    {
        setTempo (result, beatBPM, phase, 0.6);
        log (utf8 ("   ⚠️ Not enough downbeats, using autocorr BPM: ") + juce::String (beatBPM, 2));
        return;
    }

    const LineFit line (downbeats);
    logLine (line, downbeats, source.waveletBPM);

    if (line.slope > 0.0 && line.rSquared > 0.95)
    {
        const auto bpm = 60.0 * beatsPerBar / line.slope;
        setTempo (result, bpm, line.intercept, line.rSquared);
        log (utf8 ("   ✓ TEMPO CORRECTION APPLIED!"));
        log ("     Final BPM: " + juce::String (bpm, 4));
        log ("     Grid offset: " + inMilliseconds (line.intercept, 1));
        return;
    }

    setTempo (result, beatBPM, phase, 0.7);
    log (utf8 ("   ⚠️ R² too low (") + juce::String (line.rSquared, 4) + "), using autocorr BPM: " + juce::String (beatBPM, 2));
}

} // namespace kv5::odfRefinement
