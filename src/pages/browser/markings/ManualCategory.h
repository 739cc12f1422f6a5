#pragma once

#include "classification/CustomCategoryManager.h"

namespace kv5
{

/** What the user chose for some samples: a built-in category, one of their own, or Other for "automatic". */
struct ManualCategory
{
    static ManualCategory of (DrumCategory builtIn) { return { builtIn, DrumMapping::getCategoryColour (builtIn), {} }; }
    static ManualCategory of (const CustomCategory& custom) { return { DrumCategory::Custom, custom.color, custom.id.toString() }; }

    /** The first enabled user category of that colour. Without one the samples only keep the colour. */
    static ManualCategory ofCustomColour (juce::Colour customColour)
    {
        for (const auto& custom : CustomCategoryManager::getInstance().getCategories())
            if (custom.enabled && custom.color == customColour)
                return of (custom);

        return { DrumCategory::Custom, customColour, {} };
    }

    bool isAutomatic() const noexcept { return category == DrumCategory::Other; }
    bool isBuiltIn() const noexcept { return category != DrumCategory::Custom && ! isAutomatic(); }

    DrumCategory category;
    juce::Colour colour;
    juce::String customId;
};

} // namespace kv5
