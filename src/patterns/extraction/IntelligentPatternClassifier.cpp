#include "patterns/extraction/IntelligentPatternClassifier.h"
#include "analysis/OnsetDetector.h"
#include "analysis/RealFft.h"
#include "audio/MonoMix.h"
#include "classification/ml/LabeledHit.h"
#include "core/Text.h"
#include "patterns/extraction/ClassifierTrace.h"
#include "patterns/LoopMeasures.h"

namespace kv5
{

using namespace classifierTrace;

namespace
{
    using Result = IntelligentPatternClassifier::ClassificationResult;

    constexpr int fftSize = 2048;
    constexpr int hopSize = 512;
    constexpr float minGapMs = 50.0f;
    constexpr int samplesBeforeOnset = 512;

    constexpr std::array hitInstruments { SuggestedCategory::Kick,  SuggestedCategory::Kick,  SuggestedCategory::Snare,
                                          SuggestedCategory::Snare, SuggestedCategory::HiHat, SuggestedCategory::Crash };

    const char* getBandName (int band) noexcept
    {
        const auto& names = ml::SpectralFingerprint::BAND_NAMES;
        return juce::isPositiveAndBelow (band, names.size()) ? names[(size_t) band] : "???";
    }

    void traceBox (const char* middleLine)
    {
        const auto edge = juce::String::repeatedString (utf8 ("═"), 62);
        debugLog (utf8 ("\n╔") + edge + utf8 ("╗"));
        debugLog (utf8 (middleLine));
        debugLog (utf8 ("╚") + edge + utf8 ("╝"));
    }

    juce::String describeTime (const DetectedHit& hit)
    {
        return "Hit " + juce::String (hit.index) + " @ " + juce::String (hit.timeSeconds, 3) + "s";
    }

    juce::String describeBands (const DetectedHit& hit, int numDecimals)
    {
        auto text = describeTime (hit) + ":";

        for (int band = 0; band < SpectralFingerprint::numBands; ++band)
            text << " " << getBandName (band) << "=" << juce::String (hit.fingerprint.bandEnergies[(size_t) band], numDecimals);

        return text;
    }

    /** Measures the bands of single frames. Neighbouring bands share the bin on their border. */
    class BandMeter
    {
    public:
        explicit BandMeter (double sampleRate) : secondsPerSample (1.0f / (float) sampleRate)
        {
            juce::dsp::WindowingFunction<float>::fillWindowingTables (window.data(), window.size(), juce::dsp::WindowingFunction<float>::hann, false);
        }

        /** A frame that would pass an end of the signal is moved inside. */
        SpectralFingerprint measure (const std::vector<float>& signal, int wantedStart)
        {
            const auto length = std::min (fftSize, (int) signal.size());
            const auto start = juce::jlimit (0, (int) signal.size() - length, wantedStart);

            std::array<float, fftSize> frame {};
            juce::FloatVectorOperations::multiply (frame.data(), signal.data() + start, window.data(), length);
            fft.transform (frame.data(), bins.data());

            SpectralFingerprint::Bands energies {};

            for (size_t band = 0; band < energies.size(); ++band)
                energies[band] = rmsOfBins (binOf (SpectralFingerprint::bandFreqLow[band]), binOf (SpectralFingerprint::bandFreqHigh[band]));

            return SpectralFingerprint::fromBands (energies);
        }

    private:
        size_t binOf (float hz) const noexcept { return (size_t) std::min (hz * fftSize * secondsPerSample, fftSize / 2.0f - 1.0f); }

        float rmsOfBins (size_t first, size_t last) const noexcept
        {
            auto power = 0.0f;

            for (auto bin = first; bin <= last; ++bin)
                power += std::norm (bins[bin]);

            return std::sqrt (power / (float) (last - first + 1));
        }

        const float secondsPerSample;
        const RealFft fft { fftSize };
        std::array<float, fftSize> window;
        std::array<std::complex<float>, fftSize / 2 + 1> bins;
    };

    void nameByStrongestBand (std::vector<DetectedHit>& hits)
    {
        const auto rule = juce::String::repeatedString (utf8 ("─"), 65);
        debugLog (rule);

        for (auto& hit : hits)
        {
            hit.winningBand = hit.fingerprint.dominantBand;
            hit.suggestedCategory = hitInstruments[(size_t) hit.winningBand];
            hit.confidence = hit.fingerprint.dominantRatio;

            debugLog ("  " + describeBands (hit, 1) + " => " + getBandName (hit.winningBand) + " => " + getSuggestedCategoryName (hit.suggestedCategory)
                      + " (" + percent (hit.confidence, 0) + ")");
        }

        debugLog (rule);
    }

    /** Completes a cluster that has its id, instrument and members. */
    void adoptMembers (PatternCluster& cluster, std::vector<DetectedHit>& hits, int numSteps)
    {
        cluster.colour = getSuggestedCategoryColour (cluster.suggestedCategory);
        cluster.computeCentroid (hits);
        cluster.analyzePattern (hits, numSteps);

        std::vector<int> steps;

        for (const auto index : cluster.hitIndices)
        {
            auto& hit = hits[(size_t) index];
            hit.clusterId = cluster.id;
            cluster.confidence += hit.confidence;
            steps.push_back (hit.step);
        }

        cluster.confidence /= (float) steps.size();
        debugLog ("  " + juce::String (getSuggestedCategoryName (cluster.suggestedCategory)) + ": " + juce::String (steps.size()) + " hits on steps: " + listSteps (steps));
    }

    std::vector<PatternCluster> groupByInstrument (std::vector<DetectedHit>& hits, int numSteps)
    {
        std::map<SuggestedCategory, std::vector<int>> members;

        for (const auto& hit : hits)
            members[hit.suggestedCategory].push_back (hit.index);

        std::vector<PatternCluster> clusters;

        for (auto& [instrument, indices] : members)
        {
            PatternCluster cluster;
            cluster.id = (int) clusters.size();
            cluster.suggestedCategory = instrument;
            cluster.hitIndices = std::move (indices);
            adoptMembers (cluster, hits, numSteps);
            clusters.push_back (std::move (cluster));
        }

        return clusters;
    }

    void summarise (Result& result)
    {
        traceBox ("║                    CLASSIFICATION SUMMARY                     ║");

        for (const auto& cluster : result.clusters)
        {
            const auto name = "  " + juce::String (getSuggestedCategoryName (cluster.suggestedCategory));
            const auto count = juce::String (cluster.hitIndices.size()) + " hits";

            debugLog (name + " (" + count + ") @ steps: " + listSteps (cluster.pattern.steps) + "(" + percent (cluster.confidence, 0) + " conf)");
            result.report << name << ": " << count << "\n";
            result.overallConfidence += cluster.confidence;
        }

        result.overallConfidence /= (float) result.numClusters;
        debugLog ("\n[Classifier] COMPLETE - Overall confidence: " + percent (result.overallConfidence, 1));
    }

    Result abandoned (Result result, const juce::String& reason)
    {
        result.report << reason << "\n";
        debugLog ("[Classifier] " + reason);
        return result;
    }
} // namespace

Result IntelligentPatternClassifier::classify (const juce::AudioBuffer<float>& buffer, double sampleRate, int numSteps, float bpm) const
{
    Result result;
    result.report = "=== PER-HIT PATTERN CLASSIFICATION (v2) ===\n";

    traceBox ("║       PER-HIT CLASSIFICATION (No K-means!)                   ║");
    debugLog ("[Classifier] Audio: " + juce::String (buffer.getNumSamples()) + " samples, " + juce::String (sampleRate) + " Hz");
    debugLog ("[Classifier] Grid: " + juce::String (numSteps) + " steps at " + juce::String (bpm) + " BPM");

    if (! (loops::durationSeconds (buffer, sampleRate) > 0.0f))
        return abandoned (result, "ERROR: Empty audio buffer");

    if (numSteps < 1)
        return abandoned (result, "ERROR: Empty step grid");

    debugLog ("\n[STEP 1] Detecting transients...");
    result.hits = detectTransients (buffer, sampleRate);
    result.report << "Step 1: Found " << (int) result.hits.size() << " transients\n";
    debugLog ("[Classifier] Found " + juce::String (result.hits.size()) + " transients");

    if (result.hits.empty())
        return abandoned (result, "No hits detected - aborting");

    debugLog ("\n[STEP 2] Extracting spectral fingerprints...");
    extractSpectralFingerprints (result.hits, buffer, sampleRate);
    result.report << "Step 2: Extracted spectral fingerprints\n";

    debugLog ("\n[STEP 3] Classifying each hit (HIGHEST BAND WINS)...");
    nameByStrongestBand (result.hits);
    result.report << "Step 3: Classified all hits individually\n";

    debugLog ("\n[STEP 4] Quantizing to step grid...");
    quantizeToSteps (result.hits, sampleRate, numSteps, bpm, buffer.getNumSamples());
    result.report << "Step 4: Quantized to " << numSteps << " steps\n";

    debugLog ("\n[STEP 5] Grouping hits by category...");
    result.clusters = groupByInstrument (result.hits, numSteps);
    result.numClusters = (int) result.clusters.size();
    result.report << "Step 5: Created " << result.numClusters << " category groups\n";

    summarise (result);
    return result;
}

std::vector<DetectedHit> IntelligentPatternClassifier::detectTransients (const juce::AudioBuffer<float>& buffer, double sampleRate) const
{
    debugLog ("[IntelligentClassifier] === detectTransients START ===");
    debugLog ("[IntelligentClassifier]   Delegating to OnsetDetector");

    const auto onsets = OnsetDetector::detect (buffer, sampleRate, fftSize, hopSize, onsetThreshold, minGapMs);
    const auto times = OnsetDetector::samplesToTimes (onsets.onsetSamples, sampleRate);
    std::vector<DetectedHit> hits (times.size());

    for (size_t i = 0; i < hits.size(); ++i)
    {
        auto& hit = hits[i];
        hit.index = (int) i;
        hit.timeSeconds = times[i];
        hit.samplePosition = onsets.onsetSamples[i];
        hit.strength = onsets.strengths[i];
        debugLog ("[IntelligentClassifier] " + describeTime (hit) + " (strength=" + juce::String (hit.strength, 2) + ")");
    }

    debugLog ("[IntelligentClassifier]   Detected " + juce::String (hits.size()) + " transients");
    debugLog ("[IntelligentClassifier] === detectTransients END ===");
    return hits;
}

void IntelligentPatternClassifier::extractSpectralFingerprints (std::vector<DetectedHit>& hits, const juce::AudioBuffer<float>& buffer, double sampleRate) const
{
    if (hits.empty() || ! (sampleRate > 0.0))
        return;

    debugLog ("[IntelligentClassifier] === EXTRACTING SPECTRAL FINGERPRINTS ===");

    const auto mono = mixAllChannels (buffer);
    BandMeter meter (sampleRate);

    for (auto& hit : hits)
    {
        hit.fingerprint = meter.measure (mono, hit.samplePosition - samplesBeforeOnset);
        debugLog ("[IntelligentClassifier] " + describeBands (hit, 4));
    }

    debugLog ("[IntelligentClassifier] Extracted spectral fingerprints for " + juce::String (hits.size()) + " hits (RAW energies, no gate)");
}

void IntelligentPatternClassifier::quantizeToSteps (std::vector<DetectedHit>& hits, double sampleRate, int numSteps, float bpm, int numSamples) const
{
    if (hits.empty() || numSteps < 1 || numSamples < 1 || ! (sampleRate > 0.0))
        return;

    const auto duration = (float) numSamples / (float) sampleRate;
    const auto numBars = loops::wholeBars (duration, bpm);
    const auto barSeconds = duration / (float) numBars;
    const auto stepSeconds = barSeconds / (float) numSteps;
    debugLog ("[IntelligentClassifier] Quantization: " + juce::String (numBars) + " bar(s), step duration = " + juce::String (stepSeconds * 1000.0f, 1) + "ms");

    for (auto& hit : hits)
    {
        hit.step = loops::nearestStep (std::fmod (hit.timeSeconds, barSeconds) * (1.0f / stepSeconds), numSteps);
        debugLog ("[IntelligentClassifier] Hit at " + juce::String (hit.timeSeconds, 3) + "s -> step " + juce::String (hit.step + 1));
    }
}

} // namespace kv5
