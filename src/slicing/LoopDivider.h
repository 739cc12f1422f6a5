#pragma once

#include "analysis/TempoAnalyzer.h"

namespace kv5
{

/** Cuts a drum loop into segments of whole bars along its beat grid, each edge at a zero crossing nearby.

    One divider is used by one thread at a time: its tempo analyser keeps a transform.
*/
class LoopDivider
{
public:
    struct Config
    {
        int beatsPerBar = 4;
        int barsPerSegment = 1;
        bool snapToZeroCrossings = true;
        int zeroCrossingSearchMs = 5;
        float minSegmentBeats = 1.0f;
        float minConfidence = 0.3f;
    };

    struct LoopSegment
    {
        int startSample = 0;
        int endSample = 0; ///< one past the last sample
        int barIndex = 0;  ///< of the first bar, from 0
        int startBeatIndex = 0;
        float numBeats = 0.0f;
        float numBars = 0.0f;
        float startTime = 0.0f; ///< in seconds
        float endTime = 0.0f;
    };

    struct DivisionResult
    {
        std::vector<LoopSegment> segments;
        float bpm = 0.0f;
        float confidence = 0.0f;
        int numBars = 0;
        float loopLengthBeats = 0.0f;
        bool isLoop = false;
        juce::String errorMessage; ///< empty on success
    };

    LoopDivider();

    DivisionResult divide (const juce::AudioBuffer<float>& loop, double sampleRate, const TempoAnalyzer::Result& tempo);
    DivisionResult divide (const juce::AudioBuffer<float>& loop, double sampleRate, const TempoAnalyzer::Result& tempo, const Config& config);

    DivisionResult divideWithAnalysis (const juce::AudioBuffer<float>& loop, double sampleRate);
    DivisionResult divideWithAnalysis (const juce::AudioBuffer<float>& loop, double sampleRate, const Config& config, const TempoAnalyzer::Config& tempoConfig);

    DivisionResult divideFile (const juce::File& file);
    DivisionResult divideFile (const juce::File& file, const Config& config, const TempoAnalyzer::Config& tempoConfig);

    std::vector<LoopSegment> calculateSegments (const std::vector<float>& beatTimes, double sampleRate, int numSamples, const Config& config) const;

    /** The nearest zero crossing within the radius, else the quietest sample there. */
    static int snapToZeroCrossing (const float* samples, int numSamples, int position, int radius);

    /** Whether a loop of that many beats lasts as long as its tempo says, within 5 %. */
    static bool validateLoop (float bpm, float confidence, int numBeats, float durationSeconds, const Config& config);

    /** Without samples when the segment lies outside the loop. */
    static juce::AudioBuffer<float> extractSegment (const juce::AudioBuffer<float>& loop, const LoopSegment& segment);

    /** Writes 24-bit files named after their first bar and returns those that stand. */
    juce::Array<juce::File> exportSegments (const juce::AudioBuffer<float>& loop, double sampleRate, const std::vector<LoopSegment>& segments,
                                            const juce::File& folder, const juce::String& prefix) const;

private:
    TempoAnalyzer tempoAnalyzer;
};

} // namespace kv5
