#pragma once

#include "patterns/StepPattern.h"

namespace kv5
{

/** One row that the user has taught the program. Its grid is a value of GridType, its roll data empty or complete. */
struct UserPattern : StoredRow
{
    /** Sixteen rests for a kick. */
    UserPattern() : UserPattern ({}, DrumCategory::Kick, StepRow (16)) {}

    UserPattern (const juce::String& patternName, DrumCategory rowCategory, const StepRow& rowSteps, const juce::String& patternGenre = {},
                 const juce::String& channelName = {}, bool belongsToSubcategory = false);

    juce::String id = juce::Uuid().toString();
    juce::String name, genre;
    DrumCategory category = DrumCategory::Kick;
    juce::String subcategoryName; ///< A channel inside the category, such as a second snare.
    bool isSubcategory = false;
    int numBars = 0; ///< That the steps fill; 0 when it is not known.
    RhythmicType rhythmicType = RhythmicType::Foundation;
    bool typeClassified = false;
    juce::Time createdAt = juce::Time::getCurrentTime();
    juce::Time lastUsed = createdAt;
    int useCount = 0;

    /** 0 when it is not known. The grid type says nothing: that goes by the length. */
    int getStepsPerBar() const noexcept { return numBars > 0 ? (int) steps.size() / numBars : 0; }

    /** The categories after Other are written as Other. What says nothing is left out, such as rolls where no step has one. */
    juce::var toJson() const;

    /** Gives a velocity and details for every step, whatever the object holds. */
    static UserPattern fromJson (const juce::var& json);

    static DrumCategory categoryFromString (const juce::String& text);
};

} // namespace kv5
