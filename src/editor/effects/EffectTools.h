#pragma once

#include "editor/effects/TableEffect.h"

// The small things that several effects do alike.

namespace kv4juce
{

constexpr ParameterRule switchRule (const char* id, bool isOn)
{
    return { id, isOn ? 1.0f : 0.0f, 0.0f, 1.0f, ParameterRule::onFromHalf };
}

constexpr ParameterRule bpmRule { "bpm", 120.0f, 1.0f, 300.0f };

constexpr ParameterRule noteDivisionRule (int initialIndex)
{
    return { "note_division_index", (float) initialIndex, 0.0f, 14.0f, ParameterRule::roundedToEven };
}

/** The length of a note: 1/4, 1/6, 1/8, 1/16 and 1/32 are the indices 0 to 4, their triplets 5 to 9, dotted 10 to 14. */
inline double computeDelayMsFromDivision (int index, double bpm) noexcept
{
    constexpr double wholeNoteMsAtOneBpm[] { 240000.0, 160000.0, 360000.0 };
    constexpr double baseDiv[] { 4.0, 6.0, 8.0, 16.0, 32.0 };

    index = juce::jlimit (0, 14, index);
    return wholeNoteMsAtOneBpm[index / 5] / (juce::jlimit (1.0, 300.0, bpm) * baseDiv[index % 5]);
}

/** Dry at 0, wet at 1. */
constexpr float blend (float dry, float wet, float amount) noexcept
{
    return dry + amount * (wet - dry);
}

/** Replaces every sample by what the function makes of it, one whole channel after the other. */
template <typename Function>
void transformSamples (juce::AudioBuffer<float>& buffer, Function&& function)
{
    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        auto* samples = buffer.getWritePointer (channel);

        for (int i = 0; i < buffer.getNumSamples(); ++i)
            samples[i] = function (samples[i]);
    }
}

/** Runs one of the framework's processors in place. */
template <typename Engine>
void runInPlace (Engine& engine, juce::dsp::AudioBlock<float> block) noexcept
{
    engine.process (juce::dsp::ProcessContextReplacing<float> (block));
}

/** Brings a buffer that peaks above 1.5 down to 0.9, and then returns the peak it had. */
inline std::optional<float> scaleDownIfHot (juce::AudioBuffer<float>& buffer) noexcept
{
    constexpr float hottestPeak = 1.5f, scaledPeak = 0.9f;
    const auto peak = buffer.getMagnitude (0, buffer.getNumSamples());

    if (peak <= hottestPeak)
        return std::nullopt;

    buffer.applyGain (scaledPeak / peak);
    return peak;
}

/** Keeps samples that are about to be overwritten. What fits a live block lies on the stack. */
class SampleCopy
{
public:
    SampleCopy (const float* source, int numSamples)
    {
        if (numSamples > EffectProcessor::maxLiveBlockSize)
            onHeap.assign (source, source + numSamples);
        else
            std::copy_n (source, numSamples, onStack.begin());
    }

    const float* data() const noexcept { return onHeap.empty() ? onStack.data() : onHeap.data(); }

private:
    std::array<float, EffectProcessor::maxLiveBlockSize> onStack;
    std::vector<float> onHeap;
};

} // namespace kv4juce
