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
    explicit PeakEnvelope (std::vector<float> monoSamples);

    /** For a song this takes tenths of a second: work for the thread that made the audio. */
    explicit PeakEnvelope (const juce::AudioBuffer<float>& audio);

    int getNumSamples() const noexcept { return (int) samples.size(); }

    /** One peak for each block of (length / numPoints) samples. What the division leaves over gives further points. */
    std::vector<float> getPeaks (const EditedRange& edit, int numPoints) const;

private:
    void measureChunks();
    float findPeak (const EditedRange& edit, juce::Range<int> block) const;

    std::vector<float> samples, chunkPeaks;
};

using SharedEnvelope = std::shared_ptr<const PeakEnvelope>;

} // namespace kv4juce
