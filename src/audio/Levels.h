#pragma once

#include "core/Juce.h"

namespace kv5
{

double sumOfSquares (const float* samples, int numSamples) noexcept;

/** The peak of all channels in each of so many columns of equal, whole width. Frames that are left over at the end
    don't count; with fewer frames than columns, the further columns are 0.
*/
std::vector<float> peakOfEachColumn (const juce::AudioBuffer<float>& audio, juce::Range<int> frames, int numColumns);

} // namespace kv5
