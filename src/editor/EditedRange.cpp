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

EditHandles EditHandles::afterLengthChange (int oldNumFrames, int newNumFrames) const noexcept
{
    if (newNumFrames == oldNumFrames)
        return *this;

    const EditedRange before (*this, oldNumFrames);
    auto moved = *this;

    moved.trimStart = before.start < newNumFrames ? (float) before.start / (float) newNumFrames : 0.0f;

    // The end cuts off the same share of what follows the start, so the two never cross.
    moved.trimEnd = 1.0f - (1.0f - trimEnd) * (1.0f - moved.trimStart) / (1.0f - trimStart);

    // A short fade under a long tail grows rather than count as unset.
    if (before.fadeInLength > 0)
        moved.fadeIn = juce::jlimit (std::nextafter (unsetFadeIn, 1.0f), 1.0f, (float) before.fadeInLength / (float) EditedRange (moved, newNumFrames).length);

    return moved;
}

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
            output[position] = finish (input[position], position);
    }

    return cut;
}

bool EditedRange::operator== (const EditedRange& other) const noexcept
{
    return start == other.start && length == other.length && fadeInLength == other.fadeInLength && fadeOutStart == other.fadeOutStart;
}

} // namespace kv4juce
