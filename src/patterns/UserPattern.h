#pragma once

#include "patterns/StepPattern.h"

namespace kv5
{

/** One row that the user has taught the program. */
struct UserPattern
{
    /** Sixteen rests for a kick. */
    UserPattern() = default;

    UserPattern (const juce::String& patternName, DrumCategory rowCategory, const StepRow& rowSteps, const juce::String& patternGenre = {},
                 const juce::String& channelName = {}, bool belongsToSubcategory = false);

    juce::String id = juce::Uuid().toString();
    juce::String name, genre;
    DrumCategory category = DrumCategory::Kick;
    juce::String subcategoryName; ///< A channel inside the category, such as a second snare.
    bool isSubcategory = false;
    int gridType = 16; ///< A value of GridType.
    int numBars = 0;   ///< That the steps fill; 0 when it is not known.
    RhythmicType rhythmicType = RhythmicType::Foundation;
    bool typeClassified = false;
    StepRow steps = StepRow (16, 0);
    std::vector<std::uint8_t> velocities = std::vector<std::uint8_t> (16, defaultStepVelocity);
    std::vector<StepData> rollData; ///< Empty, or one for every step.
    juce::Time createdAt = juce::Time::getCurrentTime();
    juce::Time lastUsed = createdAt;
    int useCount = 0;

    /** The categories after Other are written as Other, the bars only when they are known, and the step details only
        when some step rolls.
    */
    juce::var toJson() const;

    /** Gives a velocity and details for every step, whatever the object holds. */
    static UserPattern fromJson (const juce::var& json);

    static DrumCategory categoryFromString (const juce::String& text);
};

} // namespace kv5
