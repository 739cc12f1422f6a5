#pragma once

#include "analysis/RealFft.h"
#include "classification/SpectralFingerprint.h"
#include "patterns/StepPattern.h"

namespace kv5
{

/** Turns a drum loop into step rows by finding the onsets of six frequency bands, each on its own.

    Times are those of the analysis frames' starts, some 25 ms before the attacks, and a hit in the first two frames
    is found only with a lead-in. One extractor serves one thread at a time; a whole song belongs on a worker.
*/
class MultiBandPatternExtractor
{
public:
    static constexpr int numBands = SpectralFingerprint::numBands;
    static constexpr int stepsPerBar = 16;

    template <typename Value>
    using PerBand = std::array<Value, numBands>;

    static constexpr PerBand<const char*> bandNames { "SUB", "LOW", "L-MID", "MID", "HIGH", "AIR" };

    struct Config
    {
        int fftSize = 2048;
        int hopSize = 512;
        float onsetThreshold = 0.15f;
        float minProminence = 0.1f;
        float minOnsetGapMs = 40.0f;
        bool leadInWithSilence = false; ///< Lets a hit at the very start be found. It counts in neither the times nor the duration.
        PerBand<float> bandSensitivity { 1.2f, 1.1f, 1.0f, 1.0f, 0.8f, 0.7f }; ///< Scales threshold and prominence.
        float minBPM = 60.0f;
        float maxBPM = 200.0f;
        float knownBPM = 0.0f; ///< Above 0 it takes the place of tempo detection.
        std::array<float, numBands + 1> bandEdges { 20.0f, 80.0f, 250.0f, 800.0f, 2500.0f, 8000.0f, 20000.0f }; ///< Hz
        float minDurationSec = 0.5f;
        std::function<bool()> shouldStop; ///< Asked on several threads, if set. Once it says yes, the extraction fails.

        bool isStopped() const { return shouldStop && shouldStop(); }
    };

    /** An onset in one band. */
    struct BandHit
    {
        float time = 0.0f;     ///< Seconds.
        float strength = 0.0f; ///< From 0 to 1.
        int step = -1;         ///< Left as it is: the steps stand in bandPatterns.
    };

    /** An onset with the drum that its band stands for. Not kv5::DetectedHit, which is the hit classifier's. */
    struct DetectedHit
    {
        float time = 0.0f; ///< Seconds.
        DrumCategory category = DrumCategory::Kick;
        float strength = 0.0f;
        PerBand<float> bandEnergies {}; ///< The strength in the hit's own band, 0 in the others.
    };

    /** After a failure it holds only the message and the duration. */
    struct ExtractionResult
    {
        bool success = false;
        juce::String errorMessage;
        float bpm = 0.0f;
        float bpmConfidence = 0.0f;
        float duration = 0.0f; ///< Seconds.
        int numBars = 0;
        int totalSteps = stepsPerBar;
        PerBand<std::vector<BandHit>> bandHits;
        PerBand<StepRow> bandPatterns;            ///< A hit is its velocity, from 64 to 127.
        std::map<DrumCategory, StepRow> patterns; ///< Kick, Snare and HiHat from two bands each, and Perc without hits.
        std::vector<DetectedHit> hits;            ///< Of all bands, in order of time.
        PerBand<int> bandHitCounts {};
        int totalHits = 0;
    };

    /** A peak of an envelope. */
    struct OnsetCandidate
    {
        int samplePosition = 0; ///< The first sample of its frame.
        float strength = 0.0f;
        float prominence = 0.0f;
    };

    MultiBandPatternExtractor();

    /** Analyses the mean of the first two channels. The grid divides the whole buffer into equal steps. */
    ExtractionResult extract (const juce::AudioBuffer<float>& buffer, double sampleRate);
    ExtractionResult extract (const juce::AudioBuffer<float>& buffer, double sampleRate, const Config& config);

    //==============================================================================
    /** Six copies of the signal; extract() does without them. */
    static PerBand<std::vector<float>> splitIntoBands (const float* samples, int numSamples, double sampleRate, const Config& config);

    /** Of fourth order, starting at rest. Edges beyond what the rate can carry are moved inwards. */
    static void applyBandpassFilter (const float* input, float* output, int numSamples, double sampleRate, float lowHz, float highHz);

    /** The spectral flux of every frame, its peak at 1. Empty below two frames. */
    std::vector<float> computeOnsetEnvelope (const float* samples, int numSamples, double sampleRate, int fftSize, int hopSize);
    void ensureFFTSize (int fftSize);

    /** 0 when the envelope is too short or doesn't repeat. */
    static float detectBPM (const std::vector<float>& envelope, double frameRate, const Config& config, float& confidence);

    /** Of two peaks that are too close the earlier stays. */
    static std::vector<OnsetCandidate> findPeaks (const std::vector<float>& envelope, int hopSize, float threshold, float minProminence, int minDistanceFrames);

    /** The height of a frame above the higher of the lowest points within `window` frames on either side. */
    static float computeProminence (const std::vector<float>& envelope, int index, int window);

    std::vector<OnsetCandidate> detectOnsetsInBand (const float* samples, int numSamples, double sampleRate, float threshold, float minProminence,
                                                    float minGapMs, int fftSize, int hopSize);

    /** Of several hits on one step the strongest stays. Those in the last half step land on the last step. */
    static PerBand<StepRow> quantizeToGrid (const PerBand<std::vector<BandHit>>& bandHits, float duration, int gridSize);

private:
    void chooseTempo (const juce::AudioBuffer<float>& mono, double sampleRate, const Config& config, ExtractionResult& result);

    std::optional<RealFft> fft_;
};

} // namespace kv5
