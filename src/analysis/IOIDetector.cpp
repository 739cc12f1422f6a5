#include "analysis/IOIDetector.h"
#include "analysis/LineFit.h"
#include "core/Text.h"

namespace kv5
{

static constexpr int fewestTransients = 8;
static constexpr int fewestIntervals = 4;
static constexpr int fewestGridHits = 10;
static constexpr double shortestGapSeconds = 0.15;
static constexpr double shortestIntervalMs = 150.0;
static constexpr double longestIntervalMs = 1500.0;
static constexpr int binMs = 5;
static constexpr float slowestBPM = 60.0f;
static constexpr float fastestBPM = 180.0f;

static void log (const juce::String& line)
{
    juce::Logger::writeToLog (line);
}

/** The rectified samples through a one-pole low-pass at 100 Hz. */
static std::vector<float> followLevel (const float* samples, int numSamples, double sampleRate)
{
    const auto timeConstant = 1.0 / (juce::MathConstants<double>::twoPi * 100.0);
    const auto sampleSeconds = 1.0 / sampleRate;
    const auto coefficient = sampleSeconds / (sampleSeconds + timeConstant);

    std::vector<float> level ((size_t) numSamples);
    double state = 0.0;

    for (size_t i = 0; i < level.size(); ++i)
    {
        state += coefficient * (std::abs (samples[i]) - state);
        level[i] = (float) state;
    }

    return level;
}

/** Replaces the level by how steeply it rises, smoothed over three samples and followed with a fast attack. */
static void sharpenTransients (std::vector<float>& signal, double sampleRate)
{
    const auto sampleSeconds = 1.0 / sampleRate;
    auto previousLevel = signal.front();
    auto previousSmoothed = signal.front();
    double follower = 0.0;

    signal.front() = 0.0f;

    for (size_t i = 1; i < signal.size(); ++i)
    {
        const auto level = signal[i];
        const auto isLast = i + 1 == signal.size();
        const auto smoothed = isLast ? level : (previousLevel + level + signal[i + 1]) * 0.33333334f;
        const auto rise = std::max (0.0f, smoothed - previousSmoothed);

        follower += sampleSeconds * (rise > follower ? 200.0 : 50.0) * (rise - follower);
        signal[i] = (float) follower;

        previousLevel = level;
        previousSmoothed = smoothed;
    }
}

/** Turns the signal into ones above a quarter of its peak and zeros elsewhere. */
static void gate (std::vector<float>& signal)
{
    const auto range = juce::FloatVectorOperations::findMinAndMax (signal.data(), (int) signal.size());
    const auto peak = std::max (std::abs (range.getStart()), std::abs (range.getEnd()));

    if (peak < 1e-10f)
        return;

    for (auto& value : signal)
        value = std::abs (value) > 0.25f * peak ? 1.0f : 0.0f;
}

static std::vector<int> pickTransients (const std::vector<float>& signal, double sampleRate)
{
    double sum = 0.0, sumOfSquares = 0.0;

    for (const double value : signal)
    {
        sum += value;
        sumOfSquares += value * value;
    }

    const auto mean = sum / (double) signal.size();
    const auto variance = std::max (0.0, sumOfSquares / (double) signal.size() - mean * mean);
    const auto threshold = mean + 1.5 * std::sqrt (variance);
    const auto shortestGap = (int) (shortestGapSeconds * sampleRate);

    std::vector<int> transients;
    auto last = -shortestGap;

    for (int i = 1; i < (int) signal.size() - 1; ++i)
    {
        const auto* value = signal.data() + i;

        if (*value > threshold && value[0] > value[-1] && value[0] >= value[1] && i - last >= shortestGap)
        {
            transients.push_back (i);
            last = i;
        }
    }

    return transients;
}

static std::vector<double> measureIntervals (const std::vector<int>& transients, double sampleRate)
{
    std::vector<double> intervalsMs;

    for (size_t i = 1; i < transients.size(); ++i)
        if (const auto ms = (transients[i] - transients[i - 1]) * 1000.0 / sampleRate;
            ms >= shortestIntervalMs && ms <= longestIntervalMs)
            intervalsMs.push_back (ms);

    return intervalsMs;
}

using Histogram = std::map<int, int>;

static Histogram countIntervals (const std::vector<double>& intervalsMs)
{
    Histogram histogram;

    for (const auto ms : intervalsMs)
        ++histogram[binMs * (int) (0.2 * ms)];

    return histogram;
}

struct DominantInterval
{
    double ms = 0.0;
    int numMatches = 0;
};

/** The mean of all intervals near the fullest bin; of equally full bins the lowest counts. */
static DominantInterval findDominantInterval (const Histogram& histogram, const std::vector<double>& intervalsMs)
{
    const auto fullest = std::max_element (histogram.begin(), histogram.end(),
                                           [] (const auto& a, const auto& b) { return a.second < b.second; });
    DominantInterval dominant;

    for (const auto ms : intervalsMs)
    {
        if (std::abs (ms - fullest->first) <= 15.0)
        {
            dominant.ms += ms;
            ++dominant.numMatches;
        }
    }

    dominant.ms /= dominant.numMatches;
    return dominant;
}

/** Intervals under a quarter of a second are subdivisions; four of them make a beat where the hits keep to that. */
static double findBeatMs (const std::vector<double>& hitsMs, double intervalMs)
{
    if (intervalMs >= 250.0)
        return intervalMs;

    const auto beatMs = 4.0 * intervalMs;
    size_t numSteadySpans = 0;

    for (size_t i = 4; i < hitsMs.size(); ++i)
        if (std::abs (hitsMs[i] - hitsMs[i - 4] - beatMs) < 30.0)
            ++numSteadySpans;

    if (numSteadySpans <= hitsMs.size() / 8)
        return intervalMs;

    log ("   Step 7: Using 4x interval for quarter notes: " + juce::String (beatMs, 2) + "ms");
    return beatMs;
}

/** Fits a line through the hits that lie on the beat grid. Returns its tempo, or 0 when they are too few or too scattered. */
static double fitTempo (const std::vector<double>& hitsMs, double beatMs)
{
    std::vector<std::pair<double, double>> gridHits; // number of the beat, time in ms

    for (const auto hit : hitsMs)
    {
        const auto beat = std::round ((hit - hitsMs.front()) / beatMs);

        if (std::abs (hit - (hitsMs.front() + beat * beatMs)) < 20.0)
            gridHits.emplace_back (beat, hit);
    }

    log ("   Step 7: " + juce::String (gridHits.size()) + " peaks assigned to beat grid for regression");

    if (gridHits.size() < fewestGridHits)
        return 0.0;

    const LineFit line (gridHits);

    if (! (line.rSquared > 0.999))
    {
        log (utf8 ("   ⚠️ Regression R² too low: ") + juce::String (line.rSquared, 4) + ", using histogram average");
        return 0.0;
    }

    const auto bpm = 60000.0 / line.slope;

    log (utf8 ("   ✅ LINEAR REGRESSION:"));
    log ("      Slope: " + juce::String (line.slope, 4) + " ms/beat");
    log ("      Beat interval: " + juce::String (line.slope, 4) + " ms");
    log ("      Intercept: " + juce::String (line.intercept, 2) + " ms");
    log (utf8 ("      R²: ") + juce::String (line.rSquared, 6));
    log ("      PRECISE BPM: " + juce::String (bpm, 4));

    return bpm;
}

/** Brings a tempo into 60 to 180 BPM by at most three octaves each way. Returns whether it had to. */
static bool foldOctaves (float& bpm)
{
    const auto raw = bpm;
    int halvings = 0, doublings = 0;

    for (; bpm > fastestBPM && halvings < 3; ++halvings)
        bpm *= 0.5f;

    for (; bpm < slowestBPM && doublings < 3; ++doublings)
        bpm *= 2.0f;

    if (halvings + doublings == 0)
        return false;

    log ("   IOI octave correction: " + juce::String (raw, 2) + " -> " + juce::String (bpm, 2) + " BPM"
         + (halvings > 0 ? " (halved " + juce::String (halvings) + "x)" : juce::String())
         + (doublings > 0 ? " (doubled " + juce::String (doublings) + "x)" : juce::String()));
    return true;
}

static void logFullestBins (const Histogram& histogram)
{
    std::vector<std::pair<int, int>> bins (histogram.begin(), histogram.end());
    std::stable_sort (bins.begin(), bins.end(), [] (const auto& a, const auto& b) { return a.second > b.second; });
    bins.resize (std::min (bins.size(), (size_t) 5));

    log ("   Interval histogram (top 5):");

    for (const auto& [bin, count] : bins)
        log ("     " + juce::String (bin) + "ms: " + juce::String (count) + " hits (" + juce::String (60000.0 / bin, 2) + " BPM)");
}

IOIResult detectBPMFromTransients (const float* samples, int numSamples, double sampleRate)
{
    IOIResult result;

    if (! (sampleRate > 0.0))
        return result;

    const juce::ScopedNoDenormals noDenormals;

    log (utf8 ("🎵 [IOI] === DIRECT INTER-ONSET INTERVAL DETECTION ==="));
    log ("   Samples: " + juce::String (numSamples) + ", Duration: " + juce::String (numSamples / sampleRate, 2) + "s");

    if (numSamples < 2.0 * sampleRate || numSamples < 1)
    {
        log (utf8 ("   ❌ Audio too short for IOI detection"));
        return result;
    }

    auto signal = followLevel (samples, numSamples, sampleRate);
    log ("   Step 1: Low-pass filtered at 100 Hz");

    sharpenTransients (signal, sampleRate);
    log ("   Step 2: Applied transient sharpening");

    gate (signal);
    log ("   Step 3: Applied hard gate (25% threshold)");

    const auto transients = pickTransients (signal, sampleRate);
    log ("   Step 4: Detected " + juce::String (transients.size()) + " transients");

    if (transients.size() < fewestTransients)
    {
        log (utf8 ("   ❌ Not enough transients for reliable IOI"));
        return result;
    }

    result.numOnsets = (int) transients.size();

    const auto intervalsMs = measureIntervals (transients, sampleRate);
    log ("   Step 5: " + juce::String (intervalsMs.size()) + " valid intervals (150-1500ms range)");

    if (intervalsMs.size() < fewestIntervals)
    {
        log (utf8 ("   ❌ Not enough valid intervals"));
        return result;
    }

    const auto histogram = countIntervals (intervalsMs);
    const auto dominant = findDominantInterval (histogram, intervalsMs);

    std::vector<double> hitsMs;

    for (const auto transient : transients)
    {
        hitsMs.push_back (transient * 1000.0 / sampleRate);
        result.onsetTimes.push_back (transient / sampleRate);
    }

    const auto fittedBPM = fitTempo (hitsMs, findBeatMs (hitsMs, dominant.ms));

    result.bpm = (float) (fittedBPM > 0.0 ? fittedBPM : 60000.0 / dominant.ms);
    const auto folded = foldOctaves (result.bpm);
    result.confidence = (folded ? 0.9f : 1.0f) * (float) dominant.numMatches / (float) intervalsMs.size();

    logFullestBins (histogram);
    log (utf8 ("✅ [IOI] Dominant interval: ") + juce::String (dominant.ms, 2) + "ms");
    log ("   BPM: " + juce::String (result.bpm, 3) + " (confidence: " + juce::String (100.0f * result.confidence, 1) + "%)");
    log ("   Stored " + juce::String (transients.size()) + " onset times for phase alignment");

    return result;
}

} // namespace kv5
