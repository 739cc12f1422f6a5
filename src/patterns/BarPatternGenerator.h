#pragma once

#include "patterns/PatternAnalyzer.h"

namespace kv5
{

/** Makes one stretch of a row anew: in the row's own character, busier or sparser.

    The stretch is cut from a stored pattern of the fitting type; only without one are hits placed at random. It is
    called a bar here whatever its length: the sequencer asks for single beats. For the message thread only.
*/
class BarPatternGenerator
{
public:
    enum class Mode
    {
        Variation,
        Fill,
        Break
    };

    /** Always getStepsPerBar (gridSize, numBars) steps, or none when that is below 1. The barIndex is only logged. */
    static StepRow generateBar (const std::string& genre, DrumCategory category, const StepRow& row, int barIndex,
                                             int gridSize, Mode mode, int numBars);

    /** The three modes. A stored pattern that is shorter than a bar gives a shorter result. */
    static StepRow generateVariationBar (const std::string& genre, DrumCategory category, const PatternAnalyzer::Analysis& context,
                                                      int stepsPerBar, int gridSize);
    static StepRow generateFillBar (const std::string& genre, DrumCategory category, const PatternAnalyzer::Analysis& context,
                                                 int stepsPerBar, int gridSize);
    static StepRow generateBreakBar (const std::string& genre, DrumCategory category, const PatternAnalyzer::Analysis& context,
                                                  int stepsPerBar, int gridSize);

    static RhythmicType getBusierType (RhythmicType type, DrumCategory category) noexcept;
    static RhythmicType getSparserType (RhythmicType type, DrumCategory category) noexcept;

    /** Cut short by the end of the row; all rests when it starts outside the row. */
    static StepRow extractBar (const StepRow& row, int barIndex, int stepsPerBar);

    static int getStepsPerBar (int gridSize, int numBars) noexcept { return gridSize / std::max (numBars, 1); }

    /** Every grid describes one bar. */
    static int getBarCount (int /* gridSize */) noexcept { return 1; }

    static std::string modeToString (Mode mode);
};

} // namespace kv5
