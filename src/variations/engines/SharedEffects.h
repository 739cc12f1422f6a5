#pragma once

#include "core/TaggedLog.h"
#include "variations/engines/EngineSupport.h"

/** The effects that are the same in several engines. They work in place and keep length and channels. */
namespace kv5::engine
{

//==============================================================================
/** With samples of its own: the framework's copy of a buffer that refers to outside data refers to that data too. */
juce::AudioBuffer<float> copyOf (const juce::AudioBuffer<float>& source);

/** Replaces every sample x by shape (x), one channel after the other. */
template <typename Shape>
void shapeSamples (juce::AudioBuffer<float>& buffer, Shape&& shape)
{
    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        auto* samples = buffer.getWritePointer (channel);

        for (int i = 0; i < buffer.getNumSamples(); ++i)
            samples[i] = (float) shape (samples[i]);
    }
}

/** Multiplies the sample at start + i of every channel by gainAt (i). */
template <typename GainAt>
void applyGainCurve (juce::AudioBuffer<float>& buffer, int start, int numSamples, GainAt&& gainAt)
{
    auto* const* channels = buffer.getArrayOfWritePointers();

    for (int i = 0; i < numSamples; ++i)
    {
        const auto gain = (float) gainAt (i);

        for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
            channels[channel][start + i] *= gain;
    }
}

/** Mixes the dry sound back in. The amounts, one for each sample, say how much of the buffer's own sound stays. */
void blendWithDry (juce::AudioBuffer<float>& buffer, const juce::AudioBuffer<float>& dry, const std::vector<float>& amounts);

/** The same with one amount for all. */
void blendWithDry (juce::AudioBuffer<float>& buffer, const juce::AudioBuffer<float>& dry, float amount);

/** Rises from 0 at x = 0 to 1 at x = 1 without a corner, and stays there beyond. */
double raisedCosine (double x) noexcept;

/** Like interpolate(), but reaches the last sample. */
float interpolateToEnd (const float* samples, int numSamples, double position) noexcept;

//==============================================================================
void reverse (juce::AudioBuffer<float>& buffer) noexcept;

/** Leaves small signals as they are and bends large ones towards 1 / hardness. */
void softClip (juce::AudioBuffer<float>& buffer, float hardness);

/** Lowers the sample rate by this factor, without a filter. */
void holdSamples (juce::AudioBuffer<float>& buffer, int numHeld) noexcept;

enum class Carrier
{
    sine,
    cosine
};

void ringModulate (juce::AudioBuffer<float>& buffer, Carrier, double frequency, double sampleRate);

/** Lets the gain swing between 1 - depth and 1. */
void applyTremolo (juce::AudioBuffer<float>& buffer, double frequency, double depth, double sampleRate);

/** Multiplies the side signal of the first two channels by the width. Mono stays as it is. */
void scaleStereoWidth (juce::AudioBuffer<float>& buffer, double width) noexcept;

/** Plays everything from start on ever slower and softer, yet to its end. The braking sets in over the first numEased samples. */
void brakeTape (juce::AudioBuffer<float>& buffer, int start, double intensity, int numEased);

/** Cuts the buffer into equal slices and swaps random pairs of them. With `lastRunsOn` the last slice also fills
    what the division leaves over; without it those samples stay.
*/
void swapSlices (juce::AudioBuffer<float>& buffer, int numSlices, int numSwaps, bool lastRunsOn);

/** Raises the buffer's envelope, one level for each sample, to a power relative to its peak: above 1 it gets steeper. */
void bendEnvelope (juce::AudioBuffer<float>& buffer, const std::vector<float>& envelope, float attackExponent, float decayExponent);

/** The same with one exponent for the whole of it. */
void bendEnvelope (juce::AudioBuffer<float>& buffer, const std::vector<float>& envelope, float exponent);

/** Runs an effect that drops or mutes a part of the sound. When that part was the hit itself, as it is at the end of a
    reversed sound, the effect works from the other end instead.
*/
void keepingTheHit (juce::AudioBuffer<float>& buffer, const std::function<void()>& effect);

//==============================================================================
/** Where the largest absolute sample first occurs, searching one channel after the other. */
int indexOfPeak (const juce::AudioBuffer<float>& buffer) noexcept;

/** Scales a buffer that peaks above 0.95 or below 0.1 to the peak given for that case. Silence stays. */
void guardLevel (juce::AudioBuffer<float>& buffer, float peakWhenLoud, float peakWhenQuiet) noexcept;

/** Logs what a gain makes of a sound's levels. Up to `lowestRms` the crest factor is given as 0. */
void logGain (TaggedLog log, float gain, float peak, float rms, float lowestRms);

} // namespace kv5::engine
