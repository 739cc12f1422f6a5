#pragma once

#include "core/Juce.h"
#include "model/RollCalculator.h"

namespace kv5
{

/** What a step of a pattern row carries beside being on or off. */
struct StepData
{
    bool active = false;
    float velocity = 1.0f;
    int pitchOffset = 0;
    float pan = 0.0f;
    RollStyle rollStyle = RollStyle::None;
    juce::uint8 rollCount = 1; ///< Hits inside the step.
    VelocityShape velocityShape = VelocityShape::Flat;
    float rollIntensity = 1.0f;       ///< Strength of the velocity shape.
    juce::uint8 sourceStepCount = 16; ///< Steps of the grid that the step was written in.

    bool hasRoll() const noexcept { return rollStyle != RollStyle::None || rollCount >= 2; }

    bool operator== (const StepData& other) const noexcept
    {
        const auto fieldsOf = [] (const StepData& s)
        {
            return std::tie (s.active, s.velocity, s.pitchOffset, s.pan, s.rollStyle, s.rollCount, s.velocityShape, s.rollIntensity, s.sourceStepCount);
        };

        return fieldsOf (*this) == fieldsOf (other);
    }

    juce::var toVar() const;

    /** Anything that is not an object gives a default step. */
    static StepData fromVar (const juce::var& value);
};

} // namespace kv5
