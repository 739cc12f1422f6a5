#include "editor/effects/DelayReverb.h"

#include "editor/effects/EffectTools.h"

namespace kv4juce
{
namespace
{
constexpr float inaudible = 0.001f; // -60 dB: where tails end

constexpr double longestDelaySeconds = 4.0;
constexpr int mostRepeats = 32;

constexpr double longestReverbTailSeconds = 10.0;
constexpr double firstReflectionsSeconds = 0.04; // just over the engine's longest comb filter
constexpr int reverbTailBlockSize = 256;

void appendSilence (juce::AudioBuffer<float>& buffer, int numSamples)
{
    buffer.setSize (buffer.getNumChannels(), buffer.getNumSamples() + numSamples, true, true);
}

/** The echoes that ring out behind the sound. */
int countAudibleRepeats (float feedback, bool endsBeforeFirstEcho) noexcept
{
    if (feedback <= 0.0001f)
        return endsBeforeFirstEcho ? 1 : 0;

    return std::min ((int) std::ceil (std::log (inaudible) / std::log (feedback)), mostRepeats);
}
} // namespace

DelayProcessor::DelayProcessor()
    : TableEffect ("Delay", { { "delay_ms", 250.0f, 1.0f, 4000.0f },
                              { "feedback",   0.3f, 0.0f,   0.95f },
                              { "mix",        0.3f, 0.0f,    1.0f },
                              switchRule ("tempo_sync", true),
                              bpmRule,
                              noteDivisionRule (2),
                              switchRule ("extend_tail", true) })
{
}

void DelayProcessor::prepareEngine()
{
    line.setMaximumDelayInSamples ((int) (getSampleRate() * longestDelaySeconds));
    line.prepare (getSpec());
}

double DelayProcessor::getDelayInSamples() const noexcept
{
    const auto ms = isOn (tempoSync) ? computeDelayMsFromDivision ((int) get (noteDivision), get (bpm)) : (double) get (delayMs);
    return std::min (ms * getSampleRate() / 1000.0, (double) line.getMaximumDelayInSamples());
}

void DelayProcessor::render (juce::AudioBuffer<float>& buffer)
{
    if (! isPrepared())
        return;

    prepareForChannelsOf (buffer);

    const auto delayInSamples = getDelayInSamples();
    const auto feedbackGain = get (feedback), wetShare = get (mix);
    line.setDelay ((float) delayInSamples);

    if (isOn (extendTail) && ! hasFixedLength())
        appendSilence (buffer, (int) std::ceil (delayInSamples) * countAudibleRepeats (feedbackGain, buffer.getNumSamples() <= delayInSamples));

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        auto* samples = buffer.getWritePointer (channel);

        for (int i = 0; i < buffer.getNumSamples(); ++i)
        {
            const auto echo = line.popSample (channel);
            line.pushSample (channel, samples[i] + echo * feedbackGain);
            samples[i] = blend (samples[i], echo, wetShare);
        }
    }

    scaleDownIfHot (buffer);
}

//==============================================================================
ReverbProcessor::ReverbProcessor()
    : TableEffect ("Reverb", { { "room_size", 0.5f,  0.0f, 1.0f },
                               { "damping",   0.5f,  0.0f, 1.0f },
                               { "width",     1.0f,  0.0f, 1.0f },
                               { "wet_level", 0.33f, 0.0f, 1.0f },
                               { "dry_level", 0.4f,  0.0f, 1.0f } })
{
    updateReverbParams();
}

void ReverbProcessor::prepareEngine()
{
    // Setting the rate clears the room and ends the glide to the new levels.
    updateReverbParams();
    engine.setSampleRate (getSampleRate());
}

void ReverbProcessor::updateReverbParams()
{
    engine.setParameters ({ get (roomSize), get (damping), get (wetLevel), get (dryLevel), get (width), 0.0f });
}

void ReverbProcessor::render (juce::AudioBuffer<float>& buffer)
{
    const auto numSamples = buffer.getNumSamples();

    // Behind a very short sound the room is still silent: that is not yet the end of the tail.
    const auto samplesToReflections = juce::roundToInt (firstReflectionsSeconds * getSampleRate()) - numSamples;
    const auto awaitsReflections = samplesToReflections > 0 && buffer.getMagnitude (0, numSamples) >= inaudible;

    runEngine (buffer, 0, numSamples);

    if (get (wetLevel) > 0.0f && ! hasFixedLength())
        appendTail (buffer, awaitsReflections && buffer.getNumChannels() <= 2 ? samplesToReflections : 0);

    scaleDownIfHot (buffer);
}

void ReverbProcessor::runEngine (juce::AudioBuffer<float>& buffer, int start, int numSamples) noexcept
{
    if (buffer.getNumChannels() == 1)
        engine.processMono (buffer.getWritePointer (0, start), numSamples);
    else if (buffer.getNumChannels() == 2)
        engine.processStereo (buffer.getWritePointer (0, start), buffer.getWritePointer (1, start), numSamples);
}

void ReverbProcessor::appendTail (juce::AudioBuffer<float>& buffer, int shortestTail)
{
    const auto longestTail = juce::roundToInt (getSampleRate() * longestReverbTailSeconds);
    juce::AudioBuffer<float> tail (buffer.getNumChannels(), longestTail + reverbTailBlockSize);
    int tailLength = 0;

    for (auto isRinging = true; isRinging && tailLength < longestTail; tailLength += reverbTailBlockSize)
    {
        tail.clear (tailLength, reverbTailBlockSize);
        runEngine (tail, tailLength, reverbTailBlockSize);
        isRinging = tailLength < shortestTail || tail.getMagnitude (tailLength, reverbTailBlockSize) >= inaudible;
    }

    const auto end = buffer.getNumSamples();
    appendSilence (buffer, tailLength);

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
        buffer.copyFrom (channel, end, tail, channel, 0, tailLength);
}

} // namespace kv4juce
