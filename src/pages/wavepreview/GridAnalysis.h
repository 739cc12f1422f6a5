#pragma once

#include "analysis/AttackMap.h"
#include "analysis/BeatGrid.h"
#include "pages/wavepreview/PreviewAudio.h"

// From a detected tempo to a grid with loops. These read the whole audio: for workers.

namespace kv5
{

/** What the detection makes of a whole file. */
struct TempoFinding
{
    BPMResult detected; ///< As the detectors gave it.
    BeatGridInfo grid;  ///< In bars of four beats, with the loops of the whole file.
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

/** Fits tempo and downbeat to the hits and finds the loops. The result's own tempo and phase are too coarse to cut by. */
TempoFinding layGrid (BPMResult detected, const PreviewAudio& audio);

/** The tempo of a part that needs a grid of its own; empty where that of the whole file fits it about as well. */
std::optional<double> findTempoOfPart (const AttackMap& attacks, double wholeFileBpm, juce::Range<double> part);

/** Loops of whole bars from the first bar line of the selection on, in seconds of the file.
    In more than eight bars none is longer than that, and each passage between silent bars begins a new one.
    A grid that only holds the place of a tempo has none.
*/
std::vector<LoopBoundary> findLoops (const PreviewAudio& audio, const BeatGridInfo& grid, juce::Range<double> selection);

inline double getBeatSeconds (const BeatGridInfo& grid) { return 60.0 / grid.bpmResult.bpm; }
inline double getBarSeconds (const BeatGridInfo& grid) { return grid.beatsPerBar * getBeatSeconds (grid); }

/** A line of the grid that lies this little before the start of a selection counts as its start: the lines stand
    a little before the hits, at which a selection may begin.
*/
constexpr double gridToleranceSeconds = 0.003;

/** The first line in a selection, of lines this far apart that count from 0 at the downbeat. */
double findFirstLineIndex (const BeatGridInfo& grid, double spacingSeconds, double selectionStart);

/** Moves a bar line by whole bars to the file's first, which may lie a little below 0 where the file was cut on it. */
double wrapIntoFirstBar (const BeatGridInfo& grid, double barLine);

/** Counts the bars of the loops through from 0. */
void numberBars (std::vector<LoopBoundary>& loops);

} // namespace kv5
