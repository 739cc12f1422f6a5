#include "classification/CustomCategoryManager.h"
#include "core/DataPaths.h"

namespace kv5
{

static void log (const juce::String& message)
{
    juce::Logger::writeToLog ("[CustomCategoryManager] " + message);
}

/** Categories that no custom one can refine read as percussion. */
static DrumCategory baseCategoryFrom (int storedValue)
{
    const auto isKnown = storedValue >= (int) DrumCategory::Kick && storedValue <= (int) DrumCategory::Custom;
    return isKnown ? (DrumCategory) storedValue : DrumCategory::Perc;
}

CustomCategory CustomCategory::fromVar (const juce::var& json)
{
    CustomCategory category;

    if (! json.isObject())
        return category;

    const auto letter = json["letter"].toString().substring (0, 2).toUpperCase();

    category.name = json["name"].toString();
    category.minFrequency = json["minFrequency"];
    category.maxFrequency = json["maxFrequency"];
    category.color = juce::Colour::fromString (json["color"].toString());
    category.letter = letter.isNotEmpty() ? letter : "?";
    category.priority = json["priority"];
    category.enabled = json["enabled"];
    category.baseCategory = baseCategoryFrom (json["baseCategory"]);
    category.id = juce::Uuid (json["id"].toString());
    return category;
}

CustomCategoryManager& CustomCategoryManager::getInstance()
{
    static CustomCategoryManager instance;
    return instance;
}

CustomCategoryManager::CustomCategoryManager()
{
    log ("=== INITIALIZING ===");
    load();
    log ("Loaded " + juce::String (categories.size()) + " custom categories");
}

juce::File CustomCategoryManager::getConfigFile() const
{
    return DataPaths::getUserDataDirectory().getChildFile ("custom_categories.json");
}

void CustomCategoryManager::load()
{
    const auto file = getConfigFile();

    if (! file.existsAsFile())
    {
        categories.clear();
        log ("No config file found, starting with empty categories");
        return;
    }

    log ("Loading from: " + file.getFullPathName());

    if (const auto json = juce::JSON::parse (file); json["categories"].isArray())
    {
        categories.clear();

        for (const auto& element : *json["categories"].getArray())
            categories.push_back (CustomCategory::fromVar (element));

        std::stable_sort (categories.begin(), categories.end(), [] (const auto& a, const auto& b) { return a.priority < b.priority; });
    }

    log ("Loaded " + juce::String (categories.size()) + " categories");
}

} // namespace kv5
