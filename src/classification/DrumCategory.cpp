#include "classification/DrumCategory.h"

namespace kv5
{

namespace
{
    struct CategoryRow
    {
        const char *name, *label, *key, *folderName;
        juce::uint32 argb;
    };

    // clang-format off
    constexpr CategoryRow categoryRows[] = {
        { "Kick",    "KICK",    "Kick",       "Kicks",      0xffff0066 },
        { "Snare",   "SNARE",   "Snare",      "Snares",     0xff00ffff },
        { "Hi-Hat",  "HIHAT",   "HiHat",      "HiHats",     0xff00ff66 },
        { "Tom",     "TOM",     "Tom",        "Toms",       0xffffff00 },
        { "Cymbal",  "CYMBAL",  "Cymbal",     "Cymbals",    0xff66ff00 },
        { "Perc",    "PERC",    "Percussion", "Percussion", 0xffffdd44 },
        { "Other",   "OTHER",   "Other",      "Other",      0xff888888 },
        { "Unknown", "UNKNOWN", "Unknown",    "Other",      0xff666666 },
        { "Custom",  "CUSTOM",  "Custom",     "Other",      0xffcd853f },
        { "Ride",    "RIDE",    "Ride",       "Cymbals",    0xffaa66ff },
        { "Clap",    "CLAP",    "Clap",       "Claps",      0xffff9966 },
        { "Discard", "DISCARD", "Discard",    "Other",      0xff444444 },
    };

    constexpr CategoryRow noCategory { "Unknown", "?", "Unknown", "Other", 0xffffffff };

    constexpr std::pair<DrumCategory, std::array<const char*, 4>> categoryWords[] = {
        { DrumCategory::Kick,    { "kick", "k" } },
        { DrumCategory::Snare,   { "snare", "s", "sn" } },
        { DrumCategory::HiHat,   { "hihat", "hi-hat", "hh", "h" } },
        { DrumCategory::Tom,     { "tom", "t" } },
        { DrumCategory::Cymbal,  { "cymbal", "crash", "c", "cy" } },
        { DrumCategory::Perc,    { "perc", "percussion", "p" } },
        { DrumCategory::Ride,    { "ride", "r" } },
        { DrumCategory::Clap,    { "clap", "cl" } },
        { DrumCategory::Discard, { "discard", "x" } },
        { DrumCategory::Other,   { "other", "o" } },
        { DrumCategory::Custom,  { "custom" } },
    };

    struct SuggestionRow
    {
        const char* label;
        juce::uint32 argb;
    };

    constexpr SuggestionRow suggestionRows[] = {
        { "???",      0xff666666 },
        { "KICK",     0xffff4444 },
        { "SNARE",    0xff00ffff },
        { "HIHAT",    0xff44ff44 },
        { "OPEN HAT", 0xff88ff88 },
        { "CLAP",     0xffff88ff },
        { "TOM",      0xffff8844 },
        { "RIM",      0xffffcc44 },
        { "PERC",     0xffffaa00 },
        { "CRASH",    0xffffff44 },
        { "RIDE",     0xff88ffff },
        { "GHOST",    0xff888888 },
        { "FILL",     0xffaa88ff },
    };
    // clang-format on

    const CategoryRow& rowOf (DrumCategory category) noexcept
    {
        return (size_t) category < std::size (categoryRows) ? categoryRows[(size_t) category] : noCategory;
    }

    const SuggestionRow& rowOf (SuggestedCategory category) noexcept
    {
        return suggestionRows[(size_t) category < std::size (suggestionRows) ? (size_t) category : 0];
    }
} // namespace

bool DrumMapping::isCategory (int value) noexcept
{
    return juce::isPositiveAndBelow (value, std::size (categoryRows));
}

const char* DrumMapping::getCategoryName (DrumCategory category) noexcept
{
    return rowOf (category).name;
}

const char* DrumMapping::getCategoryLabel (DrumCategory category) noexcept
{
    return rowOf (category).label;
}

const char* DrumMapping::getCategoryKey (DrumCategory category) noexcept
{
    return rowOf (category).key;
}

const char* DrumMapping::getCategoryFolderName (DrumCategory category) noexcept
{
    return rowOf (category).folderName;
}

juce::Colour DrumMapping::getCategoryColour (DrumCategory category) noexcept
{
    return juce::Colour (rowOf (category).argb);
}

DrumCategory DrumMapping::getCategoryFromName (const juce::String& name)
{
    const auto lowerCase = name.toLowerCase();

    for (const auto& [category, words] : categoryWords)
        for (const auto* word : words)
            if (word != nullptr && lowerCase == word)
                return category;

    return DrumCategory::Unknown;
}

const char* getSuggestedCategoryName (SuggestedCategory category) noexcept
{
    return rowOf (category).label;
}

juce::Colour getSuggestedCategoryColour (SuggestedCategory category) noexcept
{
    return juce::Colour (rowOf (category).argb);
}

} // namespace kv5
