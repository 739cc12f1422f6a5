#pragma once

#include "model/SModeSegmentModel.h"
#include "pages/smode/PatternSlot.h"

#include <optional>

namespace kv5::smode
{

constexpr int cellsPerBar = 4;

/** The tempo that cells are timed by: 120 while there is none. */
double tempoOrDefault (double bpm) noexcept;
double framesPerCell (double sampleRate, double bpm) noexcept;

/** Whole frames in so many cells; never below 0 or beyond what a buffer can hold. */
int framesOfCells (int numCells, double cellFrames) noexcept;

/** Whether the slot's speed is other than 1, which fits its audio to its cells. */
bool isStretched (const PatternSlot&) noexcept;

/** A slot with the audio that it plays. It needs the model no more, so any thread may render it. */
struct SlotRender
{
    /** Nothing for an empty slot, or when its segment is gone or lies outside the stem. Message thread. */
    static std::optional<SlotRender> resolve (const SModeSegmentModel&, const PatternSlot&);

    PatternSlot slot;
    std::shared_ptr<const juce::AudioBuffer<float>> audio; ///< the whole stem
    juce::Range<int> segmentFrames;                        ///< the segment inside the stem; never empty
    juce::Range<int> trimmedFrames;                        ///< what the trims leave of it; never empty

    /** Adds the trimmed audio times the velocity, cut off after maxFrames. The caller sees to it that it fits. */
    void addCut (juce::AudioBuffer<float>& mix, int position, int maxFrames) const;

    /** The same, but a stretched slot is resampled to fill exactly numFrames. */
    void addFitted (juce::AudioBuffer<float>& mix, int position, int numFrames) const;

    /** Adds the whole segment times the velocity, whatever the trims say. */
    void addWholeSegment (juce::AudioBuffer<float>& mix, int position) const;

    /** For a lane that plays alone: fitted to its cells, then reversed, pitched and scaled. Null when they last no frame. */
    std::shared_ptr<juce::AudioBuffer<float>> renderForLane (double cellFrames) const;

    /** For a double click: at its speed whatever its cells, reversed and scaled, but not pitched. */
    std::shared_ptr<juce::AudioBuffer<float>> renderForAudition() const;
};

} // namespace kv5::smode
