#pragma once

#include "core/Juce.h"

#include <vector>

namespace kv5
{

/** Cuts a mono drum loop of known tempo into loops of whole bars and finds its hits.

    Use one detector on one thread at a time: it remembers the last best loop length.
*/
class LoopDetector
{
public:
    /** How long the audio goes on before it repeats itself best. */
    struct LoopLength
    {
        int bars = 4;
        int samples = 0;
        double seconds = 0.0;
        float correlation = 0.0f;
    };

    /** Positions in samples, ascending. */
    struct Result
    {
        std::vector<juce::int64> loopBoundaries;
        std::vector<juce::int64> sampleOnsets;
        double bpm = 0.0;
        int loopBars = 4;
    };

    int targetBars = 4; ///< the length of the loops it cuts, whatever repeats best
    int beatsPerBar = 4;
    LoopLength bestLoopLength;

    Result analyze (const float* samples, juce::int64 numSamples, double sampleRate, double bpm);

    LoopLength findBestLoopLength (const float* samples, juce::int64 numSamples, double sampleRate, double bpm) const;

    /** Where the energy pattern of the bars agrees best, moved onto a hit close by. */
    juce::int64 findFirstDownbeat (const float* samples, juce::int64 numSamples, double sampleRate, double bpm) const;

    std::vector<juce::int64> detectOnsets (const float* samples, juce::int64 numSamples, double sampleRate) const;

    /** The rise of the level from one 10 ms frame to the next. */
    std::vector<float> computeSpectralFlux (const float* samples, juce::int64 numSamples, double sampleRate) const;

    /** The normalised correlation of the values with themselves, over at most maxLength products. */
    float computeAutocorrelation (const float* values, juce::int64 count, juce::int64 lag, juce::int64 maxLength) const;
};

} // namespace kv5
