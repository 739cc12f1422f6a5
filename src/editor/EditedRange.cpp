#include "editor/EditedRange.h"

namespace kv4juce
{

namespace
{
/** Closer to its edge than this, a fade handle is not shown and does nothing. */
constexpr float unsetFadeIn = 0.001f, unsetFadeOut = 0.999f;

int frameAt (float fraction, int numFrames) noexcept
{
    return fraction > 0.0f ? (int) std::lround ((double) std::min (fraction, 1.0f) * numFrames) : 0;
}
} // namespace

EditedRange::EditedRange (const EditHandles& handles, int numFrames) noexcept
{
    const auto trimmed = juce::Range<int>::between (frameAt (handles.trimStart, numFrames), frameAt (handles.trimEnd, numFrames));

    start = trimmed.isEmpty() ? 0 : trimmed.getStart();
    length = trimmed.isEmpty() ? numFrames : trimmed.getLength();
    fadeInLength = handles.fadeIn > unsetFadeIn ? frameAt (handles.fadeIn, length) : 0;
    fadeOutStart = handles.fadeOut < unsetFadeOut ? frameAt (handles.fadeOut, length) : length;
}

juce::AudioBuffer<float> EditedRange::cutFrom (const juce::AudioBuffer<float>& audio) const
{
    juce::AudioBuffer<float> cut (audio.getNumChannels(), length);

    for (int channel = 0; channel < cut.getNumChannels(); ++channel)
    {
        const auto* input = audio.getReadPointer (channel) + start;
        auto* output = cut.getWritePointer (channel);

        for (int position = 0; position < length; ++position)
            output[position] = input[position] * gainAt (position);
    }

    return cut;
}

bool EditedRange::operator== (const EditedRange& other) const noexcept
{
    return start == other.start && length == other.length && fadeInLength == other.fadeInLength && fadeOutStart == other.fadeOutStart;
}

} // namespace kv4juce
