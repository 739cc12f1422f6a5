#include "audio/BufferAudioSource.h"

namespace kv5
{

void BufferAudioSource::getNextAudioBlock (const juce::AudioSourceChannelInfo& info)
{
    info.clearActiveBufferRegion();

    if (! playing || ! loaded)
        return;

    const std::unique_lock attempt (lock, std::try_to_lock);

    if (! attempt.owns_lock() || buffer.getNumSamples() == 0 || buffer.getNumChannels() == 0)
        return;

    const auto numFrames = buffer.getNumSamples();
    const auto wrapped = [numFrames, loops = looping.load()] (int frame) { return loops && frame >= numFrames ? 0 : frame; };
    auto startPosition = position.load();
    auto frame = wrapped (std::max (0, startPosition));

    for (int done = 0; done < info.numSamples && frame < numFrames;)
    {
        const auto count = std::min (numFrames - frame, info.numSamples - done);

        for (int channel = 0; channel < info.buffer->getNumChannels(); ++channel)
            info.buffer->copyFrom (channel, info.startSample + done, buffer, std::min (channel, buffer.getNumChannels() - 1), frame, count);

        done += count;
        frame = wrapped (frame + count);
    }

    // A position that the owner has set in the meantime holds.
    if (position.compare_exchange_strong (startPosition, frame) && frame >= numFrames)
        playing = false;
}

} // namespace kv5
