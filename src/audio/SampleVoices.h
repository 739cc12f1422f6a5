#pragma once

#include "core/Juce.h"
#include "audio/RealtimeLog.h"

namespace kv5
{

/** Sixteen voices that mix decoded samples into the output, each played once or in a loop.

    Any thread but the audio thread may start and stop sounds; the next block has the change. render() neither
    waits nor allocates: it reads one pointer for each voice, and whoever replaces a pointer frees the old voice
    once no block can be playing it any more.
*/
class SampleVoices
{
public:
    static constexpr int numVoices = 16;

    SampleVoices() = default;

    struct Sound
    {
        std::shared_ptr<const juce::AudioBuffer<float>> buffer;
        double sampleRate = 44100.0;
        float gain = 1.0f;
        bool looping = false;
        int note = -1; ///< -1 for a sound that no note started.

        /** The part to play, all by default. What lies outside the buffer is left out. */
        juce::Range<juce::int64> frames { 0, std::numeric_limits<int>::max() };

        /** Of the stem sampler, which has one gate for loops and one-shots. It is cut out of a song, so each round is faded. */
        bool isSegment = false;

        int firstFrame = 0; ///< Of the first round, in the played part.

        juce::Range<int> getPlayedFrames() const noexcept;
    };

    /** Whether there is audio to play and a sensible rate to play it at. */
    static bool isPlayable (const juce::AudioBuffer<float>* buffer, double sampleRate) noexcept;

    /** Ends all sounds, because their speed belongs to the old rate. */
    void setDeviceRate (double newRate);
    double getDeviceRate() const noexcept { return deviceRate; }

    /** When all voices sound, one that fades out makes room, else the one that is furthest into its sample. Ignores what
        isn't playable.
    */
    void start (const Sound& sound);

    void stopAll();

    /** Ends all sounds but those of this buffer over the length of a micro-fade. True when there are any of it. */
    bool fadeOutAllBut (const juce::AudioBuffer<float>* buffer);

    /** Ends the sounds of a note that loop, those that don't, or both; a segment that loops ends with either. False when
        there were none.
    */
    bool stopNote (int note, bool looping, bool oneShots);

    /** Adds the sounds to the first two channels. Audio thread only. */
    void render (const juce::AudioSourceChannelInfo& info) noexcept;

private:
    struct Voice
    {
        Voice (const Sound& soundToPlay, double rateOfDevice);

        bool render (const juce::AudioSourceChannelInfo& info, int fadeFrames) noexcept;

        const Sound sound;
        const juce::Range<int> frames;
        const double speed;                    ///< Frames of the sample for each frame of output.
        std::atomic<double> position;          ///< In frames from the start of the played part; moved by the callback.
        std::atomic<bool> isFadingOut { false }, hasEnded { false };
        int numFramesFadedOut = 0;             ///< The callback's alone.
    };

    struct RetiredVoice
    {
        std::unique_ptr<Voice> voice;
        juce::uint32 blockCount;
    };

    // The caller of these holds the lock.
    bool isActive (size_t index) const noexcept;
    size_t allocateVoice() const noexcept;
    void replaceVoice (size_t index, std::unique_ptr<Voice> newVoice);

    std::atomic<double> deviceRate { 44100.0 };
    std::array<std::atomic<Voice*>, numVoices> playing {}; // what the callback reads
    std::atomic<juce::uint32> blockCount { 0 };            // goes up when a block begins and when it ends: odd during a block

    std::mutex lock; // never taken by the callback
    std::array<std::unique_ptr<Voice>, numVoices> voices;
    std::vector<RetiredVoice> retired;

    RealtimeLog realtimeLog;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (SampleVoices)
};

} // namespace kv5
