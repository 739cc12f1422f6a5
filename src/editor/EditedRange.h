#pragma once

#include "core/Juce.h"

namespace kv4juce
{

/** The four handles of an edit. The trims are fractions of the sample, the fades of what the trims leave. */
struct EditHandles
{
    float fadeIn = 0.0f, fadeOut = 1.0f, trimStart = 0.0f, trimEnd = 1.0f;

    /** For the same sound with a longer or shorter tail. The trim start and the fade-in stay on their frames, unless
        the start's is gone; the trim end and the fade-out move with the tail.
    */
    EditHandles afterLengthChange (int oldNumFrames, int newNumFrames) const noexcept;
};

/** The handles as frames of one sample. Playback and export both go by it, so they agree to the frame. */
struct EditedRange
{
    EditedRange() = default;

    /** Trims that leave no frame leave all. */
    EditedRange (const EditHandles& handles, int numFrames) noexcept;

    EditedRange (juce::Range<int> kept, int numFadeInFrames, int firstFadeOutFrame) noexcept
        : start (kept.getStart()), length (kept.getLength()), fadeInLength (numFadeInFrames), fadeOutStart (firstFadeOutFrame) {}

    /** All of a sample, without fades. */
    static EditedRange whole (int numFrames) noexcept { return { { 0, numFrames }, 0, numFrames }; }

    /** Positions count from the start. */
    float gainAt (int position) const noexcept { return fadeInGainAt (position) * fadeOutGainAt (position); }
    float fadeInGainAt (int position) const noexcept { return position < fadeInLength ? (float) position / (float) fadeInLength : 1.0f; }
    float fadeOutGainAt (int position) const noexcept { return position > fadeOutStart ? (float) (length - position) / (float) (length - fadeOutStart) : 1.0f; }

    /** A sample of that position as it is heard and written: faded, and then no louder than a file can hold. */
    float finish (float sample, int position) const noexcept { return juce::jlimit (-1.0f, 1.0f, sample * gainAt (position)); }

    /** A finished copy of the range. */
    juce::AudioBuffer<float> cutFrom (const juce::AudioBuffer<float>& audio) const;

    bool operator== (const EditedRange& other) const noexcept;

    int start = 0, length = 0;
    int fadeInLength = 0, fadeOutStart = 0; ///< Within the range.
};

} // namespace kv4juce
