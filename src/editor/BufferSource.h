#pragma once

#include "editor/DynamicEffectsProcessor.h"
#include "editor/EditedRange.h"

namespace kv4juce
{

/** Audio that several threads read and nobody changes. */
using SharedAudio = std::shared_ptr<const juce::AudioBuffer<float>>;

/** Plays the sample that is being edited between its trims, with gain and fades: its processed preview when there
    is one, else the sample itself through the effect chain.

    Whatever changes while it plays is crossfaded, so that nothing clicks. getNextAudioBlock() never waits, allocates
    or frees. The public fields may be set from any thread; the other functions belong to the message thread.
*/
class BufferSource : public juce::AudioSource
{
public:
    std::atomic<bool> playing { false }, looping { false };
    std::atomic<bool> previewMode { false };
    std::atomic<int> position { 0 };            ///< In frames from the trim start.
    std::atomic<double> sampleRate { 44100.0 }; ///< At which the position moves.
    std::atomic<float> gain { 1.0f };
    std::atomic<float> fadeIn { 0.0f }, fadeOut { 1.0f }, trimStart { 0.0f }, trimEnd { 1.0f }; ///< See EditHandles.

    /** Each of these rewinds and drops the processed preview. Of more than two channels the first two are kept. */
    void loadMonoData (const std::vector<float>& samples, int rate);
    void loadBuffer (juce::AudioBuffer<float> audio, int rate);

    /** Heard while previewMode is on. A position beyond its end moves to its last frame. */
    void setProcessedPreviewBuffer (SharedAudio preview);

    /** The same with handles that are fractions of the new preview: no block has the one without the other. */
    void setProcessedPreviewBuffer (SharedAudio preview, const EditHandles& handles);

    /** Never null. */
    const SharedAudio& getBuffer() const noexcept { return buffer; }
    double getLoadedSampleRate() const noexcept { return loadedSampleRate; }

    /** Null when there is none. */
    const SharedAudio& getProcessedPreviewBuffer() const noexcept { return processedPreviewBuffer; }

    /** The preview while it is the one that plays, else the sample. */
    const SharedAudio& getHeardAudio() const noexcept { return previewMode && processedPreviewBuffer != nullptr ? processedPreviewBuffer : buffer; }

    /** Until the end of the trim range. */
    double getSecondsLeft() const noexcept { return (getRangeOf (getHeardAudio()).length - position) / loadedSampleRate; }

    /** The only way to the chain. Blocks that fall into the call stay dry, unless they come from the preview. */
    template <class Function>
    auto withChain (Function&& use)
    {
        const juce::ScopedLock lock (effectsProcessor.getLock());
        return use (effectsProcessor);
    }

    void prepareToPlay (int samplesPerBlockExpected, double newSampleRate) override;
    void releaseResources() override {}
    void getNextAudioBlock (const juce::AudioSourceChannelInfo& info) override;

private:
    /** All that decides what a position sounds like. */
    struct Take
    {
        SharedAudio audio;
        bool isProcessed = false;
        EditedRange range;
        float gain = 1.0f;

        float sampleAt (int channel, int frame) const noexcept;
    };

    static constexpr int crossfadeFrames = 256;

    void handOver (SharedAudio newBuffer, SharedAudio newPreview);

    EditedRange getRangeOf (const SharedAudio& audio) const noexcept;
    void followChanges (bool isContinuing) noexcept;
    int renderFrames (juce::AudioBuffer<float>& block, int& frame) noexcept;

    juce::CriticalSection bufferLock; ///< The audio thread only tries it, and else plays on with what it has.
    SharedAudio buffer = std::make_shared<const juce::AudioBuffer<float>>(), processedPreviewBuffer;
    std::vector<SharedAudio> retired; ///< Kept until the audio thread has let go, so that it is never the last owner.
    double loadedSampleRate = 44100.0;
    DynamicEffectsProcessor effectsProcessor;

    // The audio thread's own.
    Take current, outgoing;
    int crossfadeFramesLeft = 0;
    int expectedPosition = -1; ///< Where the last block ended; -1 after silence.
};

} // namespace kv4juce
