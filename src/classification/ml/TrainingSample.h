#pragma once

#include "classification/HitTags.h"
#include "classification/ml/DrumFeatures.h"

namespace kv5::ml
{

/** The model knows DrumCategory::Kick to DrumCategory::Other. */
inline constexpr int numModelClasses = 7;

constexpr bool isModelClass (int label) noexcept
{
    return label >= 0 && label < numModelClasses;
}

/** One example that the user has given the learning classifier. */
struct TrainingSample
{
    DrumFeatures features;
    int label = 0; ///< A DrumCategory, or -1 for one of the user's own categories.
    HitTags tags = HitTag::None;
    juce::String filePath; ///< May be empty.
    juce::Time timestamp;
    juce::String customCategoryId;
};

} // namespace kv5::ml
