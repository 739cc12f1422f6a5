#pragma once

#include "classification/DrumCategory.h"

namespace kv5
{

/** A drum category as a tile shows and offers it. */
struct TileCategory
{
    DrumCategory category;
    const char* letter;
    const char* menuName;
};

inline constexpr TileCategory tileCategories[] = {
    { DrumCategory::Kick, "K", "Kick" },
    { DrumCategory::Snare, "S", "Snare" },
    { DrumCategory::HiHat, "H", "HiHat" },
    { DrumCategory::Tom, "T", "Tom" },
    { DrumCategory::Cymbal, "C", "Cymbal" },
    { DrumCategory::Perc, "P", "Percussion" },
};

} // namespace kv5
