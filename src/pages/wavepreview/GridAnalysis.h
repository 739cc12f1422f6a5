#pragma once

#include "analysis/GridFit.h"
#include "pages/wavepreview/PreviewAudio.h"

// From a detected tempo to a grid with loops.

namespace kv5
{

/** Fits the grid and finds the loops of the whole file. Reads all of it: for workers. */
TempoFinding layGrid (BPMResult detected, const PreviewAudio& audio);

/** The tempo of a part that needs a grid of its own; empty where that of the whole file fits it about as well. For workers. */
std::optional<double> findTempoOfPart (const AttackMap& attacks, double wholeFileBpm, juce::Range<double> part);

/** Loops of four bars from the first bar line of the selection on, in seconds of the file. Less than eight bars are one loop;
    in more than eight each passage between silent bars begins a new one.
    A grid that only holds the place of a tempo has none.
*/
std::vector<LoopBoundary> findLoops (const PreviewAudio& audio, const BeatGridInfo& grid, juce::Range<double> selection);

/** How little before the hits the lines of a grid stand, where those keep time. */
constexpr double gridToleranceSeconds = 0.003;

/** The first line in a selection, of lines this far apart that count from 0 at the downbeat. It may lie a little
    before the start, which may have been cut within the first hit.
*/
double findFirstLineIndex (const BeatGridInfo& grid, double spacingSeconds, double selectionStart);

} // namespace kv5
