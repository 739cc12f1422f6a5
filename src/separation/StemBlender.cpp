#include "separation/StemBlender.h"

namespace kv5
{

/** A symmetric triangle that reaches 1 in the middle. */
static std::vector<float> makeSegmentWeights()
{
    constexpr auto rampLength = StemBlender::segmentLength / 2;
    std::vector<float> weights ((size_t) StemBlender::segmentLength);

    for (int i = 0; i < rampLength; ++i)
        weights[(size_t) i] = weights[(size_t) (StemBlender::segmentLength - 1 - i)] = (float) (i + 1) * (float) (1.0 / rampLength);

    return weights;
}

StemBlender::StemBlender (int songLength, int leadInToUse, double scaleToUse)
    : leadIn (leadInToUse),
      scale (scaleToUse),
      weights (makeSegmentWeights()),
      weightSum ((size_t) segmentLength, 0.0)
{
    for (auto& sum : sums)
        sum.resize ((size_t) segmentLength, 0.0);

    for (auto& stem : stems)
        stem.setSize (numChannels, songLength);
}

void StemBlender::add (const float* segment, int numSamples)
{
    for (auto& sum : sums)
    {
        for (size_t i = 0; i < (size_t) numSamples; ++i)
            sum[i] += (double) (weights[i] * segment[i]);

        segment += segmentLength;
    }

    for (size_t i = 0; i < (size_t) numSamples; ++i)
        weightSum[i] += (double) weights[i];

    finish (juce::jmin (numSamples, segmentStride));
}

/** Moves the first samples of the sums into the stems, and what is left of the sums to the front. */
void StemBlender::finish (int numSamples)
{
    const auto takeFront = [numSamples] (std::vector<double>& values)
    {
        std::fill (std::move (values.begin() + numSamples, values.end(), values.begin()), values.end(), 0.0);
    };

    for (int i = 0; i < numSamples; ++i)
        weightSum[(size_t) i] = 1.0 / juce::jmax (weightSum[(size_t) i], 1.0e-12);

    const auto numDropped = juce::jlimit (0, numSamples, leadIn - position);
    const auto songPosition = position + numDropped - leadIn;

    for (int channel = 0; channel < numStems * numChannels; ++channel)
    {
        auto& sum = sums[(size_t) channel];
        auto* stem = stems[(size_t) (channel / numChannels)].getWritePointer (channel % numChannels, songPosition);

        for (int i = numDropped; i < numSamples; ++i)
            *stem++ = (float) (sum[(size_t) i] * scale * weightSum[(size_t) i]);

        takeFront (sum);
    }

    takeFront (weightSum);
    position += numSamples;
}

} // namespace kv5
