#pragma once

#include "core/Juce.h"

#include <complex>

namespace kv5
{

/** Splits audio into five frequency bands at four crossovers.

    The spectrum of the last input and its last bands are kept, so that moving one crossover costs the
    synthesis of the two bands beside it. To be used by one thread at a time.
*/
class SpectralSeparator
{
public:
    /** The bands fade in over so many samples, until all the overlapping frames have begun. */
    static constexpr int fadeInSamples = 3072;

    /** In Hz. Out of order they leave bands silent and give others overlapping ranges. */
    struct CrossoverFrequencies
    {
        float lowToMidLow = 150.0f;
        float midLowToMid = 500.0f;
        float midToMidHigh = 2000.0f;
        float midHighToHigh = 6000.0f;
    };

    static constexpr int numBands = 5;

    struct SeparationResult
    {
        std::array<juce::AudioBuffer<float>, numBands> bands; ///< from the lowest to the highest
        double sampleRate = 44100.0;
        bool success = false;
        juce::String errorMessage;
    };

    SpectralSeparator();

    /** The bands add up to 0.75 times the input, except in its first 3072 samples, which fade in. */
    SeparationResult separate (const juce::AudioBuffer<float>& input,
                               double sampleRate,
                               const CrossoverFrequencies& crossovers);

    bool cacheSpectrum (const juce::AudioBuffer<float>& input, double sampleRate);
    SeparationResult separateFromCache (const CrossoverFrequencies& crossovers);
    void clearCache();

    int frequencyToBin (float frequency, double sampleRate) const;

    /** Asked every few frames, if set. Once it says yes, the work fails. */
    std::function<bool()> shouldStop;

private:
    using Bin = std::complex<float>;
    using BinRange = juce::Range<int>;

    void throwIfStopped() const;
    void analyse (const juce::AudioBuffer<float>& input);
    void synthesise (BinRange bins, juce::AudioBuffer<float>& band) const;

    std::vector<float> window; // periodic Hann, for analysis and synthesis

    std::vector<std::vector<Bin>> spectrumCache; // one row of bins a frame, all frames of a channel in one piece
    double cachedSampleRate = 0.0;
    int cachedNumChannels = 0;
    int cachedNumSamples = 0;
    int cachedNumFrames = 0;
    juce::uint64 cachedContentHash = 0;
    bool cacheValid = false;

    std::array<juce::AudioBuffer<float>, numBands> lastBands;
    std::array<std::optional<BinRange>, numBands> lastRanges; // empty: that band must be synthesised
};

} // namespace kv5
