#pragma once

#include "analysis/RealFft.h"

#include <memory>
#include <vector>

namespace kv5
{

/** Estimates a loop's tempo from the autocorrelation of its onset envelope, lays a beat grid over it and
    tells loops of a whole number of beats from one-shots.

    One analyser is used by one thread at a time: it keeps its transform between calls.
*/
class TempoAnalyzer
{
public:
    struct Config
    {
        int fftSize = 2048; ///< a power of two
        int hopSize = 512;
        float minBPM = 60.0f;
        float maxBPM = 200.0f;
        float targetBPM = 120.0f;   ///< tempos close to it are preferred
        float peakThreshold = 0.1f; ///< for pickOnsetPeaks()
        bool detectDownbeat = true;
    };

    struct Result
    {
        float bpm = 0.0f; ///< 0 when no tempo was found
        float confidence = 0.0f;
        std::vector<float> beatPositions; ///< in seconds
        int downbeatIndex = 0;            ///< into beatPositions
        float downbeatConfidence = 0.0f;
        bool isLoop = false;
        float loopLengthBeats = 0.0f;
        juce::String errorMessage;
    };

    TempoAnalyzer();
    ~TempoAnalyzer();

    /** Analyses the first channel. */
    Result analyze (const juce::AudioBuffer<float>& buffer, double sampleRate);
    Result analyze (const juce::AudioBuffer<float>& buffer, double sampleRate, const Config& config);

    /** Analyses the mean of the first two channels. */
    Result analyze (const juce::File& file);
    Result analyze (const juce::File& file, const Config& config);

    float detectBPM (const juce::AudioBuffer<float>& buffer, double sampleRate);
    float detectBPM (const juce::AudioBuffer<float>& buffer, double sampleRate, const Config& config);

    /** The spectral flux of every frame, its maximum scaled to 1. Empty below two frames. */
    std::vector<float> computeOnsetEnvelope (const float* samples, int numSamples, double sampleRate, const Config& config);

    /** The mean product at every lag, scaled to 1 at lag 0. */
    std::vector<float> computeAutocorrelation (const std::vector<float>& envelope) const;

    /** Returns 0 when no peak lies in the configured range. */
    float findTempoFromAutocorr (const std::vector<float>& correlation, float framesPerSecond, const Config& config, float& confidence) const;

    std::vector<float> generateBeatGrid (float bpm, float startSeconds, float endSeconds) const;

    /** The index of the beat with the most bass among the first eight. */
    int findDownbeat (const float* samples, int numSamples, double sampleRate, const std::vector<float>& beats, float& confidence) const;

    /** Whether the duration is close to a whole number of beats; gives that number, or the exact length otherwise. */
    bool analyzeLoopCharacteristics (float bpm, float durationSeconds, float& numBeats) const;

    float applyTempoWeighting (float bpm, float targetBPM) const;

    /** The frames at or above the threshold that stand out from three neighbours on either side. */
    std::vector<int> pickOnsetPeaks (const std::vector<float>& envelope, float threshold) const;

    /** The mean energy below 200 Hz in a window around a sample. */
    float computeLowFreqEnergy (const float* samples, int numSamples, int centreSample, int windowLength, double sampleRate) const;

    /** Makes the transform for frames of the given length, a power of two, unless it is there already. */
    void ensureFFTSize (int size);

private:
    void describeLoop (const float* samples, int numSamples, double sampleRate, const Config& config, Result& result) const;

    std::unique_ptr<RealFft> fft_;

    JUCE_DECLARE_NON_COPYABLE (TempoAnalyzer)
};

} // namespace kv5
