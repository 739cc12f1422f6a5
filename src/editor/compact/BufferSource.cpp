#include "editor/compact/BufferSource.h"

#include "editor/compact/ChannelVectors.h"

namespace kv5
{

namespace
{
float toFraction (float value) noexcept
{
    return value > 0.0f ? std::min (value, 1.0f) : 0.0f;
}
} // namespace

void BufferSource::loadMonoData (const std::vector<float>& samples, int rate)
{
    loadStereoData ({ samples }, rate);
}

void BufferSource::loadStereoData (const std::vector<std::vector<float>>& channels, int rate)
{
    if (! channels.empty())
        setAudioBuffer (bufferFromChannels (channels), rate);
}

void BufferSource::setAudioBuffer (const juce::AudioBuffer<float>& buffer, double rate)
{
    juce::AudioBuffer<float> loaded, processed;
    loaded.makeCopyOf (buffer);
    processed.makeCopyOf (buffer);

    const juce::SpinLock::ScopedLockType lock (buffersLock);
    std::swap (loadedBuffer, loaded);
    std::swap (processedBuffer, processed);
    numLoadedSamples = loadedBuffer.getNumSamples();
    sampleRate = rate;
    position = 0;
}

void BufferSource::setProcessedBuffer (juce::AudioBuffer<float> buffer)
{
    const juce::SpinLock::ScopedLockType lock (buffersLock);
    std::swap (processedBuffer, buffer);
}

void BufferSource::clearAudio()
{
    playing = false;
    setAudioBuffer ({}, sampleRate);
}

void BufferSource::setSelection (double startSeconds, double endSeconds)
{
    selection = juce::Range<int>::between (toSamples (startSeconds), toSamples (endSeconds));
}

void BufferSource::setFadeIn (float fraction) noexcept { fadeIn = toFraction (fraction); }
void BufferSource::setFadeOut (float fraction) noexcept { fadeOut = toFraction (fraction); }
void BufferSource::setTrimStart (float fraction) noexcept { trimStart = toFraction (fraction); }
void BufferSource::setTrimEnd (float fraction) noexcept { trimEnd = toFraction (fraction); }

int BufferSource::toSamples (double seconds) const noexcept
{
    return seconds > 0.0 ? (int) std::min (seconds * sampleRate, (double) std::numeric_limits<int>::max()) : 0;
}

juce::Range<int> BufferSource::getTrimRange (int numSamples) const noexcept
{
    // A float rounds the length of a long sample, also upwards.
    const auto indexAt = [=] (float fraction) { return std::min (numSamples, (int) ((float) numSamples * fraction)); };
    return { indexAt (trimStart), indexAt (trimEnd) };
}

bool BufferSource::isInTrimRange (int index) const noexcept
{
    return getTrimRange (numLoadedSamples).contains (index);
}

float BufferSource::calculateFadeGain (int positionInRange, int length) const noexcept
{
    const float in = fadeIn, out = fadeOut;
    const auto at = (float) positionInRange, fadeInLength = in * (float) length, fadeOutLength = (1.0f - out) * (float) length;
    const auto remaining = (float) length - at;

    const auto rising = in > 0.001f && at < fadeInLength ? at / fadeInLength : 1.0f;
    const auto falling = out < 0.999f && remaining < fadeOutLength ? remaining / fadeOutLength : 1.0f;
    return rising * falling;
}

void BufferSource::prepareToPlay (int, double rate)
{
    sampleRate = rate;
    position = 0;
}

void BufferSource::getNextAudioBlock (const juce::AudioSourceChannelInfo& block)
{
    block.clearActiveBufferRegion();

    {
        const juce::SpinLock::ScopedTryLockType lock (buffersLock);

        if (! lock.isLocked() || ! playing)
            return;

        const auto& source = useProcessed ? processedBuffer : loadedBuffer;

        if (source.getNumSamples() == 0 || source.getNumChannels() == 0)
            return;

        render (source, block);
    }

    if (onPositionChanged)
        onPositionChanged (getPosition());
}

void BufferSource::render (const juce::AudioBuffer<float>& source, const juce::AudioSourceChannelInfo& block) noexcept
{
    const auto range = getTrimRange (source.getNumSamples()), audible = getTrimRange (numLoadedSamples);
    const auto gain = juce::Decibels::decibelsToGain (gainDb.load());
    const auto numOutputs = std::min (2, block.buffer->getNumChannels());
    auto positionBefore = position.load();
    auto at = positionBefore;

    for (int i = 0; i < block.numSamples; ++i, ++at)
    {
        if (at >= range.getLength())
        {
            if (! looping || range.isEmpty())
            {
                playing = false;
                break;
            }

            at = 0;
        }

        const auto index = range.getStart() + at;
        const auto level = audible.contains (index) ? gain * calculateFadeGain (at, range.getLength()) : 0.0f;

        for (int output = 0; output < numOutputs; ++output)
            block.buffer->setSample (output, block.startSample + i, level * source.getSample (std::min (output, source.getNumChannels() - 1), index));
    }

    position.compare_exchange_strong (positionBefore, at); // a jump asked for meanwhile holds
}

} // namespace kv5
