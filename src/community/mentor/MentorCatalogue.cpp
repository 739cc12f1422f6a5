#include "community/mentor/MentorCatalogue.h"
#include "core/Json.h"

namespace kv5
{

namespace
{
template <class Reader>
auto readEach (const juce::var& array, Reader read)
{
    std::vector<decltype (read (array))> records;

    for (const auto& element : jsonElements (array))
        records.push_back (read (element));

    return records;
}

juce::StringArray readTexts (const juce::var& array)
{
    juce::StringArray texts;

    for (const auto& element : jsonElements (array))
        texts.add (element.toString());

    return texts;
}

MentorStep readStep (const juce::var& json)
{
    return { json["title"], json["title_es"], json["body"], json["body_es"], json["image"], readTexts (json["props"]), readTexts (json["props_es"]) };
}

MentorLesson readLesson (const juce::var& json)
{
    return { json["id"], json["title"], json["title_es"], json["estimatedMinutes"], readEach (json["steps"], readStep) };
}

MentorSection readSection (const juce::var& json)
{
    return { json["id"], json["title"], json["title_es"], json["description"], json["description_es"], json["icon"],
             readEach (json["lessons"], readLesson) };
}
} // namespace

MentorCatalogue MentorCatalogue::fromJson (const juce::String& text)
{
    const auto document = parseJson (text);

    if (! isJsonObject (document))
        return { {}, "failed to parse mentor_lessons.json" };

    if (! document["sections"].isArray())
        return { {}, "'sections' missing or not array" };

    return { readEach (document["sections"], readSection), {} };
}

} // namespace kv5
