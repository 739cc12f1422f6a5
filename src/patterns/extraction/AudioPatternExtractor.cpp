#include "patterns/extraction/AudioPatternExtractor.h"
#include "analysis/Autocorrelation.h"
#include "analysis/HannWindow.h"
#include "analysis/SpectralFlux.h"
#include "audio/AudioFileIO.h"
#include "classification/SpectralMeasures.h"
#include "core/Text.h"
#include "patterns/LoopMeasures.h"
#include "patterns/RhythmicPatternDatabase.h"

namespace kv5
{

namespace
{
    using Extractor = AudioPatternExtractor;

    constexpr TaggedLog logLine { "[AudioPatternExtractor] " };

    constexpr size_t leastFramesForTempo = 10;
    constexpr float tempoPenaltyPerBpm = 0.0025000002f;
    constexpr float leastTempoConfidence = 0.2f;
    constexpr float barTolerance = 0.2f;
    constexpr float leastBpmOfFinerGrid = 140.0f;

    constexpr double hitWindowSeconds = 0.05;
    constexpr int shortestHitWindow = 64;
    constexpr int hitFftSize = 1024;
    constexpr float unknownFrequency = 1000.0f;

    bool fail (Extractor::ExtractionResult& result, const juce::String& message)
    {
        result.errorMessage = message;
        logLine ("ERROR: " + message);
        return false;
    }

    juce::String wordFor (DrumCategory category)
    {
        return RhythmicPatternDatabase::categoryToString (category);
    }

    /** "2.010" + label + "2, diff: 0.010" */
    juce::String describeRounding (float bars, const char* roundedLabel, const char* differenceLabel)
    {
        const auto rounded = std::round (bars);
        return juce::String (bars, 3) + roundedLabel + juce::String::formatted ("%.0f", rounded) + differenceLabel + juce::String (std::abs (bars - rounded), 3);
    }
} // namespace

AudioPatternExtractor::AudioPatternExtractor()
{
    logLine ("Initialized");
}

Extractor::ExtractionResult AudioPatternExtractor::extractFromFile (const juce::File& file)
{
    return extractFromFile (file, Config());
}

Extractor::ExtractionResult AudioPatternExtractor::extractFromFile (const juce::File& file, const Config& config)
{
    logLine ("=== EXTRACTING FROM FILE ===");
    logLine ("  File: " + file.getFullPathName());

    if (const auto audio = readMonoFile (file))
    {
        logLine ("  Loaded " + juce::String (audio->buffer.getNumSamples()) + " samples at " + juce::String (audio->sampleRate) + " Hz");
        return extractFromBuffer (audio->buffer, audio->sampleRate, config);
    }

    ExtractionResult result;
    fail (result, "Failed to load audio file");
    return result;
}

Extractor::ExtractionResult AudioPatternExtractor::extractFromBuffer (const juce::AudioBuffer<float>& buffer, double sampleRate)
{
    return extractFromBuffer (buffer, sampleRate, Config());
}

Extractor::ExtractionResult AudioPatternExtractor::extractFromBuffer (const juce::AudioBuffer<float>& buffer, double sampleRate, const Config& config)
{
    ExtractionResult result;
    result.duration = loops::durationSeconds (buffer, sampleRate);

    logLine ("=== BUFFER EXTRACTION ===");
    logLine ("  Duration: " + juce::String (result.duration, 2) + "s");

    if (! (result.duration > 0.0f && result.duration >= config.minDurationSec))
    {
        fail (result, "Sample too short. Learn Pattern requires at least " + juce::String (config.minDurationSec, 1) + " seconds.");
        return result;
    }

    const auto samples = measures::firstChannelOf (buffer, sampleRate).samples;
    const auto numSamples = (int) samples.size();

    result.success = findTempo (samples.data(), numSamples, sampleRate, config, result)
                  && findGrid (config, result)
                  && findRows (samples.data(), numSamples, sampleRate, config, result);

    if (result.success)
        logLine ("=== EXTRACTION COMPLETE ===");

    return result;
}

bool AudioPatternExtractor::findTempo (const float* samples, int numSamples, double sampleRate, const Config& config, ExtractionResult& result)
{
    if (config.knownBPM > 0.0f)
    {
        result.bpm = config.knownBPM;
        result.bpmConfidence = 1.0f;
        logLine ("  Using KNOWN BPM: " + juce::String (result.bpm, 1) + " (user-specified)");
        return true;
    }

    logLine ("  Step 1: Detecting BPM...");
    result.bpm = detectBPM (samples, numSamples, sampleRate, config, result.bpmConfidence);

    if (! (result.bpm > 0.0f && result.bpmConfidence >= leastTempoConfidence))
        return fail (result, "Could not detect tempo in this audio.");

    logLine ("  Detected BPM: " + juce::String (result.bpm, 1) + " (confidence: " + juce::String (result.bpmConfidence, 2) + ")");
    return true;
}

bool AudioPatternExtractor::findGrid (const Config& config, ExtractionResult& result)
{
    const auto bars = loops::exactBars (result.duration, result.bpm);
    logLine ("  Bar calculation: " + describeRounding (bars, " bars (rounded: ", ", diff: ") + ")");

    if (config.snapToBars)
    {
        result.numBars = loops::wholeBars (result.duration, result.bpm);
        logLine (utf8 ("  ✅ Snapped to ") + juce::String (result.numBars) + " bar(s)");
    }
    else if (! validateLoop (result.duration, result.bpm, result.numBars))
    {
        result.errorMessage << "This doesn't appear to be a drum loop.\n\nDetected: " << juce::String (result.bpm, 1) << " BPM\n"
                            << "Duration: " << juce::String (result.duration, 2) << " seconds\n"
                            << "Calculated bars: " << juce::String (bars, 2) << "\n\n"
                            << "The loop must be a whole number of bars (1, 2, 4, 8...).\nTry trimming the audio to exact bar boundaries.";
        logLine ("ERROR: Not aligned to bar boundaries");
        return false;
    }

    result.gridSize = calculateGridSize (result.bpm, result.numBars);
    logLine ("  Detected " + juce::String (result.numBars) + " bar(s)");
    logLine ("  Grid size: " + juce::String (result.gridSize) + " steps");
    return true;
}

bool AudioPatternExtractor::findRows (const float* samples, int numSamples, double sampleRate, const Config& config, ExtractionResult& result)
{
    logLine ("  Step 2: Detecting onsets...");
    const auto onsets = detectOnsets (samples, numSamples, sampleRate, config);
    result.numOnsets = (int) onsets.size();
    logLine ("  Found " + juce::String (result.numOnsets) + " onsets");

    if (onsets.empty())
        return fail (result, "No drum hits detected in this loop.");

    for (const auto& onset : onsets)
        ++result.hitCounts[onset.category];

    for (const auto& [category, count] : result.hitCounts)
        logLine ("    " + wordFor (category) + ": " + juce::String (count) + " hits");

    logLine ("  Step 3: Quantizing to grid...");
    result.patterns = quantizeToGrid (onsets, result.duration, result.gridSize);
    return true;
}

//==============================================================================
float AudioPatternExtractor::detectBPM (const float* samples, int numSamples, double sampleRate, const Config& config, float& confidence)
{
    confidence = 0.0f;
    const auto envelope = computeOnsetEnvelope (samples, numSamples, sampleRate, config);

    return envelope.size() < leastFramesForTempo ? 0.0f : findBestBPM (computeAutocorrelation (envelope), sampleRate / config.hopSize, config, confidence);
}

float AudioPatternExtractor::findBestBPM (const std::vector<float>& autocorrelation, double framesPerSecond, const Config& config, float& confidence)
{
    const auto tempo = loops::strongestTempo (autocorrelation, { framesPerSecond, config.minBPM, config.maxBPM }, tempoPenaltyPerBpm);
    confidence = tempo.confidence;
    return tempo.bpm;
}

bool AudioPatternExtractor::validateLoop (float duration, float bpm, int& bars)
{
    const auto exact = loops::exactBars (duration, bpm);
    logLine ("  validateLoop: duration=" + juce::String (duration, 2) + "s, bpm=" + juce::String (bpm, 1) + ", bars=" + describeRounding (exact, ", rounded=", ", diff="));

    if (! (std::abs (exact - std::round (exact)) <= barTolerance))
    {
        logLine ("  Not aligned to bar: " + juce::String (exact, 2) + " bars (tolerance: " + juce::String (barTolerance) + ")");
        return false;
    }

    bars = std::round (exact) < 1.0f ? 0 : loops::wholeBars (duration, bpm);
    logLine (bars < 1 ? "  Less than 1 bar: " + juce::String (bars) : utf8 ("  ✅ Valid loop: ") + juce::String (bars) + " bar(s)");
    return bars >= 1;
}

int AudioPatternExtractor::calculateGridSize (float bpm, int bars) noexcept
{
    const auto numBeats = bars == 1 || bars == 2 ? 4 * bars : 16;
    return bpm < leastBpmOfFinerGrid ? numBeats : 2 * numBeats;
}

std::vector<Extractor::DetectedOnset> AudioPatternExtractor::detectOnsets (const float* samples, int numSamples, double sampleRate, const Config& config)
{
    const auto envelope = computeOnsetEnvelope (samples, numSamples, sampleRate, config);

    if (envelope.empty() || ! (sampleRate > 0.0))
        return {};

    std::vector<DetectedOnset> onsets;

    for (const auto frame : pickPeaks (envelope, config.onsetThreshold, (int) (sampleRate * 0.001 * config.minOnsetGapMs / config.hopSize)))
    {
        const auto frameStart = frame * config.hopSize;
        auto& onset = onsets.emplace_back();
        onset.time = (float) (frameStart / sampleRate);
        onset.strength = envelope[(size_t) frame];

        // The flux peaks when the attack is near the middle of the frame; at its start there is still silence.
        onset.category = classifyOnset (samples, numSamples, sampleRate, frameStart + config.fftSize / 2, config, onset.frequency);
    }

    return onsets;
}

DrumCategory AudioPatternExtractor::classifyOnset (const float* samples, int numSamples, double sampleRate, int onsetSample, const Config& config, float& frequency)
{
    const auto window = sampleRate > 0.0 ? (int) (sampleRate * hitWindowSeconds) : 0;
    const auto start = std::max (0, onsetSample - window / 4);
    const auto length = std::min (window, numSamples - start);

    if (length < shortestHitWindow)
    {
        frequency = unknownFrequency;
        return DrumCategory::Perc;
    }

    frequency = computeDominantFrequency (samples + start, length, sampleRate);

    if (frequency < config.kickMaxFreq)
        return DrumCategory::Kick;

    if (frequency < config.snareMaxFreq)
        return DrumCategory::Snare;

    return frequency > config.hihatMinFreq ? DrumCategory::HiHat : DrumCategory::Perc;
}

std::map<DrumCategory, StepRow> AudioPatternExtractor::quantizeToGrid (const std::vector<DetectedOnset>& onsets, float duration, int gridSize)
{
    std::map<DrumCategory, StepRow> rows;

    for (const auto category : { DrumCategory::Kick, DrumCategory::Snare, DrumCategory::HiHat, DrumCategory::Perc })
        rows[category].resize ((size_t) std::max (0, gridSize));

    if (gridSize < 1 || ! (duration > 0.0f))
        return rows;

    for (const auto& onset : onsets)
    {
        const auto step = std::lround ((float) gridSize * onset.time * (1.0f / duration));

        if (const auto row = rows.find (onset.category); row != rows.end())
            row->second[(size_t) juce::negativeAwareModulo (step, (long) gridSize)] = 1;
    }

    for (const auto& [category, row] : rows)
        if (countHits (row) > 0)
            logLine ("  " + wordFor (category) + ": " + loops::drawRow (row));

    return rows;
}

std::vector<float> AudioPatternExtractor::computeOnsetEnvelope (const float* samples, int numSamples, double, const Config& config)
{
    if (config.fftSize < 2)
        return {};

    ensureFFTSize (config.fftSize);
    return onsetEnvelopeOf (spectralFlux (*fft_, samples, numSamples, config.hopSize, config.fftSize / 2 + 1));
}

std::vector<float> AudioPatternExtractor::computeAutocorrelation (const std::vector<float>& envelope)
{
    return normalisedAutocorrelation (envelope);
}

std::vector<int> AudioPatternExtractor::pickPeaks (const std::vector<float>& envelope, float threshold, int minDistance)
{
    constexpr int reach = 3;
    std::vector<int> peaks;

    for (int frame = reach; frame + reach < (int) envelope.size(); ++frame)
    {
        const auto here = envelope.begin() + frame;
        const auto numLower = std::count_if (here - reach, here + reach + 1, [here] (float value) { return value < *here; });

        if (*here >= threshold && numLower == 2 * reach && (peaks.empty() || frame - peaks.back() >= minDistance))
            peaks.push_back (frame);
    }

    return peaks;
}

float AudioPatternExtractor::computeDominantFrequency (const float* samples, int numSamples, double sampleRate)
{
    const auto length = (size_t) juce::jlimit (0, hitFftSize, numSamples);
    std::array<float, hitFftSize> frame {};
    std::copy_n (samples, length, frame.begin());
    applySymmetricHann (frame.data(), (int) length);

    std::array<std::complex<float>, hitFftSize / 2 + 1> bins;
    ensureFFTSize (hitFftSize);
    fft_->transform (frame.data(), bins.data());

    // With nothing in it, the first bin wins only over silence.
    bins.front() = {};
    const auto strongest = std::max_element (bins.begin(), bins.end() - 1, [] (auto a, auto b) { return std::norm (a) < std::norm (b); });

    return juce::jlimit (20.0f, 20000.0f, (float) (sampleRate / hitFftSize * (double) (strongest - bins.begin())));
}

void AudioPatternExtractor::ensureFFTSize (int size)
{
    if (! fft_ || fft_->getSize() != size)
        fft_.emplace (size);
}

} // namespace kv5
