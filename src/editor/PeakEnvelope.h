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
    explicit PeakEnvelope (std::vector<float> monoSamples);

    /** Reuses its memory: for a song, getting that takes longer than the mixing. */
    void setAudio (const juce::AudioBuffer<float>& audio);

    int getNumSamples() const noexcept { return (int) samples.size(); }

    /** One peak for each block of (length / numPoints) samples. What the division leaves over gives further points. */
    std::vector<float> getPeaks (const EditedRange& edit, int numPoints) const;

private:
    void measureChunks();
    float findPeak (const EditedRange& edit, juce::Range<int> block) const;

    std::vector<float> samples, chunkPeaks;
};

} // namespace kv4juce
