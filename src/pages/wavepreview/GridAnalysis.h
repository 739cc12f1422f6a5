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

    /** The tempo of the onset function where the result had one and it was trusted, else 0. */
    float secondBpm = 0.0f;
    float secondConfidence = 0.0f;
};

/** Puts the downbeat just before the hits and finds the loops. The result's own phase is too coarse to cut by. */
TempoFinding layGrid (BPMResult detected, const PreviewAudio& audio);

/** Loops of whole bars from the first bar line of the selection on, in seconds of the file. */
std::vector<LoopBoundary> findLoops (const PreviewAudio& audio, const BeatGridInfo& grid, juce::Range<double> selection);

inline double getBeatSeconds (const BeatGridInfo& grid) { return 60.0 / grid.bpmResult.bpm; }
inline double getBarSeconds (const BeatGridInfo& grid) { return grid.beatsPerBar * getBeatSeconds (grid); }

/** A line of the grid that lies this little before the start of a selection counts as its start: the lines stand
    a little before the hits, at which a selection may begin.
*/
constexpr double gridToleranceSeconds = 0.003;

/** Counts the bars of the loops through from 0. */
void numberBars (std::vector<LoopBoundary>& loops);

} // namespace kv5
