#pragma once

#include "core/Juce.h"

namespace kv5
{

/** How a roll places its hits inside the step. The values are stored in files. */
enum class RollStyle : juce::uint8
{
    None,
    Roll,    ///< even spacing
    Triplet,
    Flam,    ///< a tight cluster at the step's start
    Drag,    ///< gaps that widen
    Buzz
};

/** How the velocity moves over the hits of a roll. The values are stored in files. */
enum class VelocityShape : juce::uint8
{
    Flat,
    Decay,
    Rise,
    Accent ///< a louder first hit, softer ones after it
};

/** Turns the roll settings of a pattern step into its hits. Plain arithmetic, so any thread may call it. */
class RollCalculator
{
public:
    /** Position as a fraction of the step's length, which it may exceed, and velocity. */
    using Hit = std::pair<float, float>;

    /** The hits in order of their positions. A style or count that makes no roll gives one hit with the velocity as it is. */
    static std::vector<Hit> calculateTriggers (RollStyle style, int count, float velocity, VelocityShape shape, float intensity);

    static std::vector<float> calculatePositions (RollStyle style, int count);
    static std::vector<float> calculateVelocities (int count, float velocity, VelocityShape shape, float intensity);

    RollCalculator() = delete;
};

} // namespace kv5
