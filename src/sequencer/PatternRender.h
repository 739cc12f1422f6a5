#pragma once

#include "sequencer/SequencerGrid.h"

namespace kv5
{

/** A copy of the grid for a render to read while the user goes on editing. */
using RenderSnapshot = std::shared_ptr<const SequencerGrid>;

inline constexpr double patternRenderRate = 44100.0;
inline constexpr int patternTailFrames = 22050; ///< Behind the bars, for the last hits to ring.

/** One pass of the pattern in stereo, and its tail. Any thread may call it.

    It holds what the player makes heard: swing, rolls, solo and the rows' volumes. A mix that would clip is
    turned down. Progress, which may be empty, is the share of the rows that were rendered.
*/
juce::AudioBuffer<float> renderPattern (const SequencerGrid& grid, const std::function<void (float)>& progress);

/** Turns a mix down whose peaks a file would cut off. */
void keepFromClipping (juce::AudioBuffer<float>& mix);

} // namespace kv5
