#pragma once

#include "pages/browser/sound/OneShot.h"

namespace kv5
{

/** Plays one file at a time from the disk through the "audio" service. Message thread only. */
class FilePreviewPlayer : private juce::Timer
{
public:
    FilePreviewPlayer() = default;
    ~FilePreviewPlayer() override;

    /** Called when a file begins or ends. */
    std::function<void()> onChange;

    /** Ends what plays in any case. A file that turns out not to be audio ends a moment later. */
    juce::Result play (const juce::File& fileToPlay);
    void stop();

    bool isPlaying() const noexcept { return voice != nullptr && ! voice->finished; }
    const juce::File& getFile() const noexcept { return file; }

private:
    void timerCallback() override;

    juce::TimeSliceThread readingThread { "FilePreview" };
    std::unique_ptr<OneShot> voice;
    juce::AudioSourcePlayer player;
    juce::File file;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (FilePreviewPlayer)
};

} // namespace kv5
