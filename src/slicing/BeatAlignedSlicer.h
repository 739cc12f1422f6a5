#pragma once

#include "analysis/TempoAnalyzer.h"

namespace kv5
{

/** Cuts a drum loop into one slice per onset, relates each to the beat grid and moves onsets close to a beat onto it.

    One slicer is used by one thread at a time: its tempo analyser and its transform are its own.
*/
class BeatAlignedSlicer
{
public:
    struct Config
    {
        int hopSize = 512;
        int fftSize = 2048;
        float onsetThreshold = 0.1f;      ///< on the flux relative to its largest value
        float beatToleranceMs = 20.0f;    ///< within it an onset counts as on the beat
        float ghostThresholdDb = -18.0f;  ///< weaker onsets are ghost notes
        bool includeGhostNotes = true;
        bool quantizeWeakOnsets = true;   ///< weak onsets are moved onto a beat from any distance
        int minSliceMs = 20;
        int maxSliceMs = 5000;
    };

    enum SliceType
    {
        OnBeat = 0,
        OffBeat = 1,
        Ghost = 2,
        Quantized = 3
    };

    struct Slice
    {
        int startSample = 0;
        int endSample = 0;     ///< one past the last sample
        float time = 0.0f;     ///< in seconds, after any move onto a beat
        float nextTime = 0.0f; ///< of the next onset, or the loop's end
        int beatIndex = -1;    ///< of the nearest beat, -1 without a grid
        float beatOffset = 0.0f; ///< seconds from that beat before any move
        int type = OnBeat;     ///< a SliceType
        float strength = 0.0f; ///< 0 to 1
        float levelDb = 0.0f;
    };

    struct SliceResult
    {
        std::vector<Slice> slices;
        float bpm = 0.0f;
        float confidence = 0.0f;
        int onBeatCount = 0;
        int offBeatCount = 0;
        int ghostCount = 0;
        int quantizedCount = 0;
        juce::String errorMessage; ///< empty on success
    };

    BeatAlignedSlicer();

    SliceResult slice (const juce::AudioBuffer<float>& loop, double sampleRate, const TempoAnalyzer::Result& tempo);
    SliceResult slice (const juce::AudioBuffer<float>& loop, double sampleRate, const TempoAnalyzer::Result& tempo, const Config& config);

    SliceResult sliceWithAnalysis (const juce::AudioBuffer<float>& loop, double sampleRate);
    SliceResult sliceWithAnalysis (const juce::AudioBuffer<float>& loop, double sampleRate, const Config& config, const TempoAnalyzer::Config& tempoConfig);

    SliceResult sliceFile (const juce::File& file);
    SliceResult sliceFile (const juce::File& file, const Config& config, const TempoAnalyzer::Config& tempoConfig);

    /** Returns the onset times in seconds. */
    std::vector<float> detectOnsets (const juce::AudioBuffer<float>& loop, double sampleRate, const Config& config, std::vector<float>& strengths) const;

    std::vector<Slice> alignOnsetsToBeatGrid (const std::vector<float>& onsetTimes, const std::vector<float>& strengths, const std::vector<float>& beatTimes,
                                              double sampleRate, int numSamples, const Config& config) const;

    /** Without samples when the slice lies outside the loop. */
    static juce::AudioBuffer<float> extractSlice (const juce::AudioBuffer<float>& loop, const Slice& slice, bool fade, int fadeSamples);

    /** Linear fades from and to silence, at most a quarter of the buffer each. */
    static void applyFade (juce::AudioBuffer<float>& buffer, int fadeSamples);

    /** Writes 24-bit files named after number and type and returns those that stand. */
    juce::Array<juce::File> exportSlices (const juce::AudioBuffer<float>& loop, double sampleRate, const std::vector<Slice>& slices,
                                          const juce::File& folder, const juce::String& prefix) const;

    /** Returns -1 without beats; the offset is positive after the beat. */
    static int findNearestBeat (float time, const std::vector<float>& beatTimes, float& offset);

    static SliceType classifySlice (float beatOffset, float levelDb, float toleranceSeconds, float ghostThresholdDb);
    static std::vector<int> pickPeaks (const std::vector<float>& values, float threshold, int minDistance);

    /** -96 for silence. */
    static float calculatePeakLevel (const float* samples, int start, int count);

    /** Makes the transform for a size, a power of two, unless it stands already. Slicing doesn't need it. */
    void ensureFFTSize (int size);

private:
    TempoAnalyzer tempoAnalyzer;
    std::unique_ptr<juce::dsp::FFT> fft;
    int fftSize = 0;
};

} // namespace kv5
