#pragma once

#include "patterns/StepPattern.h"

namespace kv5
{

/** Makes a whole row for one drum from stored patterns. A grid size is the number of steps in a bar.

    For the message thread only.
*/
class ChannelPatternGenerator
{
public:
    /** Falls back on the types that suit the drum, and at last on a bar of rests. */
    static StepRow generateFullPattern (const std::string& genre, DrumCategory category, int gridSize, RhythmicType preferredType);

    /** A pattern of the existing row's type, varied when it is nearly that row although there was a choice. */
    static StepRow generateFullPatternWithContext (const std::string& genre, DrumCategory category, int gridSize,
                                                                const StepRow& existing);

    /** The first bar on another grid. Hits between two steps move to the earlier; of several on one step the last stays. */
    static StepRow adaptPatternToGrid (const StepRow& steps, int fromGrid, int toGrid);

    /** Toggles that fraction of the steps, at least one. A step may be drawn twice. */
    static StepRow applyVariation (const StepRow& steps, float amount);

    static RhythmicType getDefaultTypeForCategory (DrumCategory category) noexcept;
};

} // namespace kv5
