#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Plays a sample with gain, trims and fades, but without effects. May be loaded while it plays: a block that meets
    a load is silent.
*/
class BufferSource : public juce::AudioSource
{
public:
    /** Called on the audio thread after each block that played. Set it before playing. */
    std::function<void (double seconds)> onPositionChanged;

    std::atomic<bool> looping { false };
    std::atomic<bool> useProcessed { false }; ///< Plays what setProcessedBuffer() gave.

    /** Each rewinds, and makes the processed audio a copy of the loaded. */
    void loadMonoData (const std::vector<float>& samples, int rate);
    void loadStereoData (const std::vector<std::vector<float>>& channels, int rate);
    void setAudioBuffer (const juce::AudioBuffer<float>& buffer, double rate);

    void setProcessedBuffer (juce::AudioBuffer<float> buffer);
    void clearAudio();

    void setPlaying (bool shouldPlay) noexcept { playing = shouldPlay; }
    bool isPlaying() const noexcept { return playing; }

    /** Seconds from the trim start. */
    void setPosition (double seconds) noexcept { position = toSamples (seconds); }
    double getPosition() const noexcept { return position / sampleRate; }
    double getLengthInSeconds() const noexcept { return numLoadedSamples / sampleRate; }

    /** Kept for the owner, in samples; it doesn't limit what is played. */
    void setSelection (double startSeconds, double endSeconds);
    void clearSelection() { selection.reset(); }
    std::optional<juce::Range<int>> getSelection() const { return selection; }

    void setGain (float decibels) noexcept { gainDb = decibels; }

    /** Fractions: the trims of the sample, the fades of what the trims leave. */
    void setFadeIn (float fraction) noexcept;
    void setFadeOut (float fraction) noexcept;
    void setTrimStart (float fraction) noexcept;
    void setTrimEnd (float fraction) noexcept;

    bool isInTrimRange (int index) const noexcept;
    float calculateFadeGain (int positionInRange, int length) const noexcept;

    void prepareToPlay (int samplesPerBlock, double rate) override;
    void releaseResources() override {}
    void getNextAudioBlock (const juce::AudioSourceChannelInfo&) override;

private:
    int toSamples (double seconds) const noexcept;
    juce::Range<int> getTrimRange (int numSamples) const noexcept;
    void render (const juce::AudioBuffer<float>& source, const juce::AudioSourceChannelInfo& block) noexcept;

    juce::SpinLock buffersLock;
    juce::AudioBuffer<float> loadedBuffer, processedBuffer;
    std::atomic<bool> playing { false };
    std::atomic<int> position { 0 }, numLoadedSamples { 0 };
    std::atomic<double> sampleRate { 44100.0 };
    std::atomic<float> gainDb { 0.0f }, fadeIn { 0.0f }, fadeOut { 1.0f }, trimStart { 0.0f }, trimEnd { 1.0f };
    std::optional<juce::Range<int>> selection;
};

} // namespace kv5
