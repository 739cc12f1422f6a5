#include "audio/SoundTouchSource.h"

#include "audio/AudioFileIO.h"

namespace kv5
{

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

    numPulled = 0;
    fadeInFramesLeft = 0;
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

    dropQueue();
}

void SoundTouchSource::dropQueue()
{
    soundTouch.clear();
    numRead = juce::jlimit (numPulled - historyFrames, numPulled, (juce::int64) numHeard);
    numHeard = (double) numRead;
    isRouteInUse = false;
    fadeOutFramesLeft = 0;
    applyTempoAndPitch();
}

/** Begins to fade out instead where they need another route. */
void SoundTouchSource::applyTempoAndPitch()
{
    const float ratio = tempo, semitones = pitchSemiTones;
    const auto wanted = semitones < 0.0f ? Route::pitchedDown
                      : semitones > 0.0f ? Route::pitchedUp
                      : ratio == 1.0f    ? Route::direct
                                         : Route::unpitched;

    if (! isRouteInUse || wanted == route)
    {
        soundTouch.setTempo (ratio);
        soundTouch.setPitchSemiTones (semitones);
        route = wanted;
        routeTempo = ratio;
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
        const auto numReady = route == Route::direct ? pullFrames : std::min (pullFrames, (int) soundTouch.numSamples());

        if (numReady == 0)
        {
            feedLibrary();
            continue;
        }

        const auto numFrames = std::min ({ numReady, info.numSamples - written, fadeOutFramesLeft > 0 ? fadeOutFramesLeft : numReady });
        writeOutput (info, written, numFrames);
        written += numFrames;
    }
}

void SoundTouchSource::pullFromSource()
{
    juce::AudioBuffer<float> block (history.getArrayOfWritePointers(), numChannels, (int) (numPulled % historyFrames), pullFrames);
    block.clear();
    source->getNextAudioBlock (juce::AudioSourceChannelInfo (block));
    silenceNonFiniteSamples (block);
    numPulled += pullFrames;
}

/** Into `interleaved`. Fades in here, before the library, whose output begins with some silence that a fade would be lost in. */
void SoundTouchSource::readSource (int numFrames)
{
    isRouteInUse = true;

    for (int i = 0; i < numFrames; ++i, ++numRead)
    {
        if (numRead == numPulled)
            pullFromSource();

        const auto gain = fadeInFramesLeft > 0 ? 1.0f - (float) fadeInFramesLeft-- / (float) fadeFrames : 1.0f;

        for (int channel = 0; channel < numChannels; ++channel)
            interleaved[(size_t) (numChannels * i + channel)] = gain * history.getSample (channel, (int) (numRead % historyFrames));
    }
}

void SoundTouchSource::feedLibrary()
{
    readSource (pullFrames);
    soundTouch.putSamples (interleaved.data(), pullFrames);
}

/** Takes the frames just received further down, and starts anew once they have reached silence. */
void SoundTouchSource::fadeOut (int numFrames)
{
    for (int i = 0; i < numFrames; ++i)
        juce::FloatVectorOperations::multiply (&interleaved[(size_t) (numChannels * i)],
                                               (float) --fadeOutFramesLeft / (float) fadeFrames, numChannels);

    if (fadeOutFramesLeft == 0)
    {
        dropQueue();
        fadeInFramesLeft = fadeFrames;
    }
}

void SoundTouchSource::writeOutput (const juce::AudioSourceChannelInfo& info, int offset, int numFrames)
{
    if (route == Route::direct)
        readSource (numFrames);
    else
        soundTouch.receiveSamples (interleaved.data(), (unsigned int) numFrames);

    numHeard += (double) routeTempo * numFrames;

    if (fadeOutFramesLeft > 0)
        fadeOut (numFrames);

    const auto isStereo = info.buffer->getNumChannels() >= 2;
    auto* const left = info.buffer->getWritePointer (0, info.startSample + offset);
    auto* const right = isStereo ? info.buffer->getWritePointer (1, info.startSample + offset) : nullptr;

    for (int i = 0; i < numFrames; ++i)
    {
        const auto* const frame = &interleaved[(size_t) (numChannels * i)];
        left[i] = isStereo ? frame[0] : 0.5f * (frame[0] + frame[1]);

        if (isStereo)
            right[i] = frame[1];
    }
}

} // namespace kv5
