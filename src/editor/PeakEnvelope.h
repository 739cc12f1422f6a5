#pragma once

#include "core/Juce.h"

namespace kv4juce
{

/** The mono mix of a sample, from which peaks of any part under any fades are read fast enough to follow a drag through
    a whole song.
*/
class PeakEnvelope
{
public:
    /** A part of the sample with linear fades, whose positions count from the start of that part. */
    struct Edit
    {
        juce::Range<int> kept;
        int fadeInLength = 0, fadeOutStart = std::numeric_limits<int>::max();

        float fadeInGainAt (int position) const noexcept;
        float fadeOutGainAt (int position) const noexcept;
    };

    PeakEnvelope() = default;
    explicit PeakEnvelope (const juce::AudioBuffer<float>& audio) : PeakEnvelope (mix (audio)) {}
    explicit PeakEnvelope (std::vector<float> monoSamples);

    int getNumSamples() const noexcept { return (int) samples.size(); }

    /** One peak for each block of (length / numPoints) samples. What the division leaves over gives further points. */
    std::vector<float> getPeaks (const Edit& edit, int numPoints) const;

private:
    static std::vector<float> mix (const juce::AudioBuffer<float>& audio);
    float findPeak (const Edit& edit, juce::Range<int> block) const;

    std::vector<float> samples, chunkPeaks;
};

} // namespace kv4juce
