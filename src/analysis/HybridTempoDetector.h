#pragma once

#include "analysis/TempoAnalyzer.h"

namespace kv5
{

/** Asks the onset-envelope analyser ("FFT") and the wavelet detector ("DWT") for a tempo and merges their answers.

    One detector belongs to one thread at a time.
*/
class HybridTempoDetector
{
public:
    struct Config
    {
        int fftSize = 2048;
        int hopSize = 512;
        int dwtLevels = 4;
        float dwtWindowSeconds = 3.0f;
        float dwtHopSeconds = 1.5f;
        float minBPM = 40.0f;
        float maxBPM = 220.0f;
        float targetBPM = 120.0f;             ///< decides between tempos that are equally likely
        float agreementTolerance = 0.03f;     ///< the largest relative difference between equal tempos
        float harmonicConfidenceScale = 0.8f; ///< what remains of the confidence when one tempo is a multiple of the other
    };

    enum class Source
    {
        None,
        FFT,
        DWT,
        Merged
    };

    struct Result
    {
        float bpm = 0.0f; ///< 0 when no tempo was found
        float confidence = 0.0f;
        float fftBPM = 0.0f;
        float fftConfidence = 0.0f;
        float dwtBPM = 0.0f;
        float dwtConfidence = 0.0f;
        Source source = Source::None;
    };

    /** Analyses the first channel. */
    Result detect (const juce::AudioBuffer<float>& buffer, double sampleRate);
    Result detect (const juce::AudioBuffer<float>& buffer, double sampleRate, const Config& config);

    /** Analyses the mean of the first two channels. */
    Result detect (const juce::File& file);
    Result detect (const juce::File& file, const Config& config);

    static Result mergeResults (float fftBPM, float fftConfidence, float dwtBPM, float dwtConfidence, const Config& config);

    /** The simple ratio that the first tempo has to the second, or 0 if there is none. */
    static float getHarmonicRelation (float first, float second);

    /** Chooses between two tempos of which one is a multiple of the other. */
    static float resolveHarmonic (float fftBPM, float fftConfidence, float dwtBPM, float dwtConfidence, float relation, const Config& config);

private:
    TempoAnalyzer analyzer;
};

} // namespace kv5
