#include "analysis/OnsetDetector.h"
#include "analysis/SpectralFlux.h"
#include "audio/MonoMix.h"
#include "core/TaggedLog.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[OnsetDetector] " };

OnsetDetector::Result OnsetDetector::detect (const juce::AudioBuffer<float>& buffer, double sampleRate, int fftSize, int hopSize, float threshold, float minGapMs)
{
    logLine ("=== detect START ===");
    logLine ("  sampleRate: " + juce::String (sampleRate) + ", fftSize: " + juce::String (fftSize) + ", hopSize: " + juce::String (hopSize));
    logLine ("  threshold: " + juce::String (threshold, 3) + ", minGapMs: " + juce::String (minGapMs, 1));
    logLine ("  Buffer: " + juce::String (buffer.getNumSamples()) + " samples, " + juce::String (buffer.getNumChannels()) + " channels");

    if (! juce::isPowerOfTwo (fftSize) || hopSize < 1 || ! (sampleRate > 0.0) || buffer.getNumSamples() < fftSize)
    {
        logLine ("WARNING: Buffer too short for FFT");
        logLine ("=== detect END (no onsets) ===");
        return {};
    }

    const auto mono = mixAllChannels (buffer);
    logLine ("  Converted to mono");

    const RealFft fft (fftSize);
    auto flux = spectralFlux (fft, mono.data(), buffer.getNumSamples(), hopSize, fftSize / 2 + 1);
    logLine ("  Processed " + juce::String (flux.size()) + " frames");

    const auto largest = *std::max_element (flux.begin(), flux.end());

    if (largest > 0.0f)
        juce::FloatVectorOperations::multiply (flux.data(), 1.0f / largest, (int) flux.size());

    logLine ("  Max flux (pre-norm): " + juce::String (largest, 2));

    const auto minGapFrames = (int) (sampleRate * 0.001 * minGapMs / hopSize);
    logLine ("  Peak picking: threshold=" + juce::String (threshold, 3) + ", minGap=" + juce::String (minGapFrames) + " frames");

    const auto peaks = pickPeaks (flux, threshold, minGapFrames);
    logLine ("  Found " + juce::String (peaks.size()) + " peaks");

    Result result;

    for (const auto frame : peaks)
    {
        result.onsetSamples.push_back (frame * hopSize);
        result.strengths.push_back (flux[(size_t) frame]);
    }

    logLine ("  Detected " + juce::String (result.onsetSamples.size()) + " onsets");
    logLine ("=== detect END ===");
    return result;
}

std::vector<int> OnsetDetector::pickPeaks (const std::vector<float>& flux, float threshold, int minGapFrames)
{
    std::vector<int> peaks;

    for (size_t frame = 1; frame + 1 < flux.size(); ++frame)
    {
        const auto value = flux[frame];

        if (! (value > threshold && value > flux[frame - 1] && value >= flux[frame + 1]))
            continue;

        if (peaks.empty() || (int) frame - peaks.back() >= minGapFrames)
            peaks.push_back ((int) frame);
        else if (value > flux[(size_t) peaks.back()])
            peaks.back() = (int) frame;
    }

    return peaks;
}

std::vector<float> OnsetDetector::samplesToTimes (const std::vector<int>& samples, double sampleRate)
{
    const auto secondsPerSample = 1.0f / (float) sampleRate;
    std::vector<float> times;
    times.reserve (samples.size());

    for (const auto sample : samples)
        times.push_back ((float) sample * secondsPerSample);

    return times;
}

} // namespace kv5
