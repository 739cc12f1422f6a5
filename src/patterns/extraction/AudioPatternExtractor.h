#pragma once

#include "analysis/RealFft.h"
#include "patterns/StepPattern.h"

namespace kv5
{

/** Turns a drum loop into step rows from its undivided signal: every onset is one drum, chosen by its strongest
    frequency. The grid is coarse, at most 32 steps for the whole loop.

    One extractor serves one thread at a time.
*/
class AudioPatternExtractor
{
public:
    struct Config
    {
        int fftSize = 2048;
        int hopSize = 512;
        float onsetThreshold = 0.15f;
        float minOnsetGapMs = 30.0f;
        float minBPM = 60.0f;
        float maxBPM = 200.0f;
        float knownBPM = 0.0f;        ///< Above 0 it takes the place of tempo detection.
        float kickMaxFreq = 250.0f;   ///< Hz
        float snareMaxFreq = 800.0f;  ///< Hz
        float hihatMinFreq = 3000.0f; ///< Hz; between snares and hats lies percussion.
        float minDurationSec = 1.0f;
        bool snapToBars = true; ///< Else a loop that is no whole number of bars is refused.
    };

    struct DetectedOnset
    {
        float time = 0.0f; ///< Seconds, to the start of its analysis frame.
        DrumCategory category = DrumCategory::Perc;
        float frequency = 0.0f; ///< Hz
        float strength = 0.0f;  ///< Up to 1.
    };

    /** After a failure it holds the message and what was found until then. */
    struct ExtractionResult
    {
        bool success = false;
        juce::String errorMessage;
        float bpm = 0.0f;
        float bpmConfidence = 0.0f;
        float duration = 0.0f; ///< Seconds.
        int numBars = 0;
        int gridSize = 16;                        ///< Steps of the whole loop.
        std::map<DrumCategory, StepRow> patterns; ///< Kick, Snare, HiHat and Perc; a hit is 1.
        int numOnsets = 0;
        std::map<DrumCategory, int> hitCounts;
    };

    AudioPatternExtractor();

    /** Analyses the mean of the first two channels. */
    ExtractionResult extractFromFile (const juce::File& file);
    ExtractionResult extractFromFile (const juce::File& file, const Config& config);

    /** Analyses the first channel. */
    ExtractionResult extractFromBuffer (const juce::AudioBuffer<float>& buffer, double sampleRate);
    ExtractionResult extractFromBuffer (const juce::AudioBuffer<float>& buffer, double sampleRate, const Config& config);

    //==============================================================================
    /** Both give 0 when they find no tempo. */
    float detectBPM (const float* samples, int numSamples, double sampleRate, const Config& config, float& confidence);
    static float findBestBPM (const std::vector<float>& autocorrelation, double framesPerSecond, const Config& config, float& confidence);

    /** Whether the duration is close to a whole number of bars, and at least one. */
    static bool validateLoop (float duration, float bpm, int& bars);
    static int calculateGridSize (float bpm, int bars) noexcept;

    std::vector<DetectedOnset> detectOnsets (const float* samples, int numSamples, double sampleRate, const Config& config);
    DrumCategory classifyOnset (const float* samples, int numSamples, double sampleRate, int onsetSample, const Config& config, float& frequency);

    /** An onset in the last half step lands on the first. */
    static std::map<DrumCategory, StepRow> quantizeToGrid (const std::vector<DetectedOnset>& onsets, float duration, int gridSize);

    /** The spectral flux of every frame, its peak at 1. Empty below two frames. */
    std::vector<float> computeOnsetEnvelope (const float* samples, int numSamples, double sampleRate, const Config& config);
    static std::vector<float> computeAutocorrelation (const std::vector<float>& envelope);

    /** The frames that stand above three neighbours on either side. Of two that are too close the earlier stays. */
    static std::vector<int> pickPeaks (const std::vector<float>& envelope, float threshold, int minDistance);

    /** Of the first 1024 samples, within the range of hearing. */
    float computeDominantFrequency (const float* samples, int numSamples, double sampleRate);

    void ensureFFTSize (int size);

private:
    /** The stages of an extraction. Each returns false once it has given the result its error message. */
    bool findTempo (const float* samples, int numSamples, double sampleRate, const Config& config, ExtractionResult& result);
    static bool findGrid (const Config& config, ExtractionResult& result);
    bool findRows (const float* samples, int numSamples, double sampleRate, const Config& config, ExtractionResult& result);

    std::optional<RealFft> fft_;
};

} // namespace kv5
