#include "audio/SampleVoices.h"
#include "audio/MicroFade.h"

namespace kv5
{

static constexpr int maxLoggedWraps = 3; // in the whole process, so that short loops don't flood the log
static std::atomic<int> numLoggedWraps { 0 };

bool SampleVoices::isPlayable (const juce::AudioBuffer<float>* buffer, double sampleRate) noexcept
{
    return buffer != nullptr && buffer->getNumChannels() > 0 && buffer->getNumSamples() > 0
        && std::isfinite (sampleRate) && sampleRate > 0.0;
}

juce::Range<int> SampleVoices::Sound::getPlayedFrames() const noexcept
{
    const juce::Range<juce::int64> whole (0, buffer != nullptr ? buffer->getNumSamples() : 0);
    return { (int) whole.clipValue (frames.getStart()), (int) whole.clipValue (frames.getEnd()) };
}

void SampleVoices::setDeviceRate (double newRate)
{
    if (newRate > 0.0)
    {
        const std::lock_guard<std::mutex> scopedLock (lock);
        deviceRate = newRate;
    }

    stopAll();
}

//==============================================================================
void SampleVoices::start (const Sound& sound)
{
    if (! isPlayable (sound.buffer.get(), sound.sampleRate) || sound.getPlayedFrames().isEmpty())
        return;

    const std::lock_guard<std::mutex> scopedLock (lock);
    replaceVoice (allocateVoice(), std::make_unique<Voice> (sound, deviceRate));
}

void SampleVoices::stopAll()
{
    const std::lock_guard<std::mutex> scopedLock (lock);

    for (size_t i = 0; i < voices.size(); ++i)
        replaceVoice (i, nullptr);
}

bool SampleVoices::fadeOutAllBut (const juce::AudioBuffer<float>* buffer)
{
    const std::lock_guard<std::mutex> scopedLock (lock);
    bool isSounding = false;

    for (size_t i = 0; i < voices.size(); ++i)
    {
        if (isActive (i) && ! voices[i]->isFadingOut)
        {
            voices[i]->isFadingOut = voices[i]->sound.buffer.get() != buffer;
            isSounding |= ! voices[i]->isFadingOut;
        }
    }

    return isSounding;
}

bool SampleVoices::stopNote (int note, bool looping, bool oneShots)
{
    const auto isMeant = [=] (const Sound& sound)
    {
        return sound.note == note && ((looping && sound.looping) || (oneShots && (! sound.looping || sound.isSegment)));
    };

    const std::lock_guard<std::mutex> scopedLock (lock);
    bool anyStopped = false;

    for (size_t i = 0; i < voices.size(); ++i)
    {
        if (isActive (i) && ! voices[i]->isFadingOut && isMeant (voices[i]->sound))
        {
            voices[i]->isFadingOut = true;
            anyStopped = true;
        }
    }

    return anyStopped;
}

bool SampleVoices::isActive (size_t index) const noexcept
{
    return voices[index] != nullptr && ! voices[index]->hasEnded;
}

size_t SampleVoices::allocateVoice() const noexcept
{
    const auto progressOf = [this] (size_t index) { return std::pair (voices[index]->isFadingOut.load(), voices[index]->position.load()); };
    size_t furthest = 0;

    for (size_t i = 0; i < voices.size(); ++i)
    {
        if (! isActive (i))
            return i;

        if (progressOf (i) > progressOf (furthest))
            furthest = i;
    }

    return furthest;
}

void SampleVoices::replaceVoice (size_t index, std::unique_ptr<Voice> newVoice)
{
    playing[index] = newVoice.get();
    std::swap (voices[index], newVoice);

    if (newVoice != nullptr)
        retired.push_back ({ std::move (newVoice), blockCount });

    // A block that began after the pointer was replaced doesn't know the old voice.
    const auto isUnused = [now = blockCount.load()] (const RetiredVoice& old) { return old.blockCount % 2 == 0 || old.blockCount != now; };
    retired.erase (std::remove_if (retired.begin(), retired.end(), isUnused), retired.end());
}

//==============================================================================
void SampleVoices::render (const juce::AudioSourceChannelInfo& info) noexcept
{
    ++blockCount;
    const auto fadeFrames = microFadeFrames (deviceRate);

    for (const auto& pointer : playing)
    {
        auto* const voice = pointer.load();

        if (voice == nullptr || voice->hasEnded)
            continue;

        const auto hasWrapped = voice->render (info, fadeFrames);

        if (hasWrapped && numLoggedWraps < maxLoggedWraps && numLoggedWraps++ < maxLoggedWraps)
            realtimeLog.post ([] (const RealtimeLog::Numbers& n) { return "[MidiMapping] LOOP WRAP at sample " + juce::String ((int) n[0]); },
                              { (double) voice->frames.getLength() });
    }

    ++blockCount;
}

SampleVoices::Voice::Voice (const Sound& soundToPlay, double rateOfDevice)
    : sound (soundToPlay), frames (soundToPlay.getPlayedFrames()), speed (soundToPlay.sampleRate / rateOfDevice), position (soundToPlay.firstFrame)
{
}

/** True when a loop began again. */
bool SampleVoices::Voice::render (const juce::AudioSourceChannelInfo& info, int fadeFrames) noexcept
{
    const auto& buffer = *sound.buffer;
    const auto numFrames = frames.getLength();
    const auto* const left = buffer.getReadPointer (0, frames.getStart());
    const auto* const right = buffer.getReadPointer (std::min (1, buffer.getNumChannels() - 1), frames.getStart());
    auto* const leftOutput = info.buffer->getWritePointer (0, info.startSample);
    auto* const rightOutput = info.buffer->getNumChannels() > 1 ? info.buffer->getWritePointer (1, info.startSample) : nullptr;

    const auto fadesOut = isFadingOut.load();
    const auto edgeFrames = (int) (fadeFrames * speed); // as long on any device
    auto framePosition = position.load();
    bool hasWrapped = false;

    for (int i = 0; i < info.numSamples; ++i, framePosition += speed)
    {
        if ((framePosition >= numFrames && ! sound.looping) || (fadesOut && ++numFramesFadedOut >= fadeFrames))
        {
            hasEnded = true;
            break;
        }

        if (framePosition >= numFrames)
        {
            framePosition = std::fmod (framePosition, numFrames); // from 0 on, loops of different lengths would drift apart
            hasWrapped = true;
        }

        const auto frame = (int) framePosition;
        const auto next = std::min (frame + 1, numFrames - 1);
        const auto fraction = (float) (framePosition - frame);
        const auto gain = sound.gain * (sound.looping && ! sound.isSegment ? 1.0f : microFadeGain (framePosition, numFrames, edgeFrames))
                        * (fadesOut ? 1.0f - (float) numFramesFadedOut / (float) fadeFrames : 1.0f);

        leftOutput[i] += gain * (left[frame] + fraction * (left[next] - left[frame]));

        if (rightOutput != nullptr)
            rightOutput[i] += gain * (right[frame] + fraction * (right[next] - right[frame]));
    }

    position = framePosition;
    return hasWrapped;
}

} // namespace kv5
