#pragma once

#include "audio/SamplePreviewCache.h"
#include "audio/SampleStream.h"

namespace kv5
{

/** One voice of the preview chain: plays a sample from memory or from the disk, at its own pitch on any device.

    The callback neither locks nor allocates. The atomics may be used on any thread.
*/
class OneShot : public juce::AudioSource
{
public:
    struct Sound
    {
        SamplePreviewCache::SharedBuffer buffer;
        double sampleRate = 44100.0;
        float gain = 1.0f;
        float pan = 0.5f;   ///< 0 is left, 1 is right; the centre leaves both sides as they are.
        int startDelay = 0; ///< In frames of the output.

        /** The part to play, all by default. What lies outside the buffer is left out. */
        juce::Range<int> frames { 0, std::numeric_limits<int>::max() };
    };

    explicit OneShot (Sound soundToPlay);

    /** Begins with the file's first frame as soon as that is decoded. */
    explicit OneShot (std::unique_ptr<SampleStream> streamToPlay);

    /** The same with the gain, pan and delay of that sound. */
    OneShot (std::unique_ptr<SampleStream> streamToPlay, Sound settings);

    /** From 0 to 1, anew in every round of a loop. */
    float getProgress() const noexcept;

    void prepareToPlay (int samplesPerBlockExpected, double sampleRate) override;
    void releaseResources() override {}
    void getNextAudioBlock (const juce::AudioSourceChannelInfo& info) override;

    std::atomic<bool> looping { false };
    std::atomic<bool> stopRequested { false }; ///< Ends the sound with a short ramp.
    std::atomic<bool> finished { false };
    std::atomic<double> position { 0.0 }; ///< In frames from the start of the played part.

private:
    juce::int64 getLength() const noexcept { return stream != nullptr ? stream->getLength() : frames.getLength(); }

    /** False once the sound is over. */
    bool render (juce::AudioBuffer<float>& output, int firstSample, int endSample) noexcept;

    const Sound sound;
    const juce::Range<int> frames;
    const std::unique_ptr<SampleStream> stream;

    // The callback's own.
    double deviceRate = 44100.0;
    int framesUntilStart = sound.startDelay;
    juce::int64 framesOfEarlierRounds = 0;
    float level = 1.0f;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (OneShot)
};

} // namespace kv5
