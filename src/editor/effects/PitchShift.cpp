#include "editor/effects/PitchShift.h"

#include "editor/effects/EffectTools.h"

namespace kv4juce
{
namespace
{
constexpr int longestFade = 256;

/** Reads between the samples; beyond either end the sound holds its outermost one. */
struct Tape
{
    const float* samples;
    juce::int64 numSamples;

    float at (juce::int64 index) const noexcept { return samples[std::clamp<juce::int64> (index, 0, numSamples - 1)]; }

    float readLinear (double position) const noexcept
    {
        const auto index = (juce::int64) position;
        return blend (at (index), at (index + 1), (float) (position - (double) index));
    }

    /** Catmull-Rom. */
    float readCubic (double position) const noexcept
    {
        const auto index = (juce::int64) position;
        const auto fraction = (float) (position - (double) index);
        const auto before = at (index - 1), from = at (index), to = at (index + 1), after = at (index + 2);

        const auto c1 = 0.5f * (to - before);
        const auto c2 = before - 2.5f * from + 2.0f * to - 0.5f * after;
        const auto c3 = 1.5f * (from - to) + 0.5f * (after - before);

        return ((c3 * fraction + c2) * fraction + c1) * fraction + from;
    }
};
} // namespace

PitchShiftProcessor::PitchShiftProcessor()
    : TableEffect ("Pitch Shift", { { "pitch_shift", 0.0f, -24.0f, 24.0f, ParameterRule::roundedAway },
                                    { "formant",     0.0f,   0.0f,  1.0f },
                                    switchRule ("alt_algo", false),
                                    { "mix",         1.0f,   0.0f,  1.0f } })
{
}

void PitchShiftProcessor::prepareEngine()
{
    formantStates.assign (getSpec().numChannels, 0.0f);
}

void PitchShiftProcessor::render (juce::AudioBuffer<float>& buffer)
{
    if (std::abs (get (semitones)) < 0.5f)
        return;

    prepareForChannelsOf (buffer);

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
        shiftChannel (buffer.getWritePointer (channel), buffer.getNumSamples(), formantStates[(size_t) channel]);

    scaleDownIfHot (buffer);
}

void PitchShiftProcessor::shiftChannel (float* samples, int numSamples, float& formantState) const
{
    const SampleCopy dry (samples, numSamples);
    const Tape tape { dry.data(), numSamples };

    const auto speed = std::exp2 (get (semitones) / 12.0);
    const auto tilt = get (formant), wetShare = get (mix);
    const auto smoothing = speed > 1.0 ? 1.0f - 0.85f * tilt : 0.15f * tilt;
    const auto isCubic = isOn (cubic);

    // Read faster, the sound is over before the buffer is. It fades out there, as it may have been cut off anywhere.
    const auto end = std::ceil (numSamples / speed);
    const auto fadeLength = juce::jlimit (1, longestFade, numSamples / 16);

    for (int i = 0; i < numSamples; ++i)
    {
        auto shifted = isCubic ? tape.readCubic (i * speed) : tape.readLinear (i * speed);

        // The tilt works against the shift: it darkens what was raised and thins what was lowered.
        if (tilt > 0.0f)
        {
            formantState = blend (formantState, shifted, smoothing);
            shifted = speed > 1.0 ? formantState : shifted - formantState;
        }

        shifted *= (float) juce::jlimit (0.0, 1.0, (end - i) / fadeLength);
        samples[i] = blend (samples[i], shifted, wetShare);
    }
}

} // namespace kv4juce
