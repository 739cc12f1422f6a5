#include "editor/BufferSource.h"

namespace kv4juce
{

static constexpr int maxChannels = 2;

void BufferSource::loadMonoData (const std::vector<float>& samples, int rate)
{
    juce::AudioBuffer<float> audio (maxChannels, (int) samples.size());

    for (int channel = 0; channel < maxChannels; ++channel)
        std::copy (samples.begin(), samples.end(), audio.getWritePointer (channel));

    loadBuffer (std::move (audio), rate);
}

void BufferSource::loadBuffer (juce::AudioBuffer<float> audio, int rate)
{
    audio.setSize (juce::jlimit (1, maxChannels, audio.getNumChannels()), audio.getNumSamples(), true, true);
    handOver (std::make_shared<const juce::AudioBuffer<float>> (std::move (audio)), nullptr);
    sampleRate = loadedSampleRate = rate;
    position = 0;
}

void BufferSource::setProcessedPreviewBuffer (SharedAudio preview)
{
    const auto length = preview != nullptr && preview->getNumChannels() > 0 ? preview->getNumSamples() : 0;
    handOver (buffer, length > 0 ? std::move (preview) : nullptr);

    if (position >= length)
        position = std::max (0, length - 1);
}

void BufferSource::setProcessedPreviewBuffer (SharedAudio preview, const EditHandles& handles)
{
    const juce::ScopedLock lock (bufferLock);

    setProcessedPreviewBuffer (std::move (preview));
    fadeIn = handles.fadeIn;
    fadeOut = handles.fadeOut;
    trimStart = handles.trimStart;
    trimEnd = handles.trimEnd;
}

void BufferSource::handOver (SharedAudio newBuffer, SharedAudio newPreview)
{
    {
        const juce::ScopedLock lock (bufferLock);
        buffer.swap (newBuffer);
        processedPreviewBuffer.swap (newPreview);
    }

    for (auto* old : { &newBuffer, &newPreview })
        if (auto audio = std::move (*old); audio != nullptr && std::find (retired.begin(), retired.end(), audio) == retired.end())
            retired.push_back (std::move (audio));

    retired.erase (std::remove_if (retired.begin(), retired.end(), [] (const auto& audio) { return audio.use_count() == 1; }), retired.end());
}

//==============================================================================
void BufferSource::prepareToPlay (int samplesPerBlockExpected, double newSampleRate)
{
    sampleRate = newSampleRate;
    position = 0;
    effectsProcessor.prepare ({ newSampleRate, (juce::uint32) std::max (1, samplesPerBlockExpected), maxChannels });
}

void BufferSource::getNextAudioBlock (const juce::AudioSourceChannelInfo& info)
{
    info.clearActiveBufferRegion();

    if (! playing)
    {
        current = outgoing = {};
        expectedPosition = -1;
        return;
    }

    auto firstFrame = position.load();
    followChanges (firstFrame == expectedPosition);

    if (current.range.length == 0)
        return;

    juce::AudioBuffer<float> block (info.buffer->getArrayOfWritePointers(), std::min (maxChannels, info.buffer->getNumChannels()), info.startSample, info.numSamples);
    auto frame = std::max (0, firstFrame);
    const auto hasEnded = renderFrames (block, frame) < info.numSamples;
    expectedPosition = frame;

    // A rewind during this block wins.
    if (position.compare_exchange_strong (firstFrame, frame) && hasEnded)
        playing = false;

    if (! current.isProcessed)
        effectsProcessor.processLive (block);
}

EditedRange BufferSource::getRangeOf (const SharedAudio& audio) const noexcept
{
    return { { fadeIn, fadeOut, trimStart, trimEnd }, audio != nullptr ? audio->getNumSamples() : 0 };
}

void BufferSource::followChanges (bool isContinuing) noexcept
{
    if (isContinuing && crossfadeFramesLeft > 0)
        return;

    auto next = current;

    if (const juce::ScopedTryLock lock (bufferLock); lock.isLocked())
    {
        next.audio = getHeardAudio();
        next.isProcessed = next.audio == processedPreviewBuffer;
        next.range = getRangeOf (next.audio);
    }

    next.gain = gain;

    const auto hasChanged = next.audio != current.audio || ! (next.range == current.range) || std::abs (next.gain - current.gain) > 0.0f;
    crossfadeFramesLeft = isContinuing && hasChanged ? crossfadeFrames : 0;
    outgoing = std::exchange (current, std::move (next));
}

float BufferSource::Take::sampleAt (int channel, int frame) const noexcept
{
    if (frame >= range.length)
        return 0.0f;

    return gain * range.finish (audio->getSample (std::min (channel, audio->getNumChannels() - 1), range.start + frame), frame);
}

/** Returns how many frames there were to play. */
int BufferSource::renderFrames (juce::AudioBuffer<float>& block, int& frame) noexcept
{
    auto* const* output = block.getArrayOfWritePointers();

    for (int i = 0; i < block.getNumSamples(); ++i, ++frame)
    {
        if (frame >= current.range.length)
        {
            if (! looping)
                return i;

            frame = 0;
        }

        for (int channel = 0; channel < block.getNumChannels(); ++channel)
        {
            const auto sample = current.sampleAt (channel, frame);
            output[channel][i] = crossfadeFramesLeft > 0 ? juce::jmap ((float) crossfadeFramesLeft / crossfadeFrames, sample, outgoing.sampleAt (channel, frame)) : sample;
        }

        crossfadeFramesLeft = std::max (0, crossfadeFramesLeft - 1);
    }

    return block.getNumSamples();
}

} // namespace kv4juce
