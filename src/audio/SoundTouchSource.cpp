#include "audio/SoundTouchSource.h"

#include "audio/AudioFileIO.h"

namespace kv5
{

static constexpr int numChannels = 2;
static constexpr double fadeSeconds = 0.005;
static constexpr double highestRate = 192000.0; // the library throws above

SoundTouchSource::SoundTouchSource (juce::AudioSource* sourceToStretch, bool deleteSourceWhenDeleted)
    : source (sourceToStretch, deleteSourceWhenDeleted)
{
    setUpForDrums (soundTouch, numChannels, 48000.0);
}

void SoundTouchSource::setUpForDrums (soundtouch::SoundTouch& stretcher, int channels, double sampleRate)
{
    stretcher.setChannels ((unsigned int) channels);
    stretcher.setSampleRate ((unsigned int) std::min (sampleRate, highestRate));

    // Short sequences keep drum hits crisp.
    stretcher.setSetting (SETTING_USE_QUICKSEEK, 1);
    stretcher.setSetting (SETTING_SEQUENCE_MS, 40);
    stretcher.setSetting (SETTING_SEEKWINDOW_MS, 20);
    stretcher.setSetting (SETTING_OVERLAP_MS, 8);
}

void SoundTouchSource::prepareToPlay (int samplesPerBlockExpected, double sampleRate)
{
    juce::Logger::writeToLog ("[SoundTouchSource] prepareToPlay called - sampleRate: " + juce::String (sampleRate) + " Hz");

    soundTouch.setSampleRate ((unsigned int) std::min (sampleRate, highestRate));
    fadeFrames = juce::jlimit (1, pullFrames, (int) (sampleRate * fadeSeconds));

    if (source != nullptr)
        source->prepareToPlay (samplesPerBlockExpected, sampleRate);

    pullBuffer.setSize (numChannels, pullFrames);
    interleavedInput.resize (numChannels * pullFrames);
    interleavedOutput.resize ((size_t) (numChannels * std::max (pullFrames, samplesPerBlockExpected)));
    growQueues();
}

/** Fills the library's queues beyond what playback needs, so that they need not grow in the callback. */
void SoundTouchSource::growQueues()
{
    const std::vector<float> silence (numChannels * 8 * pullFrames);

    for (const float semitones : { -12.0f, 12.0f }) // the order of its stages depends on the direction
    {
        soundTouch.setTempo (0.5);
        soundTouch.setPitchSemiTones (semitones);
        soundTouch.putSamples (silence.data(), (unsigned int) silence.size() / numChannels);
    }

    dropQueue();
}

void SoundTouchSource::releaseResources()
{
    if (source != nullptr)
        source->releaseResources();

    pullBuffer.setSize (0, 0);
    interleavedInput = {};
    interleavedOutput = {};
    dropQueue();
}

void SoundTouchSource::dropQueue()
{
    soundTouch.clear();
    isQueueEmpty = true;
    fadeOutFramesLeft = 0;
    applyTempoAndPitch();
}

/** Begins to fade out instead where the pitch has to wait for that. */
void SoundTouchSource::applyTempoAndPitch()
{
    const float semitones = pitchSemiTones;
    const auto direction = (semitones > 0.0f) - (semitones < 0.0f);
    soundTouch.setTempo (tempo);

    if (isQueueEmpty || direction == pitchDirection)
    {
        soundTouch.setPitchSemiTones (semitones);
        pitchDirection = direction;
    }
    else if (fadeOutFramesLeft == 0)
    {
        fadeOutFramesLeft = fadeFrames;
    }
}

void SoundTouchSource::getNextAudioBlock (const juce::AudioSourceChannelInfo& info)
{
    if (source == nullptr)
    {
        info.clearActiveBufferRegion();
        return;
    }

    applyTempoAndPitch();

    for (int written = 0; written < info.numSamples;)
    {
        const auto numReady = (int) soundTouch.numSamples();

        if (numReady == 0)
        {
            pullFromSource();
            continue;
        }

        const auto numFrames = std::min ({ numReady, info.numSamples - written, fadeOutFramesLeft > 0 ? fadeOutFramesLeft : numReady });
        writeStretched (info, written, numFrames);
        written += numFrames;
    }
}

void SoundTouchSource::pullFromSource()
{
    pullBuffer.setSize (numChannels, pullFrames, false, false, true); // empty after releaseResources
    interleavedInput.resize (numChannels * pullFrames);

    pullBuffer.clear();
    source->getNextAudioBlock (juce::AudioSourceChannelInfo (pullBuffer));
    silenceNonFiniteSamples (pullBuffer);

    // Before the library, whose output begins with some silence that a fade would be lost in.
    if (std::exchange (fadesIn, false))
        pullBuffer.applyGainRamp (0, fadeFrames, 0.0f, 1.0f);

    for (int channel = 0; channel < numChannels; ++channel)
        for (int i = 0; i < pullFrames; ++i)
            interleavedInput[(size_t) (numChannels * i + channel)] = pullBuffer.getSample (channel, i);

    soundTouch.putSamples (interleavedInput.data(), pullFrames);
    isQueueEmpty = false;
}

/** Takes the frames just received further down, and starts anew once they have reached silence. */
void SoundTouchSource::fadeOut (int numFrames)
{
    for (int i = 0; i < numFrames; ++i)
        juce::FloatVectorOperations::multiply (&interleavedOutput[(size_t) (numChannels * i)],
                                               (float) --fadeOutFramesLeft / (float) fadeFrames, numChannels);

    if (fadeOutFramesLeft == 0)
    {
        dropQueue();
        fadesIn = true;
    }
}

void SoundTouchSource::writeStretched (const juce::AudioSourceChannelInfo& info, int offset, int numFrames)
{
    interleavedOutput.resize (std::max (interleavedOutput.size(), (size_t) (numChannels * numFrames)));
    soundTouch.receiveSamples (interleavedOutput.data(), (unsigned int) numFrames);

    if (fadeOutFramesLeft > 0)
        fadeOut (numFrames);

    const auto isStereo = info.buffer->getNumChannels() >= 2;
    auto* const left = info.buffer->getWritePointer (0, info.startSample + offset);
    auto* const right = isStereo ? info.buffer->getWritePointer (1, info.startSample + offset) : nullptr;

    for (int i = 0; i < numFrames; ++i)
    {
        const auto* const frame = &interleavedOutput[(size_t) (numChannels * i)];
        left[i] = isStereo ? frame[0] : 0.5f * (frame[0] + frame[1]);

        if (isStereo)
            right[i] = frame[1];
    }
}

} // namespace kv5
