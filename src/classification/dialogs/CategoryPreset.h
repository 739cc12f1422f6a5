#pragma once

#include "classification/CustomCategoryManager.h"

namespace kv5
{

/** A named set of rows of the category editor. */
struct CategoryPreset
{
    struct CategoryData
    {
        juce::String name;
        float minFreq = 0.0f; // Hz
        float maxFreq = 20000.0f;
        juce::Colour color;
        juce::String letter { "?" };
        CustomCategory category; ///< The one that a custom row stands for. Without an id in presets of earlier versions.
    };

    /** The preset that always exists. Its custom rows are the stored categories, not a list of its own. */
    static constexpr const char* defaultName = "Default";

    juce::String name;
    std::vector<CategoryData> builtInCategories, customCategories;

    juce::var toVar() const;
    static CategoryPreset fromVar (const juce::var& json);

    static CategoryPreset makeDefault();

    /** For a preset that has no built-in rows of its own. */
    static std::vector<CategoryData> getBuiltInBands();
};

} // namespace kv5
