#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Joins the overlapping segments that the separation model returns into continuous stems.

    Segments come in order, each one stride after the last, and fade into each other. A sample is finished as soon as
    no later segment reaches it, so only one segment is held in double precision however long the song is.
*/
class StemBlender
{
public:
    static constexpr int numStems = 4;
    static constexpr int numChannels = 2;
    static constexpr int segmentLength = 343980; // 7.8 s at 44.1 kHz
    static constexpr int segmentStride = segmentLength / 4 * 3;

    /** The scale is applied to every finished sample. The first leadIn samples of the first segment lie before the
        song and are dropped.
    */
    StemBlender (int songLength, int leadIn, double scale);

    /** Adds the first numSamples of a segment, laid out as [stem][channel][segmentLength]. */
    void add (const float* segment, int numSamples);

    /** Complete once the last segment has been added. */
    const juce::AudioBuffer<float>& getStem (int index) const { return stems[(size_t) index]; }

private:
    void finish (int numSamples);

    const int leadIn;
    const double scale;
    int position = 0; // of the first unfinished sample, counted from the start of the first segment

    std::vector<float> weights;
    std::vector<double> weightSum;
    std::array<std::vector<double>, numStems * numChannels> sums;
    std::array<juce::AudioBuffer<float>, numStems> stems;
};

} // namespace kv5
