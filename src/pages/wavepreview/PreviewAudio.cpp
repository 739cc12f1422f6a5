#include "pages/wavepreview/PreviewAudio.h"

namespace kv5
{

static constexpr int framesPerRow = 64;
static constexpr int channelsForTempo = 2; // what the search for it takes

std::shared_ptr<const PreviewAudio> PreviewAudio::load (const juce::File& file, const std::function<bool()>& shouldStop)
{
    try
    {
        if (auto decoded = readWholeFile (file, shouldStop, channelsForTempo))
            return std::make_shared<const PreviewAudio> (std::move (*decoded));
    }
    catch (const std::bad_alloc&)
    {
        juce::Logger::writeToLog ("[WavePreviewPage] Not enough memory for " + file.getFileName());
    }

    return nullptr;
}

PreviewAudio::PreviewAudio (LoadedAudio decoded) : audio (std::move (decoded))
{
    const auto numFrames = audio.buffer.getNumSamples();

    if (audio.buffer.getNumChannels() > 2)
        audio.buffer.setSize (2, numFrames, true);

    table.reserve ((size_t) (numFrames / framesPerRow + 1));

    for (int start = 0, length = 0; start < numFrames; start += length)
    {
        length = std::min (framesPerRow, numFrames - start);
        table.push_back (measure ({ start, start + length }));
        peak = std::max (peak, table.back().getPeak());
    }
}

juce::Range<int> PreviewAudio::toFrames (juce::Range<double> seconds) const noexcept
{
    const auto frameAt = [this] (double time) { return juce::roundToInt (juce::jlimit (0.0, getSeconds(), time) * audio.sampleRate); };
    return { frameAt (seconds.getStart()), frameAt (seconds.getEnd()) };
}

PreviewAudio::Level PreviewAudio::getLevel (juce::Range<double> seconds) const
{
    const auto frames = toFrames (seconds);

    if (frames.getLength() < 4 * framesPerRow)
        return measure (frames);

    const auto firstRow = frames.getStart() / framesPerRow, endRow = frames.getEnd() / framesPerRow;
    Level level;

    for (auto row = (size_t) firstRow; row < (size_t) endRow; ++row)
    {
        level.extremes = level.extremes.getUnionWith (table[row].extremes);
        level.meanSquare += table[row].meanSquare;
    }

    level.meanSquare /= (float) (endRow - firstRow);
    return level;
}

PreviewAudio::Level PreviewAudio::measure (juce::Range<int> frames) const
{
    const auto numChannels = audio.buffer.getNumChannels();
    Level level;

    for (int channel = 0; channel < numChannels; ++channel)
    {
        level.extremes = level.extremes.getUnionWith (audio.buffer.findMinMax (channel, frames.getStart(), frames.getLength()));
        level.meanSquare += juce::square (audio.buffer.getRMSLevel (channel, frames.getStart(), frames.getLength())) / (float) numChannels;
    }

    return level;
}

} // namespace kv5
