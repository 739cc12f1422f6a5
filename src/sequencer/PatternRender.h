#pragma once

#include "sequencer/SequencerGrid.h"

namespace kv5
{

/** A copy of the grid for a render to read while the user goes on editing. */
using RenderSnapshot = std::shared_ptr<const SequencerGrid>;

inline constexpr double patternRenderRate = 44100.0;

/** One pass of the pattern in stereo, with half a second for the last hits to ring. Any thread may call it.

    Every hit plays its row's sample once, as it is in its file, from the step's swung start. A mix that would clip is
    turned down. Progress, which may be empty, is the share of the rows that were rendered.
*/
juce::AudioBuffer<float> renderPattern (const SequencerGrid& grid, const std::function<void (float)>& progress);

} // namespace kv5
