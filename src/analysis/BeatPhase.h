#pragma once

#include <vector>

namespace kv5
{

/** Where a beat grid sits on the hits of a recording. */
struct BeatPhase
{
    double seconds = 0.0;    ///< The first beat, from 0 up to one beat.
    float confidence = 0.0f; ///< 1 when all hits lie on beats, 0 when nothing is known.
};

/** Finds, to 5 ms, the phase at which a grid of this tempo lies closest to the onsets, which are in seconds.
    Nothing is known without onsets or without a tempo.
*/
BeatPhase fitBeatPhase (const std::vector<double>& onsets, double bpm);

} // namespace kv5
