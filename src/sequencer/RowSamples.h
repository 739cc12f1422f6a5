#pragma once

#include "sequencer/OncePerSecond.h"
#include "sequencer/SequencerGrid.h"

namespace kv5
{

/** What painting needs to know of the rows' sample files, without going to the disk for every frame. */
class RowSamples : private juce::ChangeListener
{
public:
    /** The function is called when more of a waveform has been read. */
    explicit RowSamples (std::function<void()> onWaveformGrown);

    /** Starts to read the waveform. False when the file holds no audio. */
    bool load (const juce::File& sample);

    /** From now on the sample has the waveform of the other file. */
    void showAs (const juce::File& sample, const juce::File& displayFile);

    /** That other file while it exists, else the sample. */
    juce::File getShownFile (const juce::File& sample) const;

    void forgetUnused (const SequencerGrid& grid);

    /** As of a second ago at most. False for a file that was never loaded. */
    bool exists (const juce::File& sample) const;

    /** Null when there is nothing to draw. */
    juce::AudioThumbnail* getWaveform (const juce::File& sample) const;

private:
    struct Entry
    {
        std::unique_ptr<juce::AudioThumbnail> thumbnail;
        juce::File displayFile;
        mutable OncePerSecond check;
        mutable bool exists = false;
    };

    void changeListenerCallback (juce::ChangeBroadcaster*) override { onWaveformGrown_(); }

    const std::function<void()> onWaveformGrown_;
    juce::AudioFormatManager formatManager_;
    juce::AudioThumbnailCache thumbnailCache_ { 32 };
    std::map<juce::File, Entry> entries_;
};

} // namespace kv5
