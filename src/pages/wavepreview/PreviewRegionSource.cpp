#include "pages/wavepreview/PreviewRegionSource.h"

#include "audio/MicroFade.h"

namespace kv5
{

void PreviewRegionSource::play (juce::Range<double> seconds, bool shouldLoop) noexcept
{
    const auto frames = audio->toFrames (seconds);
    startFrame = frames.getStart();
    endFrame = frames.getEnd();
    looping = shouldLoop;
}

void PreviewRegionSource::prepareToPlay (int, double deviceRate)
{
    framesPerOutputFrame = audio->getSampleRate() / deviceRate;
    position = startFrame;
}

void PreviewRegionSource::getNextAudioBlock (const juce::AudioSourceChannelInfo& info)
{
    info.clearActiveBufferRegion();

    const int start = startFrame, end = endFrame;

    if (start >= end)
        return;

    const auto& source = audio->getBuffer();
    const auto fadeFrames = microFadeFrames (audio->getSampleRate());

    for (int i = 0; i < info.numSamples; ++i, position += framesPerOutputFrame)
    {
        if (position >= end)
        {
            if (! looping)
                return;

            position = start + std::fmod (position - end, end - start);
        }

        const auto frame = (int) position, nextFrame = std::min (frame + 1, end - 1);
        const auto fraction = (float) (position - frame);

        // Only the end is faded: at the start stands the attack that the user wants to judge.
        const auto gain = end - position < fadeFrames ? (float) ((end - position) / fadeFrames) : 1.0f;

        for (int channel = 0; channel < info.buffer->getNumChannels(); ++channel)
        {
            const auto* samples = source.getReadPointer (std::min (channel, source.getNumChannels() - 1));
            info.buffer->setSample (channel, info.startSample + i, gain * juce::jmap (fraction, samples[frame], samples[nextFrame]));
        }
    }
}

} // namespace kv5
