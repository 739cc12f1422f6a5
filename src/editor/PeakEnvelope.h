#pragma once

#include "editor/EditedRange.h"

namespace kv4juce
{

/** The mono mix of a sample, from which peaks of any part under any fades are read fast enough to follow a drag through
    a whole song.
*/
class PeakEnvelope
{
public:
    PeakEnvelope() = default;
    explicit PeakEnvelope (const juce::AudioBuffer<float>& audio) : PeakEnvelope (mix (audio)) {}
    explicit PeakEnvelope (std::vector<float> monoSamples);

    int getNumSamples() const noexcept { return (int) samples.size(); }

    /** One peak for each block of (length / numPoints) samples. What the division leaves over gives further points. */
    std::vector<float> getPeaks (const EditedRange& edit, int numPoints) const;

private:
    static std::vector<float> mix (const juce::AudioBuffer<float>& audio);
    float findPeak (const EditedRange& edit, juce::Range<int> block) const;

    std::vector<float> samples, chunkPeaks;
};

} // namespace kv4juce
