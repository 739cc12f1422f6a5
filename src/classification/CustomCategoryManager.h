#pragma once

#include "core/Juce.h"
#include "classification/DrumCategory.h"

namespace kv5
{

/** A drum category defined by the user: a frequency range within one of the built-in categories. */
struct CustomCategory
{
    juce::String name;
    float minFrequency = 20.0f; // Hz, inclusive like the upper bound
    float maxFrequency = 250.0f;
    juce::Colour color;
    juce::String letter { "?" };
    int priority = 100; // lower values come first
    bool enabled = true;
    DrumCategory baseCategory = DrumCategory::Perc;
    juce::Uuid id = juce::Uuid::null();

    static CustomCategory fromVar (const juce::var& json);
};

/** The process-wide store of the user's drum categories. */
class CustomCategoryManager
{
public:
    /** The first call reads the saved categories. */
    static CustomCategoryManager& getInstance();

    CustomCategoryManager();

    /** Replaces the list by what the file holds. A file that can't be understood leaves the list as it is. */
    void load();

    /** In ascending priority. */
    const std::vector<CustomCategory>& getCategories() const { return categories; }

    juce::File getConfigFile() const;

private:
    std::vector<CustomCategory> categories;

    JUCE_DECLARE_NON_COPYABLE (CustomCategoryManager)
};

} // namespace kv5
