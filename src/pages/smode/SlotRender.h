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

/** A slot with the audio that it plays. It needs the model no more, so any thread may render it. */
struct SlotRender
{
    /** Nothing for an empty slot, or when its segment is gone or lies outside the stem. Message thread. */
    static std::optional<SlotRender> resolve (const SModeSegmentModel&, const PatternSlot&);

    PatternSlot slot;
    std::shared_ptr<const juce::AudioBuffer<float>> audio; ///< the whole stem
    juce::Range<int> segmentFrames;                        ///< the segment inside the stem; never empty
    juce::Range<int> trimmedFrames;                        ///< what the trims leave of it; never empty

    /** The slot's sound in an arrangement, exactly as long as its cells: played at its speed, reversed within the cells,
        pitched, scaled, and faded where the audio begins and ends. Null when the cells last no frame.
    */
    std::shared_ptr<juce::AudioBuffer<float>> renderCells (double cellFrames, int fadeFrames) const;

    /** Adds the whole segment times the velocity, whatever the trims say. */
    void addWholeSegment (juce::AudioBuffer<float>& mix, int position) const;

    /** For a double click: the sound that the lane plays, to its end, whatever the cells hold of it. */
    std::shared_ptr<juce::AudioBuffer<float>> renderForAudition() const;
};

} // namespace kv5::smode
