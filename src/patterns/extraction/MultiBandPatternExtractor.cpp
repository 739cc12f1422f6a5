#include "patterns/extraction/MultiBandPatternExtractor.h"
#include "analysis/Autocorrelation.h"
#include "analysis/SpectralFlux.h"
#include "audio/AudioFileIO.h"
#include "audio/MonoMix.h"
#include "core/TaggedLog.h"
#include "patterns/LoopMeasures.h"

#include <future>
#include <numeric>

namespace kv5
{

namespace
{
    using Extractor = MultiBandPatternExtractor;

    constexpr TaggedLog logLine { "[MultiBandExtractor] " };

    constexpr Extractor::PerBand<DrumCategory> bandCategories { DrumCategory::Kick,  DrumCategory::Kick,  DrumCategory::Snare,
                                                                DrumCategory::Snare, DrumCategory::HiHat, DrumCategory::HiHat };

    constexpr size_t leastFramesForTempo = 100;
    constexpr float tempoPenaltyPerBpm = 1.0f / 600.0f;
    constexpr float leastTempoConfidence = 0.2f;
    constexpr float confidenceOfUsualTempo = 0.5f;
    constexpr size_t mostLoggedHits = 4;

    void logBanner (const juce::String& title)
    {
        constexpr auto rule = "============================================";
        logLine (rule);
        logLine (title);
        logLine (rule);
    }

    void logStep (const juce::String& title)
    {
        logLine ("----------------------------------------");
        logLine (title);
    }

    void logFiltering (size_t band, const Extractor::Config& config)
    {
        logLine ("  Filtering band " + juce::String (band) + ": " + juce::String (config.bandEdges[band]) + "-" + juce::String (config.bandEdges[band + 1]) + " Hz");
    }

    void logRow (const juce::String& name, const StepRow& row)
    {
        if (const auto numHits = countHits (row); numHits > 0)
            logLine ("  " + name + " [" + juce::String (numHits) + "]: " + loops::drawRow (row));
    }

    juce::String describeBand (size_t band)
    {
        return "Band " + juce::String (band) + " (" + Extractor::bandNames[band] + ")";
    }

    /** Two equal band-passes in series. */
    class BandFilter
    {
    public:
        BandFilter (double sampleRate, float lowHz, float highHz)
        {
            const auto ceiling = 0.475f * (float) sampleRate;
            const auto low = std::max (std::min (lowHz, ceiling), 20.0f);
            const auto high = std::max (std::min (highHz, ceiling), low + 10.0f);
            const auto centre = std::sqrt (low * high);

            first.coefficients = second.coefficients = juce::dsp::IIR::Coefficients<float>::makeBandPass (sampleRate, centre, centre / (high - low));
            first.reset();
            second.reset();
        }

        void process (const float* input, float* output, int numSamples) noexcept
        {
            // Between hits the filters ring down into numbers that take a hundred times as long.
            const juce::ScopedNoDenormals noDenormals;

            const juce::dsp::AudioBlock<const float> source (&input, 1, (size_t) numSamples);
            juce::dsp::AudioBlock<float> target (&output, 1, (size_t) numSamples);
            first.process (juce::dsp::ProcessContextNonReplacing<float> (source, target));
            second.process (juce::dsp::ProcessContextReplacing<float> (target));
        }

    private:
        juce::dsp::IIR::Filter<float> first, second;
    };

    bool canMakeFrames (int fftSize, int hopSize) noexcept
    {
        return fftSize >= 2 && hopSize >= 1;
    }

    SpectralFluxMeter makeFluxMeter (const RealFft& fft, int hopSize)
    {
        return { fft, hopSize, fft.getSize() / 2 + 1, SpectralFluxMeter::Sum::rootOfSquares };
    }

    int gapInFrames (float gapMs, double sampleRate, int hopSize) noexcept
    {
        return hopSize > 0 ? (int) (gapMs * sampleRate * 0.001 / hopSize) : 0;
    }

    /** A silent frame and the two that a peak needs before it. In whole hops, so that the later frames stay where they are. */
    int leadInSamples (const Extractor::Config& config) noexcept
    {
        return config.leadInWithSilence && config.hopSize > 0 ? (config.fftSize / config.hopSize + 2) * config.hopSize : 0;
    }

    struct BandMeasures
    {
        float rms = 0.0f;
        std::vector<float> envelope;
    };

    /** Filters and measures block by block, so that no copy of the band exists. */
    BandMeasures measureBand (const juce::AudioBuffer<float>& mono, double sampleRate, size_t band, const Extractor::Config& config)
    {
        constexpr int blockSize = 8192;

        if (! canMakeFrames (config.fftSize, config.hopSize))
            return {};

        const juce::ScopedNoDenormals noDenormals;
        BandFilter filter (sampleRate, config.bandEdges[band], config.bandEdges[band + 1]);
        auto meter = makeFluxMeter (RealFft (config.fftSize), config.hopSize);
        const std::vector<float> leadIn ((size_t) leadInSamples (config), 0.0f);
        meter.push (leadIn.data(), (int) leadIn.size());

        std::vector<float> block (blockSize);
        auto energy = 0.0;

        for (int done = 0, length = 0; done < mono.getNumSamples() && ! config.isStopped(); done += length)
        {
            length = std::min (blockSize, mono.getNumSamples() - done);
            filter.process (mono.getReadPointer (0, done), block.data(), length);
            meter.push (block.data(), length);
            energy += std::transform_reduce (block.begin(), block.begin() + length, block.begin(), 0.0f);
        }

        return { (float) std::sqrt (energy / mono.getNumSamples()), onsetEnvelopeOf (std::move (meter).finish()) };
    }

    Extractor::PerBand<BandMeasures> measureBands (const juce::AudioBuffer<float>& mono, double sampleRate, const Extractor::Config& config)
    {
        Extractor::PerBand<std::future<BandMeasures>> tasks;
        Extractor::PerBand<BandMeasures> bands;

        for (size_t band = 0; band < tasks.size(); ++band)
        {
            logFiltering (band, config);
            tasks[band] = std::async ([&, band] { return measureBand (mono, sampleRate, band, config); });
        }

        for (size_t band = 0; band < tasks.size(); ++band)
        {
            bands[band] = tasks[band].get();
            logLine ("  " + describeBand (band) + ": RMS = " + juce::String (bands[band].rms, 4));
        }

        return bands;
    }

    std::vector<Extractor::BandHit> findBandHits (const std::vector<float>& envelope, double sampleRate, size_t band, const Extractor::Config& config)
    {
        const auto sensitivity = config.bandSensitivity[band];
        const auto threshold = sensitivity * config.onsetThreshold;
        logLine ("  --- " + describeBand (band) + " threshold=" + juce::String (threshold, 3) + " ---");

        const auto minDistance = gapInFrames (config.minOnsetGapMs, sampleRate, config.hopSize);
        std::vector<Extractor::BandHit> hits;

        for (const auto& peak : Extractor::findPeaks (envelope, config.hopSize, threshold, sensitivity * config.minProminence, minDistance))
            hits.push_back ({ (float) std::max (0, peak.samplePosition - leadInSamples (config)) * (1.0f / (float) sampleRate), peak.strength });

        logLine ("    Found " + juce::String (hits.size()) + " onsets");

        for (size_t i = 0; i < std::min (hits.size(), mostLoggedHits); ++i)
            logLine ("      Hit " + juce::String (i) + ": " + juce::String (hits[i].time * 1000.0f, 1) + "ms, str=" + juce::String (hits[i].strength, 2));

        if (hits.size() > mostLoggedHits)
            logLine ("      ... and " + juce::String (hits.size() - mostLoggedHits) + " more");

        return hits;
    }

    std::map<DrumCategory, StepRow> mergeIntoDrumRows (const Extractor::PerBand<StepRow>& bandRows)
    {
        std::map<DrumCategory, StepRow> rows;

        for (const auto category : { DrumCategory::Kick, DrumCategory::Snare, DrumCategory::HiHat, DrumCategory::Perc })
            rows[category].resize (bandRows[0].size());

        for (size_t band = 0; band < bandRows.size(); ++band)
        {
            auto& row = rows[bandCategories[band]];
            std::transform (row.begin(), row.end(), bandRows[band].begin(), row.begin(), [] (auto a, auto b) { return std::max (a, b); });
        }

        return rows;
    }

    std::vector<Extractor::DetectedHit> mergeIntoHitList (const Extractor::PerBand<std::vector<Extractor::BandHit>>& bandHits)
    {
        std::vector<Extractor::DetectedHit> hits;

        for (size_t band = 0; band < bandHits.size(); ++band)
        {
            for (const auto& hit : bandHits[band])
            {
                hits.push_back ({ hit.time, bandCategories[band], hit.strength });
                hits.back().bandEnergies[band] = hit.strength;
            }
        }

        std::stable_sort (hits.begin(), hits.end(), [] (const auto& a, const auto& b) { return a.time < b.time; });
        return hits;
    }

    void deriveRowsAndHitList (Extractor::ExtractionResult& result)
    {
        logStep ("STEP 3: Quantizing to " + juce::String (result.totalSteps) + "-step grid...");
        result.bandPatterns = Extractor::quantizeToGrid (result.bandHits, result.duration, result.totalSteps);
        logLine ("  --- Band Patterns (NEW) ---");

        for (size_t band = 0; band < result.bandPatterns.size(); ++band)
            logRow (Extractor::bandNames[band], result.bandPatterns[band]);

        logStep ("STEP 4: Generating legacy DrumCategory patterns...");
        result.patterns = mergeIntoDrumRows (result.bandPatterns);
        logLine ("  --- Legacy DrumCategory Patterns ---");

        for (const auto& [category, row] : result.patterns)
            logRow (DrumMapping::getCategoryName (category), row);

        logStep ("STEP 5: Generating legacy hits vector...");
        result.hits = mergeIntoHitList (result.bandHits);
        logLine ("  Generated " + juce::String (result.hits.size()) + " legacy hits");
    }
} // namespace

MultiBandPatternExtractor::MultiBandPatternExtractor()
{
    logLine ("=== INITIALIZED (Band-First Onset Detection) ===");
}

Extractor::ExtractionResult MultiBandPatternExtractor::extract (const juce::AudioBuffer<float>& buffer, double sampleRate)
{
    return extract (buffer, sampleRate, Config());
}

Extractor::ExtractionResult MultiBandPatternExtractor::extract (const juce::AudioBuffer<float>& buffer, double sampleRate, const Config& config)
{
    ExtractionResult result;
    result.duration = loops::durationSeconds (buffer, sampleRate);

    logBanner ("=== BAND-FIRST EXTRACTION START ===");
    logLine ("  Sample rate: " + juce::String (sampleRate) + " Hz");
    logLine ("  Samples: " + juce::String (buffer.getNumSamples()));
    logLine ("  Duration: " + juce::String (result.duration, 3) + "s");

    if (! (result.duration > 0.0f && result.duration >= config.minDurationSec))
    {
        result.errorMessage = "Sample too short for pattern extraction.";
        logLine ("ERROR: " + result.errorMessage);
        return result;
    }

    auto mono = mixFirstTwoChannels (buffer);
    silenceNonFiniteSamples (mono);

    logStep ("STEP 1: Splitting into 6 frequency bands...");
    const auto bands = measureBands (mono, sampleRate, config);

    if (config.isStopped())
    {
        result.errorMessage = "Stopped.";
        return result;
    }

    logStep ("STEP 2: Detecting onsets per band...");
    chooseTempo (mono, sampleRate, config, result);
    result.numBars = loops::wholeBars (result.duration, result.bpm);
    result.totalSteps = result.numBars * stepsPerBar;
    logLine ("  Bars: " + juce::String (result.numBars) + ", Grid: " + juce::String (result.totalSteps) + " steps");

    for (size_t band = 0; band < bands.size(); ++band)
    {
        result.bandHits[band] = findBandHits (bands[band].envelope, sampleRate, band, config);
        result.bandHitCounts[band] = (int) result.bandHits[band].size();
        result.totalHits += result.bandHitCounts[band];
    }

    logLine ("  Total hits across all bands: " + juce::String (result.totalHits));
    deriveRowsAndHitList (result);

    result.success = true;
    logBanner ("=== EXTRACTION COMPLETE ===");
    return result;
}

void MultiBandPatternExtractor::chooseTempo (const juce::AudioBuffer<float>& mono, double sampleRate, const Config& config, ExtractionResult& result)
{
    if (config.knownBPM > 0.0f)
    {
        result.bpm = config.knownBPM;
        result.bpmConfidence = 1.0f;
        logLine ("  Using known BPM: " + juce::String (result.bpm, 1));
        return;
    }

    const auto envelope = computeOnsetEnvelope (mono.getReadPointer (0), mono.getNumSamples(), sampleRate, config.fftSize, config.hopSize);
    result.bpm = detectBPM (envelope, sampleRate / std::max (1, config.hopSize), config, result.bpmConfidence);

    if (result.bpm > 0.0f && result.bpmConfidence >= leastTempoConfidence)
    {
        logLine ("  Detected BPM: " + juce::String (result.bpm, 1) + " (conf: " + juce::String (result.bpmConfidence, 2) + ")");
        return;
    }

    result.bpm = loops::usualBpm;
    result.bpmConfidence = confidenceOfUsualTempo;
    logLine ("  BPM detection failed, using default 120");
}

//==============================================================================
Extractor::PerBand<std::vector<float>> MultiBandPatternExtractor::splitIntoBands (const float* samples, int numSamples, double sampleRate, const Config& config)
{
    PerBand<std::vector<float>> bands;

    for (size_t band = 0; band < bands.size(); ++band)
    {
        logFiltering (band, config);
        bands[band].resize ((size_t) std::max (0, numSamples));
        applyBandpassFilter (samples, bands[band].data(), numSamples, sampleRate, config.bandEdges[band], config.bandEdges[band + 1]);
    }

    return bands;
}

void MultiBandPatternExtractor::applyBandpassFilter (const float* input, float* output, int numSamples, double sampleRate, float lowHz, float highHz)
{
    if (numSamples > 0 && sampleRate > 0.0)
        BandFilter (sampleRate, lowHz, highHz).process (input, output, numSamples);
    else
        std::fill_n (output, numSamples, 0.0f);
}

std::vector<float> MultiBandPatternExtractor::computeOnsetEnvelope (const float* samples, int numSamples, double, int fftSize, int hopSize)
{
    if (! canMakeFrames (fftSize, hopSize))
        return {};

    ensureFFTSize (fftSize);
    auto meter = makeFluxMeter (*fft_, hopSize);
    meter.push (samples, numSamples);
    return onsetEnvelopeOf (std::move (meter).finish());
}

void MultiBandPatternExtractor::ensureFFTSize (int fftSize)
{
    if (! fft_ || fft_->getSize() != fftSize)
        fft_.emplace (fftSize);
}

float MultiBandPatternExtractor::detectBPM (const std::vector<float>& envelope, double frameRate, const Config& config, float& confidence)
{
    loops::Tempo tempo;

    if (envelope.size() >= leastFramesForTempo)
        tempo = loops::strongestTempo (normalisedAutocorrelation (envelope), { frameRate, config.minBPM, config.maxBPM }, tempoPenaltyPerBpm);

    confidence = tempo.confidence;
    return tempo.bpm;
}

std::vector<Extractor::OnsetCandidate> MultiBandPatternExtractor::findPeaks (const std::vector<float>& envelope, int hopSize, float threshold, float minProminence, int minDistanceFrames)
{
    const auto numFrames = (int) envelope.size();
    const auto halfWindow = std::max (3, numFrames / 20);
    auto lastAccepted = -minDistanceFrames;
    std::vector<OnsetCandidate> peaks;

    for (int frame = 2; frame < numFrames - 2; ++frame)
    {
        const auto* const here = &envelope[(size_t) frame];
        const auto isPeak = *here >= threshold && *here > here[-1] && *here > here[1] && *here >= here[-2] && *here >= here[2];

        if (! isPeak || frame - lastAccepted < minDistanceFrames)
            continue;

        if (const auto prominence = computeProminence (envelope, frame, halfWindow); prominence >= minProminence)
        {
            peaks.push_back ({ frame * hopSize, *here, prominence });
            lastAccepted = frame;
        }
    }

    return peaks;
}

float MultiBandPatternExtractor::computeProminence (const std::vector<float>& envelope, int index, int window)
{
    if (window <= 0 || ! juce::isPositiveAndBelow (index, envelope.size()))
        return 0.0f;

    const auto numBefore = std::min (window, index);
    const auto numAfter = std::min (window, (int) envelope.size() - 1 - index);
    const auto* const here = &envelope[(size_t) index];

    return *here - std::max (juce::FloatVectorOperations::findMinimum (here - numBefore, numBefore + 1),
                             juce::FloatVectorOperations::findMinimum (here, numAfter + 1));
}

std::vector<Extractor::OnsetCandidate> MultiBandPatternExtractor::detectOnsetsInBand (const float* samples, int numSamples, double sampleRate, float threshold,
                                                                                      float minProminence, float minGapMs, int fftSize, int hopSize)
{
    if (! (sampleRate > 0.0))
        return {};

    return findPeaks (computeOnsetEnvelope (samples, numSamples, sampleRate, fftSize, hopSize), hopSize, threshold, minProminence,
                      gapInFrames (minGapMs, sampleRate, hopSize));
}

Extractor::PerBand<StepRow> MultiBandPatternExtractor::quantizeToGrid (const PerBand<std::vector<BandHit>>& bandHits, float duration, int gridSize)
{
    PerBand<StepRow> rows;
    rows.fill (StepRow ((size_t) std::max (0, gridSize), 0));

    if (gridSize < 1 || ! (duration > 0.0f))
        return rows;

    for (size_t band = 0; band < rows.size(); ++band)
    {
        for (const auto& hit : bandHits[band])
        {
            auto& step = rows[band][(size_t) loops::nearestStep ((float) gridSize * hit.time * (1.0f / duration), gridSize)];
            step = std::max (step, loops::velocityOf (hit.strength));
        }
    }

    return rows;
}

} // namespace kv5
