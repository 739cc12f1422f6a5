#pragma once

#include "core/Juce.h"

namespace kv5::engine
{

/** Passes every sample i of the buffer to mix (sample, tap), with the dry sample that lies delayAt (i) before it.
    A negative delay reads ahead. Samples whose tap lies outside the sound are left out.
*/
template <typename DelayAt, typename Mix>
void mixMovingTap (juce::AudioBuffer<float>& buffer, const juce::AudioBuffer<float>& dry, DelayAt&& delayAt, Mix&& mix)
{
    const auto* const* from = dry.getArrayOfReadPointers();
    auto* const* to = buffer.getArrayOfWritePointers();

    for (int i = 0; i < buffer.getNumSamples(); ++i)
        if (const int tap = i - delayAt (i); juce::isPositiveAndBelow (tap, dry.getNumSamples()))
            for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
                to[channel][i] = mix (to[channel][i], from[channel][tap]);
}

/** A slow sine, by the index of the sample. */
struct Lfo
{
    double hz, sampleRate, phase = 0.0;

    double operator() (int i) const noexcept { return std::sin (juce::MathConstants<double>::twoPi * hz * i / sampleRate + phase); }
};

} // namespace kv5::engine
