#include "patterns/extraction/DrumCategoryPatternExtractor.h"
#include "analysis/OnsetDetector.h"
#include "analysis/SpectralFlux.h"
#include "audio/MonoMix.h"
#include "classification/CustomCategoryManager.h"
#include "classification/DrumAnalyzer.h"
#include "classification/ml/DrumMLClassifier.h"
#include "core/TaggedLog.h"
#include "patterns/LoopMeasures.h"

#include <numeric>

namespace kv5
{

namespace
{
    using Extractor = DrumCategoryPatternExtractor;

    constexpr TaggedLog logLine { "[DrumCategoryPatternExtractor] " };

    constexpr int stepsPerBar = 16;
    constexpr size_t leastFramesForTempo = 100;
    constexpr float tempoPenaltyPerBpm = 1.0f / 600.0f;
    constexpr float longestHatMs = 300.0f;
    constexpr size_t mostLoggedHits = 5;

    Extractor::Result failed (Extractor::Result result, const juce::String& message)
    {
        result.errorMessage = message;
        logLine ("ERROR: " + message);
        return result;
    }

    std::optional<DrumCategory> askLearningClassifier (const juce::AudioBuffer<float>& segment, double sampleRate, const Extractor::Config& config)
    {
        if (! config.useML || ! ml::DrumMLClassifier::getInstance().isMLReady())
            return {};

        const auto answer = ml::DrumMLClassifier::getInstance().classify (segment, sampleRate);
        return answer.usedML && answer.confidence >= config.mlConfidenceThreshold ? std::optional (answer.category) : std::nullopt;
    }

    DrumCategory askRules (const juce::AudioBuffer<float>& segment, double sampleRate)
    {
        using SubType = DrumAnalyzer::DrumSubType;
        const auto analysis = DrumAnalyzer().analyze (segment, sampleRate);

        switch (analysis.band)
        {
            case DrumAnalyzer::DrumBand::Low:
                return DrumCategory::Kick;
            case DrumAnalyzer::DrumBand::LowMid:
                return DrumCategory::Snare;
            case DrumAnalyzer::DrumBand::Mid:
                return analysis.subType == SubType::Tom || analysis.subType == SubType::TomFloor ? DrumCategory::Tom : DrumCategory::Perc;
            case DrumAnalyzer::DrumBand::High:
                return analysis.durationMs <= longestHatMs ? DrumCategory::HiHat : DrumCategory::Cymbal;
        }

        return DrumCategory::Perc;
    }

    std::pair<juce::Colour, juce::String> colourAndLabelOfRow (const juce::String& key)
    {
        for (const auto category : DrumMapping::userFacingCategories)
            if (key == Extractor::getCategoryKey (category))
                return { Extractor::getCategoryColor (category), Extractor::getCategoryLetter (category) };

        for (const auto& category : CustomCategoryManager::getInstance().getSnapshot())
            if (key == category.id.toString())
                return { category.color, category.name.toUpperCase() };

        return { juce::Colour (0xff808080), "CUSTOM" };
    }

    void findGrid (const juce::AudioBuffer<float>& mono, double sampleRate, const Extractor::Config& config, Extractor::Result& result)
    {
        logLine ("Step 2: Detecting BPM...");

        if (config.knownBPM > 0.0f)
        {
            result.bpm = config.knownBPM;
            result.bpmConfidence = 1.0f;
            logLine ("  Using known BPM: " + juce::String (result.bpm));
        }
        else
        {
            const auto envelope = Extractor::computeOnsetEnvelope (mono, sampleRate, config.fftSize, config.hopSize);
            result.bpm = Extractor::detectBPM (envelope, sampleRate / config.hopSize, config, result.bpmConfidence);
            logLine ("  Detected BPM: " + juce::String (result.bpm, 1) + " (confidence: " + juce::String (result.bpmConfidence, 2) + ")");
        }

        result.numBars = loops::wholeBars (result.duration, result.bpm);
        result.gridSize = result.numBars * stepsPerBar;
        logLine ("  Bars: " + juce::String (result.numBars) + ", Grid: " + juce::String (result.gridSize) + " steps");
    }

    std::vector<Extractor::HitInfo> classifyOnsets (const OnsetDetector::Result& onsets, const juce::AudioBuffer<float>& mono, double sampleRate, const Extractor::Config& config)
    {
        logLine ("Step 3: Classifying hits...");

        const auto halfWidth = (int) (sampleRate * 0.001 * config.segmentMs);
        const auto times = OnsetDetector::samplesToTimes (onsets.onsetSamples, sampleRate);
        std::vector<Extractor::HitInfo> hits;

        for (size_t i = 0; i < times.size(); ++i)
        {
            // The classifiers expect a one-shot, so the segment begins at the attack, which is near the middle of its frame.
            const auto attack = onsets.onsetSamples[i] + config.fftSize / 2;
            auto& hit = hits.emplace_back (Extractor::classifyHit (Extractor::extractSegment (mono, attack + halfWidth, halfWidth), sampleRate, config));
            hit.time = times[i];
            hit.strength = onsets.strengths[i];

            if (i < mostLoggedHits)
                logLine ("  Hit " + juce::String (i) + ": " + hit.label + " at " + juce::String (hit.time, 3) + "s (strength: " + juce::String (hit.strength, 2) + ")");
        }

        logLine ("  Total classified: " + juce::String (hits.size()));
        return hits;
    }

    void deriveRows (Extractor::Result& result)
    {
        logLine ("Step 4: Quantizing to grid...");
        Extractor::quantizeHitsToGrid (result.hits, result.gridSize, result.duration);

        logLine ("Step 5: Building patterns...");
        Extractor::buildPatterns (result.hits, result.gridSize, result.patterns, result.colours, result.labels);

        for (const auto& hit : result.hits)
            ++result.hitCounts[hit.categoryKey];

        for (const auto& [key, row] : result.patterns)
            logLine ("  " + result.labels[key] + " (" + key + "): " + juce::String (countHits (row)) + " hits");
    }
} // namespace

Extractor::Result DrumCategoryPatternExtractor::extract (const juce::AudioBuffer<float>& buffer, double sampleRate)
{
    return extract (buffer, sampleRate, Config());
}

Extractor::Result DrumCategoryPatternExtractor::extract (const juce::AudioBuffer<float>& buffer, double sampleRate, const Config& config)
{
    logLine ("=== EXTRACTION START ===");
    logLine ("  Samples: " + juce::String (buffer.getNumSamples()) + ", SampleRate: " + juce::String (sampleRate));

    Result result;
    result.duration = loops::durationSeconds (buffer, sampleRate);

    if (! (result.duration > 0.0f))
        return failed (result, "Invalid audio buffer or sample rate");

    if (! (result.duration >= config.minDurationSec))
        return failed (result, "Audio too short (minimum " + juce::String (config.minDurationSec) + "s)");

    auto mix = mixAllChannels (buffer);
    auto* const channel = mix.data();
    const juce::AudioBuffer<float> mono (&channel, 1, (int) mix.size());

    logLine ("Step 1: Detecting onsets...");
    const auto onsets = OnsetDetector::detect (mono, sampleRate, config.fftSize, config.hopSize, config.onsetThreshold, config.minOnsetGapMs);
    logLine ("  Found " + juce::String (onsets.onsetSamples.size()) + " onsets");
    result.success = true;

    if (onsets.onsetSamples.empty())
    {
        result.errorMessage = "No onsets detected";
        result.bpm = config.knownBPM > 0.0f ? config.knownBPM : loops::usualBpm;
        logLine ("WARNING: " + result.errorMessage);
        return result;
    }

    findGrid (mono, sampleRate, config, result);
    result.hits = classifyOnsets (onsets, mono, sampleRate, config);
    result.totalClassified = (int) result.hits.size();
    deriveRows (result);

    logLine ("=== EXTRACTION COMPLETE ===");
    return result;
}

//==============================================================================
std::vector<float> DrumCategoryPatternExtractor::computeOnsetEnvelope (const juce::AudioBuffer<float>& buffer, double, int fftSize, int hopSize)
{
    if (buffer.getNumChannels() < 1 || fftSize < 2 || hopSize < 1)
        return {};

    SpectralFluxMeter meter (RealFft (fftSize), hopSize, fftSize / 2 + 1, SpectralFluxMeter::Sum::rootOfSquares);
    meter.push (buffer.getReadPointer (0), buffer.getNumSamples());

    auto envelope = std::move (meter).finish();
    scalePeakToOne (envelope);
    return envelope;
}

float DrumCategoryPatternExtractor::detectBPM (const std::vector<float>& envelope, double frameRate, const Config& config, float& confidence)
{
    confidence = 0.0f;

    if (envelope.size() < leastFramesForTempo)
        return loops::usualBpm;

    loops::LagRange lags (frameRate, config.minBPM, config.maxBPM);
    lags.shortest = std::max<size_t> (lags.shortest, 1);
    lags.longest = std::min (lags.longest, envelope.size() - 1);

    // The mean stays in, so all lags correlate, and only their order tells anything.
    std::vector<float> correlation (lags.longest + 1, 0.0f);

    for (auto lag = lags.shortest; lag <= lags.longest; ++lag)
        correlation[lag] = std::inner_product (envelope.begin() + (std::ptrdiff_t) lag, envelope.end(), envelope.begin(), 0.0f) / (float) (envelope.size() - lag);

    scalePeakToOne (correlation);

    const auto tempo = loops::strongestTempo (correlation, lags, tempoPenaltyPerBpm);
    confidence = tempo.confidence;
    return tempo.bpm > 0.0f ? tempo.bpm : loops::usualBpm;
}

juce::AudioBuffer<float> DrumCategoryPatternExtractor::extractSegment (const juce::AudioBuffer<float>& buffer, int centreSample, int halfWidthSamples)
{
    const juce::Range<int> whole (0, buffer.getNumChannels() > 0 ? buffer.getNumSamples() : 0);
    const auto range = whole.getIntersectionWith ({ centreSample - halfWidthSamples, centreSample + halfWidthSamples });
    juce::AudioBuffer<float> segment (1, range.getLength());

    if (! range.isEmpty())
        segment.copyFrom (0, 0, buffer, 0, range.getStart(), range.getLength());

    return segment;
}

Extractor::HitInfo DrumCategoryPatternExtractor::classifyHit (const juce::AudioBuffer<float>& segment, double sampleRate, const Config& config)
{
    HitInfo hit;
    hit.frequency = ml::FeatureExtractor().extractFeatures (segment, sampleRate).dominantFrequency;

    const auto usersCategories = config.useCustomCategories ? CustomCategoryManager::getInstance().getSnapshot() : std::vector<CustomCategory>();

    if (const auto* custom = CustomCategoryManager::classifyFrequency (usersCategories, hit.frequency))
    {
        hit.category = DrumCategory::Custom;
        hit.customCategoryId = custom->id;
        hit.colour = custom->color;
        hit.label = custom->name.toUpperCase();
        hit.categoryKey = custom->id.toString();
        return hit;
    }

    const auto learned = askLearningClassifier (segment, sampleRate, config);
    hit.category = learned ? *learned : askRules (segment, sampleRate);
    hit.colour = getCategoryColor (hit.category);
    hit.label = getCategoryLetter (hit.category);
    hit.categoryKey = getCategoryKey (hit.category);
    return hit;
}

void DrumCategoryPatternExtractor::quantizeHitsToGrid (std::vector<HitInfo>& hits, int gridSize, float duration)
{
    if (gridSize < 1 || ! (duration > 0.0f))
        return;

    for (auto& hit : hits)
    {
        hit.step = loops::nearestStep ((float) gridSize * hit.time / duration, gridSize);
        hit.velocity = loops::velocityOf (hit.strength);
    }
}

void DrumCategoryPatternExtractor::buildPatterns (const std::vector<HitInfo>& hits, int gridSize, std::map<juce::String, StepRow>& patterns,
                                                  std::map<juce::String, juce::Colour>& colours, std::map<juce::String, juce::String>& labels)
{
    patterns.clear();
    colours.clear();
    labels.clear();

    for (const auto& hit : hits)
    {
        const auto [entry, isNew] = patterns.try_emplace (hit.categoryKey, (size_t) std::max (0, gridSize));
        auto& row = entry->second;

        if (isNew)
            std::tie (colours[hit.categoryKey], labels[hit.categoryKey]) = colourAndLabelOfRow (hit.categoryKey);

        if (juce::isPositiveAndBelow (hit.step, row.size()))
            row[(size_t) hit.step] = std::max (row[(size_t) hit.step], hit.velocity);
    }
}

} // namespace kv5
