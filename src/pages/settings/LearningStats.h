#pragma once

#include "classification/CustomCategoryManager.h"
#include "classification/ml/LabeledHit.h"

namespace kv5
{

/** How many training samples one label has. */
struct CategoryStats
{
    juce::String name;
    int count = 0;
    juce::Colour colour;
    float ratio = 0.0f; ///< Of the largest count.
};

/** A labelled hit in a plane: x runs from low to high and y from loose to tight, each from 0 to 1. */
struct FeaturePoint
{
    float x = 0.0f, y = 0.0f;
    ml::HitTags tags = ml::HitTag::None;
    juce::Colour colour;
};

/** Seven rows for the samples with exactly one built-in label, then one for each custom category that has samples. */
std::vector<CategoryStats> summariseTraining (const std::map<ml::HitTags, int>& countsByTag,
                                              const std::map<juce::String, int>& countsByCustomId,
                                              const std::vector<CustomCategory>& customCategories);

/** Hits without tags are left out. */
std::vector<FeaturePoint> projectHits (const std::vector<ml::LabeledHit>& hits);

/** That of the first label among the tags, in the order of the rows. */
juce::Colour labelColour (ml::HitTags tags);

} // namespace kv5
