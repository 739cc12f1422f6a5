#pragma once

#include "core/Juce.h"

namespace kv4juce
{

/** The four handles of an edit. The trims are fractions of the sample, the fades of what the trims leave. */
struct EditHandles
{
    float fadeIn = 0.0f, fadeOut = 1.0f, trimStart = 0.0f, trimEnd = 1.0f;
};

/** The handles as frames of one sample. Playback and export both go by it, so they agree to the frame. */
struct EditedRange
{
    EditedRange() = default;

    /** Trims that leave no frame leave all. */
    EditedRange (const EditHandles& handles, int numFrames) noexcept;

    /** The position counts from the start. */
    float gainAt (int position) const noexcept;

    /** A copy of the range, faded. */
    juce::AudioBuffer<float> cutFrom (const juce::AudioBuffer<float>& audio) const;

    bool operator== (const EditedRange& other) const noexcept;

    int start = 0, length = 0;
    int fadeInLength = 0, fadeOutStart = 0; ///< Within the range.
};

} // namespace kv4juce
