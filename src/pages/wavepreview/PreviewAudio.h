#pragma once

#include "audio/AudioFileIO.h"

namespace kv5
{

/** The first two channels of a file, with a table of their levels for drawing.

    Never changes, so the page, its workers and the audio thread share one.
*/
class PreviewAudio
{
public:
    struct Level
    {
        float getPeak() const noexcept { return std::max (-extremes.getStart(), extremes.getEnd()); }

        juce::Range<float> extremes;
        float meanSquare = 0.0f;
    };

    /** Null when the file can't be read or doesn't fit into memory, or when shouldStop (may be empty) says so. */
    static std::shared_ptr<const PreviewAudio> load (const juce::File& file, const std::function<bool()>& shouldStop = {});

    explicit PreviewAudio (LoadedAudio decoded);

    const juce::AudioBuffer<float>& getBuffer() const noexcept { return audio.buffer; }
    double getSampleRate() const noexcept { return audio.sampleRate; }
    double getSeconds() const noexcept { return audio.buffer.getNumSamples() / audio.sampleRate; }
    float getPeak() const noexcept { return peak; }

    /** The nearest frames that the audio has. */
    juce::Range<int> toFrames (juce::Range<double> seconds) const noexcept;

    /** Over both channels. A long span is read from the table, to its nearest rows. */
    Level getLevel (juce::Range<double> seconds) const;

private:
    Level measure (juce::Range<int> frames) const;

    LoadedAudio audio;
    std::vector<Level> table;
    float peak = 0.0f;
};

} // namespace kv5
