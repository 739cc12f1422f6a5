#pragma once

#include "pages/wavepreview/PreviewAudio.h"

namespace kv5
{

/** Plays a span of a file, once or in a loop, at the device's rate. The callback neither locks nor allocates. */
class PreviewRegionSource : public juce::AudioSource
{
public:
    explicit PreviewRegionSource (std::shared_ptr<const PreviewAudio> audioToPlay) : audio (std::move (audioToPlay)) {}

    /** Sounds from the span's start after the next prepareToPlay(). */
    void play (juce::Range<double> seconds, bool shouldLoop) noexcept;

    void prepareToPlay (int samplesPerBlockExpected, double deviceRate) override;
    void releaseResources() override {}
    void getNextAudioBlock (const juce::AudioSourceChannelInfo& info) override;

private:
    const std::shared_ptr<const PreviewAudio> audio;
    std::atomic<int> startFrame { 0 }, endFrame { 0 };
    std::atomic<bool> looping { false };
    double position = 0.0, framesPerOutputFrame = 1.0;
};

} // namespace kv5
