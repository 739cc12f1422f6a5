#pragma once

#include "analysis/OdfLoops.h"

/** The steps by which a loop search sharpens its tempo once it knows the bars. */
namespace kv5::odfRefinement
{

/** What a loop search starts from. */
struct Source
{
    const std::vector<float>& odf;
    double framesPerSecond;
    double waveletBPM;                     ///< 0 when unknown
    const juce::AudioBuffer<float>& audio; ///< empty, or with at least one channel
    double sampleRate;

    int getNumFrames() const noexcept { return (int) odf.size(); }
    double getDuration() const noexcept { return audio.getNumSamples() > 0 ? audio.getNumSamples() / sampleRate : 0.0; }
};

/** Logs where in the bar the onsets of the longest anchor region lie, as a help against misplaced grids. */
void logAnchorPhase (const Source& source, const ODFLoopResult& result);

/** Finds the tempo from the beats, then from a line through the downbeats of the whole song if they are enough.

    Sets the result's tempos, their confidence and the downbeat shift.
*/
void refineTempo (const Source& source, ODFLoopResult& result);

} // namespace kv5::odfRefinement
