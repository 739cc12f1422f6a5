#include "patterns/UserPattern.h"

#include "core/Json.h"
#include "patterns/PatternJson.h"

namespace kv5
{

namespace
{
constexpr std::pair<const char*, DrumCategory> categoryAliases[] = {
    { "rim", DrumCategory::Snare }, { "hat", DrumCategory::HiHat },   { "percussion", DrumCategory::Perc },
    { "clap", DrumCategory::Perc }, { "shaker", DrumCategory::Perc },
};

juce::var rollDataToJson (const std::vector<StepData>& rollData)
{
    juce::Array<juce::var> array;

    for (const auto& step : rollData)
        array.add (step.toVar());

    return array;
}
} // namespace

UserPattern::UserPattern (const juce::String& patternName, DrumCategory rowCategory, const StepRow& rowSteps, const juce::String& patternGenre,
                          const juce::String& channelName, bool belongsToSubcategory)
    : StoredRow { rowSteps, std::vector<std::uint8_t> (rowSteps.size(), defaultStepVelocity), {}, (int) gridTypeFromStepCount ((int) rowSteps.size()) },
      name (patternName),
      genre (patternGenre),
      category (rowCategory),
      subcategoryName (channelName),
      isSubcategory (belongsToSubcategory)
{
}

juce::var UserPattern::toJson() const
{
    const auto json = jsonObject ({ { "id", id },
                                    { "name", name },
                                    { "genre", genre },
                                    { "category", categoryToWord (category, DrumCategory::Other) },
                                    { "subcategoryName", subcategoryName },
                                    { "isSubcategory", isSubcategory },
                                    { "gridType", gridType },
                                    { "rhythmicType", rhythmicTypeToString (rhythmicType) },
                                    { "typeClassified", typeClassified },
                                    { "steps", bytesToJson (steps) },
                                    { "velocities", bytesToJson (velocities) } });
    auto& object = *json.getDynamicObject();

    if (numBars > 0)
        object.setProperty ("bars", numBars);

    if (std::any_of (rollData.begin(), rollData.end(), std::mem_fn (&StepData::hasRoll)))
        object.setProperty ("rollData", rollDataToJson (rollData));

    object.setProperty ("createdAt", createdAt.toISO8601 (true));
    object.setProperty ("lastUsed", lastUsed.toISO8601 (true));
    object.setProperty ("useCount", useCount);
    return json;
}

UserPattern UserPattern::fromJson (const juce::var& json)
{
    UserPattern pattern;
    pattern.id = json.getProperty ("id", pattern.id).toString();
    pattern.name = json["name"].toString();
    pattern.genre = json["genre"].toString();
    pattern.category = categoryFromString (json.getProperty ("category", "kick").toString());
    pattern.subcategoryName = json["subcategoryName"].toString();
    pattern.isSubcategory = json["isSubcategory"];
    pattern.gridType = (int) gridTypeFromStepCount (clampToInt (json["gridType"]));
    pattern.numBars = std::max (clampToInt (json["bars"]), 0);

    if (const auto typeName = json["rhythmicType"].toString(); typeName.isNotEmpty())
    {
        pattern.rhythmicType = stringToRhythmicType (typeName.toStdString());
        pattern.typeClassified = json["typeClassified"];
    }

    if (json["steps"].isArray())
        pattern.steps = bytesFromJson (json["steps"]);

    pattern.velocities = bytesFromJson (json["velocities"]);
    pattern.velocities.resize (pattern.steps.size(), defaultStepVelocity);

    for (const auto& step : jsonElements (json["rollData"]))
        pattern.rollData.push_back (StepData::fromVar (step));

    pattern.rollData.resize (pattern.steps.size());
    pattern.createdAt = juce::Time::fromISO8601 (json["createdAt"].toString());
    pattern.lastUsed = juce::Time::fromISO8601 (json["lastUsed"].toString());
    pattern.useCount = clampToInt (json["useCount"]);
    return pattern;
}

DrumCategory UserPattern::categoryFromString (const juce::String& text)
{
    const auto word = text.toLowerCase();

    for (const auto& [alias, aliased] : categoryAliases)
        if (word == alias)
            return aliased;

    return categoryFromWord (word);
}

} // namespace kv5
