#pragma once

#include "analysis/AttackMap.h"
#include "analysis/BeatGrid.h"

namespace kv5
{

/** What the detection makes of a whole file. */
struct TempoFinding
{
    BeatGridInfo grid; ///< In bars of four beats.
    std::shared_ptr<const AttackMap> attacks;

    struct Offer
    {
        const char* detector;
        double bpm; ///< Fitted to the attacks.
    };

    /** The best tempo, then that of each detector with an answer. Where none had one, only what the bars tell, if
        anything. The grid may be at half or double the best.
    */
    std::vector<Offer> offers;

    /** The tempo of the onset function where the result had one and it was trusted, else 0. */
    float secondBpm = 0.0f;
    float secondConfidence = 0.0f;
};

/** Fits tempo and downbeat to the hits: the result's own tempo and phase are too coarse to cut by. Finds no loops but those
    that the result's onset function tells. Reads the whole audio: for workers.
*/
TempoFinding fitGrid (BPMResult detected, const juce::AudioBuffer<float>& audio, double sampleRate);

/** Halves or doubles a tempo until drums play at it. */
double foldIntoDrumsOctave (double bpm) noexcept;

inline double getBeatSeconds (const BeatGridInfo& grid) { return 60.0 / grid.bpmResult.bpm; }
inline double getBarSeconds (const BeatGridInfo& grid) { return grid.beatsPerBar * getBeatSeconds (grid); }

/** The nearest multiple of the spacing where it is in reach, else the value itself. */
double attractToMultiple (double value, double spacing, double reach) noexcept;

/** The shift that a mouse means for a grid: whole beats where it comes near them, so that the lines stay as close to the hits as
    they were fitted. Less than a beat only in a closer look, since over a whole song a pixel would be too much.
*/
double attractToBeats (double shift, double beatSeconds, double reach) noexcept;

/** Moves a bar line by whole bars to the file's first, which may lie a little below 0 where the file was cut on it. */
double wrapIntoFirstBar (const BeatGridInfo& grid, double barLine);

/** Counts the bars of the loops through from 0. */
void numberBars (std::vector<LoopBoundary>& loops);

} // namespace kv5
