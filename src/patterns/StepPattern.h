#pragma once

#include "classification/DrumCategory.h"
#include "model/PatternRow.h"

namespace kv5
{

inline constexpr std::uint8_t defaultStepVelocity = 100;

/** The row that "x...x..." draws: a 1 for every x, a rest for every other character. */
StepRow rowFromText (std::string_view text);

int countHits (const StepRow& steps) noexcept;

/** The rhythmic character of a row. */
enum class RhythmicType
{
    Foundation,
    Syncopated,
    Sparse,
    Dense,
    Backbeat,
    Rolling,
    Straight8th,
    Straight16th,
    Accent
};

inline constexpr int numRhythmicTypes = 9;

/** The name that files store: "straight_8th". Values outside the enumeration have that of Foundation. */
const char* rhythmicTypeToString (RhythmicType type) noexcept;

/** Letter case counts; any other text is Foundation. */
RhythmicType stringToRhythmicType (const std::string& name);

/** The steps of one 4/4 bar. The values are the step counts, and generators accept any other count cast to it. */
enum class GridType : int
{
    EighthTriplets = 12,
    Sixteenths = 16,
    SixteenthTriplets = 24,
    ThirtySeconds = 32,
    ThirtySecondTriplets = 48
};

/** Sixteenths for a count that is no grid. */
GridType gridTypeFromStepCount (int numSteps) noexcept;

/** Sixteen where it is not known, or a file has given a number that is no grid. */
constexpr int validStepsPerBar (int number) noexcept { return number >= 1 && number <= 192 ? number : 16; }

/** What a sequencer row plays. PatternLibrary converts it to and from names and categories. */
enum class PatternRole
{
    Kick,
    Snare,
    HiHat,
    Perc
};

/** One instrument of a multi-track pattern. */
struct DrumTrack
{
    explicit DrumTrack (int stepCount = 16);
    DrumTrack (int note, const juce::String& trackName, DrumCategory trackCategory, int stepCount = 16);

    int midiNote = 36;
    juce::String name = "Kick";
    DrumCategory category = DrumCategory::Kick;
    StepRow steps;
    std::vector<std::uint8_t> velocities;
    int numSteps = 0;
};

/** A pattern of any number of instruments. */
struct FlexiblePatternSet
{
    juce::String name, genre, sourceFile;
    double tempoBpm = 120.0;
    int timeSigNumerator = 4, timeSigDenominator = 4;
    int numSteps = 16;
    std::vector<DrumTrack> tracks;
};

/** What the stores keep of a row, be it shipped or learned. */
struct StoredRow
{
    StepRow steps;
    std::vector<std::uint8_t> velocities; ///< May be empty.
    std::vector<StepData> rollData;       ///< May be empty.
    int gridType = 0;                     ///< Steps of a bar. In a shipped file any number.
};

/** One row as the stores hand it to the generators. Without steps it means that nothing was found. */
struct RhythmicPattern : StoredRow
{
    float confidence = 0.0f;
    std::string name;    ///< UTF-8.
    int stepsPerBar = 0; ///< Its speed, which the grid type of a learned row doesn't tell; 0 when it is not known.
};

} // namespace kv5
