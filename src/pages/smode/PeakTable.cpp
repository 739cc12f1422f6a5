#include "pages/smode/PeakTable.h"

namespace kv5::smode
{
namespace
{
    constexpr int blockFrames = 256;

    juce::Range<float> scan (const juce::AudioBuffer<float>& audio, int startFrame, int endFrame) noexcept
    {
        juce::Range<float> peaks;

        if (startFrame < endFrame)
            for (int channel = 0; channel < audio.getNumChannels(); ++channel)
                peaks = peaks.getUnionWith (audio.findMinMax (channel, startFrame, endFrame - startFrame));

        return peaks;
    }
} // namespace

PeakTable::PeakTable (const std::shared_ptr<const juce::AudioBuffer<float>>& audio) : source (audio)
{
    for (int block = 0; block < audio->getNumSamples() / blockFrames; ++block)
        blocks.push_back (scan (*audio, block * blockFrames, (block + 1) * blockFrames));
}

juce::Range<float> PeakTable::getPeaks (int startFrame, int endFrame) const noexcept
{
    const auto audio = source.lock();

    if (audio == nullptr)
        return {};

    const auto firstBlock = (startFrame + blockFrames - 1) / blockFrames;
    const auto endBlock = endFrame / blockFrames;

    if (firstBlock >= endBlock)
        return scan (*audio, startFrame, endFrame);

    auto peaks = scan (*audio, startFrame, firstBlock * blockFrames).getUnionWith (scan (*audio, endBlock * blockFrames, endFrame));

    for (auto block = firstBlock; block < endBlock; ++block)
        peaks = peaks.getUnionWith (blocks[(size_t) block]);

    return peaks;
}

} // namespace kv5::smode
