#include "analysis/TempoAnalyzer.h"

#include "analysis/Autocorrelation.h"
#include "analysis/SpectralFlux.h"
#include "core/Text.h"
#include "audio/AudioFileIO.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace kv5
{

namespace
{

void log (const char* mark, const juce::String& message)
{
    juce::Logger::writeToLog (utf8 (mark) + " [TempoAnalyzer] " + message);
}

} // namespace

TempoAnalyzer::TempoAnalyzer()
{
    log ("🎵", "Initialized");
}

TempoAnalyzer::~TempoAnalyzer() = default;

TempoAnalyzer::Result TempoAnalyzer::analyze (const juce::AudioBuffer<float>& buffer, double sampleRate)
{
    return analyze (buffer, sampleRate, Config());
}

TempoAnalyzer::Result TempoAnalyzer::analyze (const juce::AudioBuffer<float>& buffer, double sampleRate, const Config& config)
{
    log ("🎵", "=== BUFFER ANALYSIS ===");
    Result result;

    const auto numSamples = buffer.getNumChannels() > 0 && sampleRate > 0.0 ? buffer.getNumSamples() : 0;
    const auto duration = numSamples > 0 ? (float) (numSamples / sampleRate) : 0.0f;

    if (duration < 0.5f)
    {
        log ("🎵", "Sample too short for tempo detection: " + juce::String (duration, 2) + "s");
        return result;
    }

    const auto* samples = buffer.getReadPointer (0);

    log ("🎵", "Step 1: Computing onset envelope...");
    const auto envelope = computeOnsetEnvelope (samples, numSamples, sampleRate, config);

    if (envelope.empty())
    {
        result.errorMessage = "Failed to compute onset envelope";
        log ("❌", result.errorMessage);
        return result;
    }

    log ("🎵", "Onset envelope: " + juce::String (envelope.size()) + " frames");
    log ("🎵", "Step 2: Computing autocorrelation...");
    const auto correlation = computeAutocorrelation (envelope);

    log ("🎵", "Step 3: Finding tempo from peaks...");
    result.bpm = findTempoFromAutocorr (correlation, (float) (sampleRate / config.hopSize), config, result.confidence);
    log ("🎵", "Detected BPM: " + juce::String (result.bpm, 1) + " (confidence: " + juce::String (result.confidence, 2) + ")");

    if (result.bpm > 0.0f && result.confidence > 0.3f)
        describeLoop (samples, numSamples, sampleRate, config, result);
    else
        log ("🎵", "Low confidence - likely a one-shot sample");

    log ("✅", "Analysis complete");
    return result;
}

TempoAnalyzer::Result TempoAnalyzer::analyze (const juce::File& file)
{
    return analyze (file, Config());
}

TempoAnalyzer::Result TempoAnalyzer::analyze (const juce::File& file, const Config& config)
{
    log ("🎵", "=== ANALYZING FILE ===");
    log ("📁", "File: " + file.getFullPathName());
    const auto audio = readMonoFile (file);

    if (! audio.has_value())
    {
        Result result;
        result.errorMessage = "Failed to load audio file";
        log ("❌", result.errorMessage);
        return result;
    }

    log ("🎵", "Loaded " + juce::String (audio->buffer.getNumSamples()) + " samples at " + juce::String (audio->sampleRate) + " Hz");
    return analyze (audio->buffer, audio->sampleRate, config);
}

float TempoAnalyzer::detectBPM (const juce::AudioBuffer<float>& buffer, double sampleRate)
{
    return detectBPM (buffer, sampleRate, Config());
}

float TempoAnalyzer::detectBPM (const juce::AudioBuffer<float>& buffer, double sampleRate, const Config& config)
{
    return analyze (buffer, sampleRate, config).bpm;
}

void TempoAnalyzer::describeLoop (const float* samples, int numSamples, double sampleRate, const Config& config, Result& result) const
{
    const auto duration = (float) (numSamples / sampleRate);

    log ("🎵", "Step 4: Generating beat grid...");
    result.beatPositions = generateBeatGrid (result.bpm, 0.0f, duration);
    log ("🎵", "Generated " + juce::String (result.beatPositions.size()) + " beat positions");

    if (config.detectDownbeat && ! result.beatPositions.empty())
    {
        log ("🎵", "Step 5: Detecting downbeat...");
        result.downbeatIndex = findDownbeat (samples, numSamples, sampleRate, result.beatPositions, result.downbeatConfidence);
        log ("🎵", "Downbeat at index " + juce::String (result.downbeatIndex) + " (confidence: " + juce::String (result.downbeatConfidence, 2) + ")");
    }

    result.isLoop = analyzeLoopCharacteristics (result.bpm, duration, result.loopLengthBeats);

    if (result.isLoop)
        log ("✅", "Detected as LOOP: " + juce::String (result.loopLengthBeats, 1) + " beats at " + juce::String (result.bpm, 1) + " BPM");
}

std::vector<float> TempoAnalyzer::computeOnsetEnvelope (const float* samples, int numSamples, double, const Config& config)
{
    if (config.fftSize < 2)
        return {};

    ensureFFTSize (config.fftSize);
    return onsetEnvelopeOf (spectralFlux (*fft_, samples, numSamples, config.hopSize, fft_->getSize() / 2 + 1));
}

std::vector<float> TempoAnalyzer::computeAutocorrelation (const std::vector<float>& envelope) const
{
    return normalisedAutocorrelation (envelope);
}

float TempoAnalyzer::findTempoFromAutocorr (const std::vector<float>& correlation, float framesPerSecond, const Config& config, float& confidence) const
{
    const auto framesPerMinute = framesPerSecond * 60.0f;
    const auto minLag = (int) (framesPerMinute / config.maxBPM);
    const auto maxLag = (int) (framesPerMinute / config.minBPM);
    const auto numLags = (int) correlation.size();
    confidence = 0.0f;

    if (maxLag >= numLags || minLag <= 0)
    {
        log ("⚠️", "Lag range out of bounds");
        return 0.0f;
    }

    const auto at = [&correlation] (int lag)
    { return correlation[(std::size_t) lag]; };
    const auto score = [&] (int lag)
    { return at (lag) * applyTempoWeighting (framesPerMinute / (float) lag, config.targetBPM); };

    int best = 0;

    for (int lag = minLag; lag <= maxLag && lag + 1 < numLags; ++lag)
        if (at (lag) > at (lag - 1) && at (lag) > at (lag + 1) && score (lag) > (best > 0 ? score (best) : 0.0f))
            best = lag;

    if (best == 0)
        return 0.0f;

    // A loop repeats itself after two beats as well as after one, so half the tempo deserves a look.
    const auto half = 2 * best;

    if (half < numLags && framesPerMinute / (float) half >= config.minBPM && score (half) > 0.8f * score (best))
        best = half;

    confidence = at (best);
    return framesPerMinute / (float) best;
}

std::vector<float> TempoAnalyzer::generateBeatGrid (float bpm, float startSeconds, float endSeconds) const
{
    const auto interval = 60.0f / bpm;

    // A tempo so high that a beat no longer moves the time would never reach the end.
    if (! (bpm > 0.0f) || ! (endSeconds + interval > endSeconds))
        return {};

    std::vector<float> beats;

    for (auto time = startSeconds; time < endSeconds; time += interval)
        beats.push_back (time);

    return beats;
}

int TempoAnalyzer::findDownbeat (const float* samples, int numSamples, double sampleRate, const std::vector<float>& beats, float& confidence) const
{
    confidence = 0.0f;

    if (beats.empty())
        return 0;

    std::vector<float> energies;

    for (std::size_t i = 0; i < std::min (beats.size(), (std::size_t) 8); ++i)
        energies.push_back (computeLowFreqEnergy (samples, numSamples, (int) (beats[i] * sampleRate), (int) (sampleRate * 0.05), sampleRate));

    const auto strongest = std::max_element (energies.begin(), energies.end());
    const auto index = (int) (strongest - energies.begin());

    if (energies.size() < 2)
    {
        confidence = 0.5f;
        return index;
    }

    const auto others = (std::accumulate (energies.begin(), energies.end(), 0.0f) - *strongest) / (float) (energies.size() - 1);
    confidence = others <= 0.0f ? 1.0f : std::min (1.0f, (*strongest - others) / others);
    return index;
}

bool TempoAnalyzer::analyzeLoopCharacteristics (float bpm, float durationSeconds, float& numBeats) const
{
    numBeats = durationSeconds * bpm / 60.0f;
    const auto whole = std::round (numBeats);

    if (whole < 1.0f || std::abs (numBeats - whole) >= 0.15f)
        return false;

    numBeats = whole;
    return true;
}

float TempoAnalyzer::applyTempoWeighting (float bpm, float targetBPM) const
{
    return std::exp (-juce::square (bpm - targetBPM) / 7200.0f);
}

std::vector<int> TempoAnalyzer::pickOnsetPeaks (const std::vector<float>& envelope, float threshold) const
{
    std::vector<int> peaks;

    for (std::size_t i = 3; i + 3 < envelope.size(); ++i)
    {
        const auto* peak = envelope.data() + i;

        if (*peak >= threshold && *peak > *std::max_element (peak - 3, peak) && *peak > *std::max_element (peak + 1, peak + 4))
            peaks.push_back ((int) i);
    }

    return peaks;
}

float TempoAnalyzer::computeLowFreqEnergy (const float* samples, int numSamples, int centreSample, int windowLength, double sampleRate) const
{
    const auto start = std::max (0, centreSample - windowLength / 2);
    const auto end = std::min (numSamples, centreSample + windowLength / 2);

    if (start >= end)
        return 0.0f;

    constexpr auto timeConstant = 0.0007957747; // of a low-pass filter at 200 Hz
    const auto coefficient = (float) ((1.0 / sampleRate) / (1.0 / sampleRate + timeConstant));
    float filtered = 0.0f;
    float energy = 0.0f;

    for (int i = start; i < end; ++i)
    {
        filtered += coefficient * (samples[i] - filtered);
        energy += filtered * filtered;
    }

    return energy / (float) (end - start);
}

void TempoAnalyzer::ensureFFTSize (int size)
{
    if (fft_ == nullptr || fft_->getSize() != size)
        fft_ = std::make_unique<RealFft> (1 << (int) std::log2 (size));
}

} // namespace kv5
