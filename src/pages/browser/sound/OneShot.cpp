#include "pages/browser/sound/OneShot.h"
#include "audio/MicroFade.h"
#include "audio/SampleVoices.h"

namespace kv5
{

static constexpr double stopRampSeconds = 0.005;

static juce::Range<int> playableFramesOf (const OneShot::Sound& sound)
{
    const auto isPlayable = SampleVoices::isPlayable (sound.buffer.get(), sound.sampleRate);
    return isPlayable ? sound.frames.getIntersectionWith ({ 0, sound.buffer->getNumSamples() }) : juce::Range<int>();
}

OneShot::OneShot (Sound soundToPlay) : sound (std::move (soundToPlay)), frames (playableFramesOf (sound))
{
    finished = frames.isEmpty();
}

OneShot::OneShot (std::unique_ptr<SampleStream> streamToPlay) : OneShot (std::move (streamToPlay), Sound())
{
}

OneShot::OneShot (std::unique_ptr<SampleStream> streamToPlay, Sound settings) : sound (std::move (settings)), stream (std::move (streamToPlay))
{
}

float OneShot::getProgress() const noexcept
{
    const auto length = getLength();
    return length > 0 ? (float) std::min (1.0, position / (double) length) : 0.0f;
}

void OneShot::prepareToPlay (int, double sampleRate)
{
    if (sampleRate > 0.0)
        deviceRate = sampleRate;
}

void OneShot::getNextAudioBlock (const juce::AudioSourceChannelInfo& info)
{
    info.clearActiveBufferRegion();
    const auto hasSounded = position > 0.0 || framesOfEarlierRounds > 0;

    if ((stopRequested && ! hasSounded) || (stream != nullptr && stream->isUnreadable()))
        finished = true;

    if (finished || getLength() == 0)
        return;

    const auto silentFrames = juce::jlimit (0, info.numSamples, framesUntilStart);
    framesUntilStart -= silentFrames;
    finished = ! render (*info.buffer, info.startSample + silentFrames, info.startSample + info.numSamples);

    if (stream != nullptr)
        stream->releaseFramesBefore (framesOfEarlierRounds + (juce::int64) position);
}

bool OneShot::render (juce::AudioBuffer<float>& output, int firstSample, int endSample) noexcept
{
    const auto& audio = stream != nullptr ? stream->getRing() : *sound.buffer;
    const auto length = getLength();
    const auto speed = (stream != nullptr ? stream->getSampleRate() : sound.sampleRate) / deviceRate;
    const auto numFramesReady = stream != nullptr ? stream->getNumFramesDecoded() : std::numeric_limits<juce::int64>::max();
    const auto indexOf = [this] (juce::int64 frame)
    {
        return (int) (stream != nullptr ? (framesOfEarlierRounds + frame) & SampleStream::ringMask : frames.getStart() + frame);
    };

    const float gains[] = { sound.gain * std::min (1.0f, 2.0f - 2.0f * sound.pan), sound.gain * std::min (1.0f, 2.0f * sound.pan) };
    const auto levelFall = stopRequested ? (float) (1.0 / (stopRampSeconds * deviceRate)) : 0.0f;
    const auto loops = looping.load();
    const auto fadeFrames = loops ? 0.0 : std::min ((double) length / 2.0, speed * microFadeFrames (deviceRate));
    auto framePosition = position.load();

    for (auto i = firstSample; i < endSample && framePosition < (double) length && level > 0.0f; ++i, level -= levelFall)
    {
        const auto frame = (juce::int64) framePosition;
        const auto nextFrame = std::min (frame + 1, length - 1);

        if (framesOfEarlierRounds + nextFrame >= numFramesReady)
            continue; // the disk is late: the sound goes on from here, and nothing of it is left out

        // Slices end in mid-wave, where the next hit begins.
        const auto framesLeft = (double) length - framePosition;
        const auto fade = framesLeft < fadeFrames ? (float) (framesLeft / fadeFrames) : 1.0f;

        for (int channel = 0; channel < std::min (2, output.getNumChannels()); ++channel)
        {
            const auto* samples = audio.getReadPointer (std::min (channel, audio.getNumChannels() - 1));
            const auto value = juce::jmap ((float) (framePosition - (double) frame), samples[indexOf (frame)], samples[indexOf (nextFrame)]);
            output.setSample (channel, i, value * gains[channel] * level * fade);
        }

        for (framePosition += speed; loops && framePosition >= (double) length; framePosition -= (double) length)
            framesOfEarlierRounds += length;
    }

    position = framePosition;
    return framePosition < (double) length && level > 0.0f;
}

} // namespace kv5
