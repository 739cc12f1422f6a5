#include "classification/dialogs/CategoryPreset.h"
#include "core/EventBus.h"

namespace kv5
{

namespace
{
using Entries = std::vector<CategoryPreset::CategoryData>;

enum class Letters
{
    without,
    with
};

juce::var entriesToVar (const Entries& entries, Letters letters)
{
    juce::Array<juce::var> elements;

    for (const auto& entry : entries)
    {
        const auto element = makePayload ({ { "name", entry.name },
                                            { "minFreq", (double) entry.minFreq },
                                            { "maxFreq", (double) entry.maxFreq },
                                            { "color", entry.color.toString() } });

        if (letters == Letters::with)
        {
            element.getDynamicObject()->setProperty ("letter", entry.letter);
            element.getDynamicObject()->setProperty ("category", entry.category.toVar());
        }

        elements.add (element);
    }

    return elements;
}

Entries entriesFromVar (const juce::var& json, Letters letters)
{
    Entries entries;

    if (const auto* elements = json.getArray())
        for (const auto& element : *elements)
            entries.push_back ({ element["name"].toString(),
                                 element.getProperty ("minFreq", 0.0),
                                 element.getProperty ("maxFreq", 20000.0),
                                 juce::Colour::fromString (element.getProperty ("color", "FF888888").toString()),
                                 letters == Letters::with ? CustomCategory::letterOrPlaceholder (element["letter"].toString()) : "?",
                                 CustomCategory::fromVar (element["category"]) });

    return entries;
}
} // namespace

juce::var CategoryPreset::toVar() const
{
    return makePayload ({ { "name", name },
                          { "builtIn", entriesToVar (builtInCategories, Letters::without) },
                          { "custom", entriesToVar (customCategories, Letters::with) } });
}

CategoryPreset CategoryPreset::fromVar (const juce::var& json)
{
    return { json["name"].toString(), entriesFromVar (json["builtIn"], Letters::without), entriesFromVar (json["custom"], Letters::with) };
}

std::vector<CategoryPreset::CategoryData> CategoryPreset::getBuiltInBands()
{
    Entries bands;

    for (const auto& band : CustomCategoryManager::getBuiltInCategories())
        bands.push_back ({ band.name, band.minFrequency, band.maxFrequency, band.color });

    return bands;
}

CategoryPreset CategoryPreset::makeDefault()
{
    auto bands = getBuiltInBands();
    bands[2].name = "Perc"; // as the menus call what lies between snares and hi-hats
    return { defaultName, bands, {} };
}

} // namespace kv5
