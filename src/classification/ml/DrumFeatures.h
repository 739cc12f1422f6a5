#pragma once

#include <array>

namespace kv5::ml
{

/** What the learning classifier knows of one sample. The defaults stand for a sample that could not be measured. */
struct DrumFeatures
{
    float dominantFrequency = 1000.0f; ///< Hz
    float spectralFlatness = 0.5f;
    float attackTimeMs = 10.0f;
    float transientCentroid = 1000.0f; ///< Hz
    float transientRatio = 0.5f;
    float spectralRolloff = 4000.0f; ///< Hz
    float spectralFlux = 0.0f;
    float zeroCrossingRate = 0.1f; ///< Crossings per sample.
    float rmsEnergy = 0.1f;
    float mfcc1 = 0.0f, mfcc2 = 0.0f, mfcc3 = 0.0f, mfcc4 = 0.0f;
};

struct DrumFeatureField
{
    const char* key; ///< In the training data.
    float DrumFeatures::*member;
};

/** Stored models name a feature by its index here. */
inline constexpr std::array<DrumFeatureField, 13> drumFeatureFields { {
    { "dominantFrequency", &DrumFeatures::dominantFrequency },
    { "spectralFlatness", &DrumFeatures::spectralFlatness },
    { "attackTimeMs", &DrumFeatures::attackTimeMs },
    { "transientCentroid", &DrumFeatures::transientCentroid },
    { "transientRatio", &DrumFeatures::transientRatio },
    { "spectralRolloff", &DrumFeatures::spectralRolloff },
    { "spectralFlux", &DrumFeatures::spectralFlux },
    { "zeroCrossingRate", &DrumFeatures::zeroCrossingRate },
    { "rmsEnergy", &DrumFeatures::rmsEnergy },
    { "mfcc1", &DrumFeatures::mfcc1 },
    { "mfcc2", &DrumFeatures::mfcc2 },
    { "mfcc3", &DrumFeatures::mfcc3 },
    { "mfcc4", &DrumFeatures::mfcc4 },
} };

} // namespace kv5::ml
