#include "analysis/BeatPhase.h"

#include "core/TaggedLog.h"
#include "core/Text.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[PhaseOpt] " };
constexpr double phaseStepSeconds = 0.005;

juce::String inMilliseconds (double seconds)
{
    return juce::String (1000.0 * seconds, 2) + "ms";
}

/** How far the onsets lie from the nearest beat of the grid, all together. */
double distanceFromGrid (const std::vector<double>& onsets, double phase, double beatSeconds)
{
    double distance = 0.0;

    for (const auto time : onsets)
        distance += std::abs (time - (phase + std::round ((time - phase) / beatSeconds) * beatSeconds));

    return distance;
}
} // namespace

BeatPhase fitBeatPhase (const std::vector<double>& onsets, double bpm)
{
    if (onsets.empty() || ! (bpm > 0.0))
    {
        juce::Logger::writeToLog ("   Phase optimization skipped (no onset data)");
        return {};
    }

    const auto beatSeconds = 60.0 / bpm;

    logLine ("=== PHASE OPTIMIZATION ===");
    logLine ("  BPM: " + juce::String (bpm, 3) + ", Beat interval: " + inMilliseconds (beatSeconds));
    logLine ("  Onsets: " + juce::String (onsets.size()) + ", Phase step: 5.0ms");

    BeatPhase best;
    auto leastDistance = distanceFromGrid (onsets, 0.0, beatSeconds);

    for (auto phase = phaseStepSeconds; phase < beatSeconds; phase += phaseStepSeconds)
    {
        if (const auto distance = distanceFromGrid (onsets, phase, beatSeconds); distance < leastDistance)
        {
            leastDistance = distance;
            best.seconds = phase;
        }
    }

    const auto meanDistance = leastDistance / (double) onsets.size();
    best.confidence = (float) std::max (0.0, 1.0 - meanDistance / (0.5 * beatSeconds));
    const auto confidenceText = juce::String (100.0 * best.confidence, 1) + "%";

    logLine (utf8 ("✅ Optimal phase: ") + inMilliseconds (best.seconds));
    logLine ("  Total error: " + inMilliseconds (leastDistance));
    logLine ("  Avg error: " + inMilliseconds (meanDistance));
    logLine ("  Confidence: " + confidenceText);
    juce::Logger::writeToLog ("   Optimal phase (downbeat): " + inMilliseconds (best.seconds) + " (confidence: " + confidenceText + ")");
    return best;
}

} // namespace kv5
