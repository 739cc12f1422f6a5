#pragma once

#include "separation/BandProcessor.h"
#include "separation/SpectralSeparator.h"

namespace kv5
{

/** The five bands of one loop, split and then shaped. Only what a change concerns is computed again.

    For one thread at a time; the buffers that it hands out never change and may go to any other.
*/
class ShapedBands
{
public:
    static constexpr int numBands = SpectralSeparator::numBands;
    static constexpr int numPeaks = 300;

    using Crossovers = SpectralSeparator::CrossoverFrequencies;

    template <typename Value>
    using PerBand = std::array<Value, numBands>;

    struct Band
    {
        std::shared_ptr<const juce::AudioBuffer<float>> displayBuffer = std::make_shared<juce::AudioBuffer<float>>();
        std::vector<float> waveformPeaks;

        /** The same, turned down where a boost has lifted it above full scale. */
        std::shared_ptr<const juce::AudioBuffer<float>> playbackBuffer = displayBuffer;
    };

    ShapedBands (juce::AudioBuffer<float> loop, double loopSampleRate) : source (std::move (loop)), sampleRate (loopSampleRate) {}

    /** After a failure the bands are as they were. shape() is due afterwards. */
    juce::Result separate (const Crossovers& crossovers, std::function<bool()> shouldStop);

    /** A stop, or what it throws, leaves the remaining bands as they were. */
    void shape (const PerBand<BandProcessor::Settings>& settings, const std::function<bool()>& shouldStop);

    const PerBand<Band>& getBands() const noexcept { return shaped; }

private:
    using Edges = std::array<float, numBands + 1>; ///< Hz

    const juce::AudioBuffer<float> source;
    const double sampleRate;
    SpectralSeparator separator;
    BandProcessor bandProcessor;

    std::optional<Edges> edges;
    PerBand<juce::AudioBuffer<float>> split;
    PerBand<Band> shaped;
    PerBand<std::optional<BandProcessor::Settings>> shapedWith; ///< Empty for a band that was split anew.
};

} // namespace kv5
