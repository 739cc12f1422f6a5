#pragma once

#include "classification/DrumCategory.h"

namespace kv5
{

/** A drum category as a tile shows and offers it. */
struct TileCategory
{
    DrumCategory category;
    const char* letter;
    juce::uint32 colour;
    const char* menuName;
};

inline constexpr TileCategory tileCategories[] = {
    { DrumCategory::Kick, "K", 0xffff0066, "Kick" },
    { DrumCategory::Snare, "S", 0xff00ffff, "Snare" },
    { DrumCategory::HiHat, "H", 0xff00ff66, "HiHat" },
    { DrumCategory::Tom, "T", 0xffffff00, "Tom" },
    { DrumCategory::Cymbal, "C", 0xff66ff00, "Cymbal" },
    { DrumCategory::Perc, "P", 0xffffdd44, "Percussion" },
};

} // namespace kv5
