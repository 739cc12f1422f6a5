#include "audio/SModeTransport.h"

namespace kv5
{

void SModeTransport::start (double startPosition)
{
    const juce::SpinLock::ScopedLockType scopedLock (lock);
    position = std::isfinite (startPosition) ? std::max (0.0, startPosition) : 0.0;
    endReached = false;
    running = true;
}

void SModeTransport::stop()
{
    const juce::SpinLock::ScopedLockType scopedLock (lock);
    running = false;
}

void SModeTransport::reset()
{
    const juce::SpinLock::ScopedLockType scopedLock (lock);
    running = false;
    position = 0.0;
}

/** Adds one stem from a position on, as far as it reaches. */
static void addStem (const StemData& stem, double start, double ratio, const juce::AudioSourceChannelInfo& info) noexcept
{
    const auto numFrames = stem.audio.getNumSamples();
    const auto lastChannel = stem.audio.getNumChannels() - 1;

    for (int channel = 0; channel < std::min (2, info.buffer->getNumChannels()); ++channel)
    {
        const auto* const source = stem.audio.getReadPointer (std::min (channel, lastChannel));
        auto* const output = info.buffer->getWritePointer (channel, info.startSample);

        for (int i = 0; i < info.numSamples; ++i)
        {
            const auto frame = start + ratio * i;

            if (frame >= numFrames)
                break;

            output[i] += stem.volume * source[(int) frame];
        }
    }
}

void SModeTransport::render (const SModeSegmentModel& model, const juce::AudioSourceChannelInfo& info, double deviceRate, bool loops) noexcept
{
    const juce::SpinLock::ScopedTryLockType scopedLock (lock);

    if (! scopedLock.isLocked() || ! running || ! (model.sampleRate > 0.0))
        return;

    const auto ratio = model.sampleRate / deviceRate;
    const double start = position;
    int longestStem = 0;

    for (int i = 0; i < (int) model.stems.size(); ++i)
    {
        const auto& stem = model.stems[(size_t) i];

        if (! model.isStemAudible (i) || stem.audio.getNumSamples() == 0 || stem.audio.getNumChannels() == 0)
            continue;

        longestStem = std::max (longestStem, stem.audio.getNumSamples());
        addStem (stem, start, ratio, info);
    }

    const auto end = start + ratio * info.numSamples;

    if (end < longestStem)
    {
        position = end;
    }
    else if (loops)
    {
        position = longestStem > 0 ? std::fmod (end, longestStem) : 0.0;
    }
    else
    {
        endReached = true; // before the flag whose fall tells the message thread to look
        running = false;
    }
}

} // namespace kv5
