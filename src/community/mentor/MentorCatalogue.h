#pragma once

#include "core/Juce.h"

namespace kv5
{

/** One screen of a lesson. The body is plain text; a prop names a control that it speaks of, as in "BTN:HOME". */
struct MentorStep
{
    juce::String title, title_es, body, body_es, image;
    juce::StringArray props, props_es;
};

/** A lesson of the built-in tutorials. Its id is unique among all sections. */
struct MentorLesson
{
    juce::String id, title, title_es;
    int estimatedMinutes = 0;
    std::vector<MentorStep> steps;
};

/** The lessons for one area of the program. */
struct MentorSection
{
    juce::String id, title, title_es, description, description_es, icon;
    std::vector<MentorLesson> lessons;
};

/** The tutorials as read from their JSON document. */
struct MentorCatalogue
{
    /** Every key but "sections" may be missing. */
    static MentorCatalogue fromJson (const juce::String& text);

    std::vector<MentorSection> sections;
    juce::String error; ///< Empty when the document could be read.
};

} // namespace kv5
