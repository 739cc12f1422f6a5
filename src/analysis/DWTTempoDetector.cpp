#include "analysis/DWTTempoDetector.h"
#include "analysis/Autocorrelation.h"
#include "audio/AudioFileIO.h"
#include "core/TaggedLog.h"

namespace kv5
{

static constexpr int numTaps = 8;

// The db4 wavelet's decomposition filters.
static constexpr std::array<float, numTaps> lowPass {
    -0.010597402f, 0.032883012f, 0.030841382f, -0.18703482f, -0.027983770f, 0.63088077f, 0.71484657f, 0.23037781f
};
static constexpr std::array<float, numTaps> highPass {
    -0.23037781f, 0.71484657f, -0.63088077f, -0.027983770f, 0.18703482f, 0.030841382f, -0.032883012f, -0.010597402f
};

static constexpr float lowestWindowConfidence = 0.1f;

static constexpr TaggedLog logLine { "[DWTDetector] " };

struct WindowTempo
{
    float bpm;
    float confidence;
};

static std::vector<WindowTempo> analyseWindows (const juce::AudioBuffer<float>& buffer, double sampleRate,
                                                const DWTTempoDetector::Config& config)
{
    const auto windowLength = (int) (config.windowSeconds * sampleRate);
    const auto hop = (int) (config.hopSeconds * sampleRate);
    std::vector<WindowTempo> accepted;

    if (windowLength < 1 || hop < 1)
        return accepted;

    for (int start = 0; start <= buffer.getNumSamples() - windowLength; start += hop)
    {
        float confidence = 0.0f;
        const auto bpm = DWTTempoDetector::processWindow (buffer.getReadPointer (0, start), windowLength, sampleRate, config, confidence);

        if (bpm > 0.0f && confidence > lowestWindowConfidence)
        {
            accepted.push_back ({ bpm, confidence });
            logLine ("  Window " + juce::String (accepted.size()) + ": " + juce::String (bpm, 1)
                     + " BPM (conf: " + juce::String (confidence, 2) + ")");
        }
    }

    return accepted;
}

/** The median of the tempos, each counting as much as its confidence. */
static DWTTempoDetector::Result combineWindows (std::vector<WindowTempo> windows)
{
    DWTTempoDetector::Result result;
    float total = 0.0f;

    for (const auto& window : windows)
    {
        result.windowEstimates.push_back (window.bpm);
        total += window.confidence;
    }

    std::sort (windows.begin(), windows.end(),
               [] (const auto& a, const auto& b) { return std::tie (a.bpm, a.confidence) < std::tie (b.bpm, b.confidence); });

    float sum = 0.0f;

    for (const auto& window : windows)
    {
        sum += window.confidence;
        result.bpm = window.bpm;

        if (sum >= 0.5f * total)
            break;
    }

    result.confidence = total / (float) windows.size();
    return result;
}

DWTTempoDetector::Result DWTTempoDetector::detect (const juce::AudioBuffer<float>& buffer, double sampleRate, const Config& config)
{
    const auto numSamples = buffer.getNumSamples();

    logLine ("=== STARTING DWT TEMPO DETECTION ===");
    logLine ("  Samples: " + juce::String (numSamples));
    logLine ("  Sample rate: " + juce::String (sampleRate));
    logLine ("  Window: " + juce::String (config.windowSeconds) + "s");

    if (buffer.getNumChannels() == 0 || ! (sampleRate > 0.0))
        return {};

    if (config.windowSeconds > (float) (numSamples / sampleRate))
    {
        logLine ("Audio too short for windowed analysis");

        Result result;
        result.bpm = processWindow (buffer.getReadPointer (0), numSamples, sampleRate, config, result.confidence);
        result.windowEstimates = { result.bpm };
        return result;
    }

    const auto windows = analyseWindows (buffer, sampleRate, config);

    if (windows.empty())
    {
        logLine ("No valid BPM estimates from windows");
        return {};
    }

    auto result = combineWindows (windows);

    logLine ("=== RESULT ===");
    logLine ("  Final BPM: " + juce::String (result.bpm, 2));
    logLine ("  Confidence: " + juce::String (result.confidence, 2));
    logLine ("  Windows processed: " + juce::String (windows.size()));

    return result;
}

DWTTempoDetector::Result DWTTempoDetector::detect (const juce::AudioBuffer<float>& buffer, double sampleRate)
{
    return detect (buffer, sampleRate, Config());
}

DWTTempoDetector::Result DWTTempoDetector::detect (const juce::File& file, const Config& config)
{
    const auto audio = readMonoFile (file);

    if (! audio)
    {
        logLine ("Failed to load: " + file.getFullPathName());
        return {};
    }

    return detect (audio->buffer, audio->sampleRate, config);
}

DWTTempoDetector::Result DWTTempoDetector::detect (const juce::File& file)
{
    return detect (file, Config());
}

float DWTTempoDetector::processWindow (const float* samples, int numSamples, double sampleRate, const Config& config, float& confidence)
{
    const juce::ScopedNoDenormals noDenormals;
    confidence = 0.0f;

    if (config.levels < 1 || numSamples < 1)
        return 0.0f;

    std::vector<float> approximation (samples, samples + numSamples);
    std::vector<std::vector<float>> bands ((size_t) config.levels);

    for (auto& band : bands)
    {
        std::vector<float> coarser;
        dwtDecompose (approximation, coarser, band);
        approximation = std::move (coarser);

        envelopeFilter (band);
        rectifyAndNormalize (band);
    }

    // The deepest band has the lowest rate and is the shortest; the others come down to it.
    auto onsets = std::move (bands.back());

    for (int level = 0; level < config.levels - 1; ++level)
    {
        const auto band = downsample (bands[(size_t) level], 1 << (config.levels - 1 - level));
        onsets.resize (std::min (onsets.size(), band.size()));
        juce::FloatVectorOperations::add (onsets.data(), band.data(), onsets.size());
    }

    return findBPMFromAutocorr (autocorrelate (onsets), sampleRate, 1 << config.levels, config, confidence);
}

void DWTTempoDetector::dwtDecompose (const std::vector<float>& input, std::vector<float>& approximation, std::vector<float>& detail)
{
    const auto length = (input.size() + numTaps - 1) / 2;
    approximation.assign (length, 0.0f);
    detail.assign (length, 0.0f);

    for (size_t j = 0; j < length; ++j)
    {
        const auto tapsInside = std::min ((size_t) numTaps, input.size() - std::min (input.size(), 2 * j));

        for (size_t k = 0; k < tapsInside; ++k)
        {
            approximation[j] += lowPass[k] * input[2 * j + k];
            detail[j] += highPass[k] * input[2 * j + k];
        }
    }
}

void DWTTempoDetector::envelopeFilter (std::vector<float>& signal)
{
    float envelope = 0.0f;

    for (auto& sample : signal)
    {
        envelope = 0.99f * envelope + 0.01f * std::abs (sample);
        sample = envelope;
    }
}

void DWTTempoDetector::rectifyAndNormalize (std::vector<float>& signal)
{
    if (signal.empty())
        return;

    double sum = 0.0;

    for (auto& sample : signal)
    {
        sample = std::abs (sample);
        sum += sample;
    }

    const auto mean = (float) (sum / (double) signal.size());

    for (auto& sample : signal)
        sample = std::max (sample - mean, 0.0f);
}

std::vector<float> DWTTempoDetector::downsample (const std::vector<float>& signal, int factor)
{
    if (factor <= 1)
        return signal;

    std::vector<float> reduced;
    reduced.reserve (signal.size() / (size_t) factor + 1);

    for (size_t i = 0; i < signal.size(); i += (size_t) factor)
        reduced.push_back (signal[i]);

    return reduced;
}

std::vector<float> DWTTempoDetector::autocorrelate (const std::vector<float>& signal)
{
    const auto sums = autocorrelation (signal);
    const auto scale = ! sums.empty() && sums.front() > 0.0 ? 1.0 / sums.front() : 1.0;

    std::vector<float> correlation (sums.size());
    std::transform (sums.begin(), sums.end(), correlation.begin(), [scale] (double sum) { return (float) (sum * scale); });
    return correlation;
}

/** Favours the tempos that drum music mostly has. */
static float weightOfTempo (double bpm)
{
    if (bpm >= 80.0 && bpm <= 160.0)
        return 1.5f;

    return bpm >= 60.0 && bpm <= 180.0 ? 1.2f : 1.0f;
}

/** How far, in lags, the top of the parabola through a peak and its neighbours lies from the peak. */
static double refinePeak (const float* peak)
{
    const auto before = (double) peak[-1], after = (double) peak[1];
    const auto curvature = before - 2.0 * peak[0] + after;

    return std::abs (curvature) > 1e-10 ? juce::jlimit (-0.5, 0.5, (before - after) / (2.0 * curvature)) : 0.0;
}

float DWTTempoDetector::findBPMFromAutocorr (const std::vector<float>& autocorrelation, double sampleRate, int decimationFactor,
                                             const Config& config, float& confidence)
{
    confidence = 0.0f;

    const auto effectiveRate = sampleRate / decimationFactor;
    const auto framesPerMinute = 60.0 * effectiveRate;
    const auto numLags = (int) autocorrelation.size();

    if (! (framesPerMinute / config.minBPM < numLags && framesPerMinute / config.maxBPM < numLags))
        return 0.0f;

    const auto maxLag = (int) (framesPerMinute / config.minBPM);
    const auto minLag = (int) (framesPerMinute / config.maxBPM);

    if (minLag <= 0 || maxLag < minLag)
        return 0.0f;

    int bestLag = 0;
    float bestScore = 0.0f;

    for (int lag = minLag; lag <= std::min (maxLag, numLags - 2); ++lag)
    {
        const auto* value = autocorrelation.data() + lag;

        if (value[0] > value[-1] && value[0] > value[1])
        {
            if (const auto score = value[0] * weightOfTempo (framesPerMinute / lag); score > bestScore)
            {
                bestScore = score;
                bestLag = lag;
                confidence = value[0];
            }
        }
    }

    if (bestLag == 0)
        return 0.0f;

    const auto offset = refinePeak (autocorrelation.data() + bestLag);
    const auto lag = bestLag + offset;
    const auto bpm = (float) (framesPerMinute / lag);

    logLine ("Parabolic refinement: lag " + juce::String (bestLag) + " -> " + juce::String (lag, 4)
             + " (offset: " + juce::String (offset, 4) + ")");
    logLine ("Final BPM: " + juce::String (bpm, 3) + " (from lag " + juce::String (lag, 4)
             + " at " + juce::String (effectiveRate, 1) + " Hz effective rate)");

    return bpm;
}

} // namespace kv5
