#pragma once

#include "model/StepData.h"

namespace kv5
{

/** One byte a step: 0 is a rest, anything else a hit. */
using StepRow = std::vector<std::uint8_t>;

/** One sound of a pattern row. Its times are shares of a step. */
struct PatternHit
{
    double delay = 0.0;    ///< Of the whole step, by the swing.
    float position = 0.0f; ///< From there on: where a roll has the hit.
    float gain = 1.0f;     ///< Beside the row's volume. Only a roll changes it.
};

/** By how much of a step the swing, in percent, makes it late: every second one, at 75 and above by three eighths. */
double getSwingDelay (int step, double swing) noexcept;

/** What one instrument of a pattern plays. */
struct PatternRow
{
    int getNumSteps() const noexcept { return (int) steps.size(); }
    bool hasStep (int step) const noexcept { return juce::isPositiveAndBelow (step, getNumSteps()); }
    bool isOn (int step) const noexcept { return hasStep (step) && steps[(size_t) step] != 0; }

    void resize (int numSteps)
    {
        steps.resize ((size_t) numSteps);
        stepData.resize ((size_t) numSteps);
    }

    /** All that is heard of the step. What plays or renders the row only places them, so a file holds what was heard. */
    std::vector<PatternHit> getHits (int step, double swing) const;

    StepRow steps;                  ///< What is on. A step's own `active` may say otherwise.
    std::vector<StepData> stepData; ///< May be shorter than steps.
};

} // namespace kv5
