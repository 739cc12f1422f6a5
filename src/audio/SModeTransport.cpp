#include "audio/SModeTransport.h"
#include "audio/MicroFade.h"

namespace kv5
{

void SModeTransport::start (double startPosition)
{
    const juce::SpinLock::ScopedLockType scopedLock (lock);
    position = std::isfinite (startPosition) ? std::round (std::max (0.0, startPosition)) : 0.0; // between two frames all highs would be softer
    endReached = fadesOut = false;
    running = true;
}

void SModeTransport::stop()
{
    const juce::SpinLock::ScopedLockType scopedLock (lock);
    fadesOut = running.exchange (false);
}

void SModeTransport::reset()
{
    const juce::SpinLock::ScopedLockType scopedLock (lock);
    running = fadesOut = false;
    position = 0.0;
}

/** Adds one stem from a position on, as far as it reaches. */
static void addStem (const StemData& stem, double start, double ratio, const juce::AudioSourceChannelInfo& info) noexcept
{
    const auto numFrames = stem.audio->getNumSamples();
    const auto lastChannel = stem.audio->getNumChannels() - 1;

    for (int channel = 0; channel < std::min (2, info.buffer->getNumChannels()); ++channel)
    {
        const auto* const source = stem.audio->getReadPointer (std::min (channel, lastChannel));
        auto* const output = info.buffer->getWritePointer (channel, info.startSample);

        for (int i = 0; i < info.numSamples; ++i)
        {
            const auto framePosition = start + ratio * i;

            if (framePosition >= numFrames)
                break;

            const auto frame = (int) framePosition, next = std::min (frame + 1, numFrames - 1);
            output[i] += stem.volume * juce::jmap ((float) (framePosition - frame), source[frame], source[next]);
        }
    }
}

/** 0 for a stem that can't be heard. */
static int audibleFrames (const SModeSegmentModel& model, int stemIndex) noexcept
{
    const auto& audio = *model.stems[(size_t) stemIndex].audio;
    return model.isStemAudible (stemIndex) && audio.getNumChannels() > 0 ? audio.getNumSamples() : 0;
}

void SModeTransport::render (const SModeSegmentModel& model, const juce::AudioSourceChannelInfo& info, double deviceRate, bool loops) noexcept
{
    const juce::SpinLock::ScopedTryLockType scopedLock (lock);

    if (! scopedLock.isLocked() || ! isSounding() || ! (model.sampleRate > 0.0))
        return;

    const auto ratio = model.sampleRate / deviceRate;
    const auto numStems = (int) model.stems.size();
    int longestStem = 0;

    for (int i = 0; i < numStems; ++i)
        longestStem = std::max (longestStem, audibleFrames (model, i));

    if (longestStem == 0) // the song goes on in silence until a stem is heard again
        for (const auto& stem : model.stems)
            longestStem = std::max (longestStem, stem.audio->getNumSamples());

    const auto wrap = [&] (double frame) { return ! loops ? frame : longestStem > 0 ? std::fmod (frame, longestStem) : 0.0; };
    auto next = wrap (position);

    for (int done = 0; done < info.numSamples && next < longestStem;)
    {
        const auto numSamples = (int) std::min (std::ceil ((longestStem - next) / ratio), (double) (info.numSamples - done));

        for (int i = 0; i < numStems; ++i)
            if (audibleFrames (model, i) > 0)
                addStem (model.stems[(size_t) i], next, ratio, { info.buffer, info.startSample + done, numSamples });

        done += numSamples;
        next = wrap (next + ratio * numSamples);
    }

    if (! running)
    {
        fadesOut = false;
        fadeToSilence (info, microFadeFrames (deviceRate));
    }
    else if (loops || next < longestStem)
    {
        position = next;
    }
    else
    {
        endReached = true; // before the flag whose fall tells the message thread to look
        running = false;
    }
}

} // namespace kv5
