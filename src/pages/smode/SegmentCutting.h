#pragma once

#include "core/Juce.h"

namespace kv5::smode
{

/** Ranges of a stem's frames, in the order in which they become segments. */
using Cuts = std::vector<juce::Range<int>>;

/** Equal segments from an offset on. A grid that begins before the audio is cut from its first line inside it. */
struct CuttingGrid
{
    CuttingGrid (double beatsPerSegment, double bpm, double offsetSeconds, double sampleRate);

    /** False when a segment would have no frames. */
    bool isUsable() const noexcept { return segmentFrames > 0; }

    /** What is left at the end counts when it is more than a quarter of a segment. */
    Cuts cut (int numFrames) const;

    /** The same, after a segment of what lies before the offset, unless that is only the gap before an encoded song. */
    Cuts cutWithLeadIn (int numFrames) const;

    /** Lets the segments begin as many whole ones earlier as there is audio for. Needs a usable grid. */
    void reachBack() noexcept { offsetFrames %= segmentFrames; }

    juce::int64 segmentFrames, offsetFrames, longestGapFrames;
};

/** From onset to onset, covering all of the audio. Slow: for workers. */
Cuts cutAtTransients (const juce::AudioBuffer<float>& audio, double sampleRate);

/** Hands out the notes of a quick assignment, from the first pad upwards. */
class NoteSupply
{
public:
    bool isEmpty() const noexcept { return next > 127; }
    int take() noexcept { return next++; }

private:
    int next = 36;
};

} // namespace kv5::smode
