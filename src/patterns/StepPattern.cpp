#include "patterns/StepPattern.h"

namespace kv5
{

namespace
{
constexpr const char* rhythmicTypeNames[numRhythmicTypes] = { "foundation", "syncopated",   "sparse",        "dense", "backbeat",
                                                              "rolling",    "straight_8th", "straight_16th", "accent" };
} // namespace

StepRow rowFromText (std::string_view text)
{
    StepRow row;

    for (const auto character : text)
        row.push_back (character == 'x' ? 1 : 0);

    return row;
}

int countHits (const StepRow& steps) noexcept
{
    return (int) std::count_if (steps.begin(), steps.end(), [] (auto step) { return step != 0; });
}

const char* rhythmicTypeToString (RhythmicType type) noexcept
{
    return rhythmicTypeNames[juce::isPositiveAndBelow ((int) type, numRhythmicTypes) ? (int) type : 0];
}

RhythmicType stringToRhythmicType (const std::string& name)
{
    for (int type = 0; type < numRhythmicTypes; ++type)
        if (name == rhythmicTypeNames[type])
            return (RhythmicType) type;

    return RhythmicType::Foundation;
}

GridType gridTypeFromStepCount (int numSteps) noexcept
{
    switch (const auto grid = (GridType) numSteps)
    {
        case GridType::EighthTriplets:
        case GridType::Sixteenths:
        case GridType::SixteenthTriplets:
        case GridType::ThirtySeconds:
        case GridType::ThirtySecondTriplets: return grid;
    }

    return GridType::Sixteenths;
}

DrumTrack::DrumTrack (int stepCount)
    : steps ((size_t) std::max (stepCount, 0), 0), velocities (steps.size(), defaultStepVelocity), numSteps ((int) steps.size())
{
}

DrumTrack::DrumTrack (int note, const juce::String& trackName, DrumCategory trackCategory, int stepCount) : DrumTrack (stepCount)
{
    midiNote = note;
    name = trackName;
    category = trackCategory;
}

} // namespace kv5
