#pragma once

#include "core/Juce.h"

namespace kv5
{

/** What a drum sample is. Files store the values; Kick to Other are the classes that the learning classifier predicts. */
enum class DrumCategory
{
    Kick,
    Snare,
    HiHat,
    Tom,
    Cymbal,
    Perc,
    Other,
    Unknown,
    Custom,
    Ride,
    Clap,
    Discard
};

/** The texts and colours of the categories. Values outside the enumeration have the texts of Unknown. */
namespace DrumMapping
{
    /** For the numbers that files store. */
    bool isCategory (int value) noexcept;

    /** What a user may choose from, in the order of buttons and menus. */
    inline constexpr DrumCategory userFacingCategories[] = { DrumCategory::Kick, DrumCategory::Snare,  DrumCategory::HiHat,
                                                             DrumCategory::Tom,  DrumCategory::Cymbal, DrumCategory::Perc,
                                                             DrumCategory::Ride, DrumCategory::Clap,   DrumCategory::Discard };

    /** What users read: "Hi-Hat". */
    const char* getCategoryName (DrumCategory category) noexcept;

    /** The caption of buttons and menu entries: "HIHAT". "?" outside the enumeration. */
    const char* getCategoryLabel (DrumCategory category) noexcept;

    /** The name of a row in pattern maps: "HiHat". */
    const char* getCategoryKey (DrumCategory category) noexcept;

    /** The folder that samples are sorted into: "HiHats". Several categories share one. */
    const char* getCategoryFolderName (DrumCategory category) noexcept;

    /** White outside the enumeration. */
    juce::Colour getCategoryColour (DrumCategory category) noexcept;

    /** Understands names and short forms in any letter case, and trims nothing. Unknown for any other text. */
    DrumCategory getCategoryFromName (const juce::String& name);
} // namespace DrumMapping

/** The guess at one hit inside a loop. Menus use the values as item ids. */
enum class SuggestedCategory
{
    None,
    Kick,
    Snare,
    HiHat,
    OpenHat,
    Clap,
    Tom,
    Rim,
    Perc,
    Crash,
    Ride,
    Ghost,
    Fill
};

/** "OPEN HAT". Values outside the enumeration look like None. */
const char* getSuggestedCategoryName (SuggestedCategory category) noexcept;
juce::Colour getSuggestedCategoryColour (SuggestedCategory category) noexcept;

} // namespace kv5
