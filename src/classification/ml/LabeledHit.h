#pragma once

#include "classification/HitTags.h"

namespace kv5::ml
{

/** What one hit inside a loop sounds like, in values that lie about between 0 and 1. */
struct SpectralFingerprint
{
    static constexpr std::array BAND_NAMES { "SUB", "LOW", "L-MID", "MID", "HIGH", "AIR" };

    std::array<float, BAND_NAMES.size()> bandEnergies {}; ///< They sum to 1.
    float transientStrength = 0.0f;
    float spectralCentroid = 0.0f;
    float attackTimeMs = 0.0f; ///< In units of 50 ms, despite the name that the files give it.
    float crestFactor = 0.0f;
    float zeroCrossingRate = 0.0f;
    float decayFactor = 0.0f; ///< Negative for a hit that swells.
    float temporalCentroid = 0.0f;

    /** Always finite, so that it can be sorted by. */
    float distanceTo (const SpectralFingerprint& other) const noexcept;

    juce::var toJson() const;
    static SpectralFingerprint fromJson (const juce::var& json);
};

/** A hit of which the user has said what it is. */
struct LabeledHit
{
    juce::String id;
    SpectralFingerprint fingerprint;
    HitTags userTags = HitTag::None;
    float timeSeconds = 0.0f; ///< In the source.
    float strength = 0.0f;
    juce::String sourceFile;
    juce::int64 labeledAt = 0; ///< Milliseconds since 1970.

    juce::var toJson() const;
    static LabeledHit fromJson (const juce::var& json);
};

} // namespace kv5::ml
