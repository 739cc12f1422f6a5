#pragma once

#include "variations/engines/AudioQualityAnalyzer.h"
#include "variations/engines/EngineParameters.h"

namespace kv5
{

/** How much of the creative engine's effects a kind of drum can bear. */
struct DrumCharacter
{
    struct Bounds
    {
        double min, max;
    };

    /** How well three bands take an effect. The effect as a whole is scaled by their mean. */
    struct Weights
    {
        float low, mid, high;

        float mean() const noexcept { return (low + mid + high) * 0.33333334f; }

        juce::String toString() const
        {
            using engine::fixed;
            return fixed (mean(), 2) + " (low=" + fixed (low, 2) + ", mid=" + fixed (mid, 2) + ", high=" + fixed (high, 2) + ")";
        }
    };

    Bounds reverbDecay, delayCutoffHz, chorusDepth, pitchRatio;
    Weights chorus, reverb;

    static const DrumCharacter& of (FrequencyProfile::DrumType type) noexcept
    {
        static constexpr DrumCharacter
            //      reverb decay  delay cutoff    chorus depth    pitch ratio   chorus weights        reverb weights
            kick  { { 0.3, 0.6 }, { 200, 800 },   { 0.1, 0.25 },  { 0.5, 1.3 }, { 0.1f, 0.4f, 0.7f }, { 0.3f, 0.6f, 0.5f } },
            snare { { 0.4, 0.8 }, { 500, 5000 },  { 0.15, 0.35 }, { 0.5, 1.8 }, { 0.3f, 0.8f, 0.9f }, { 0.4f, 0.7f, 0.6f } },
            tom   { { 0.5, 0.8 }, { 500, 5000 },  { 0.15, 0.35 }, { 0.5, 1.8 }, { 0.4f, 0.7f, 0.8f }, { 0.5f, 0.8f, 0.5f } },
            metal { { 0.2, 0.5 }, { 2000, 8000 }, { 0.1, 0.2 },   { 0.8, 1.2 }, { 0.1f, 0.5f, 1.0f }, { 0.2f, 0.4f, 0.7f } },
            other { { 0.3, 0.7 }, { 500, 5000 },  { 0.1, 0.4 },   { 0.5, 1.8 }, { 0.3f, 0.7f, 1.0f }, { 0.5f, 0.7f, 0.4f } };

        switch (type)
        {
            case FrequencyProfile::KICK: return kick;
            case FrequencyProfile::SNARE: return snare;
            case FrequencyProfile::TOM: return tom;
            case FrequencyProfile::HIHAT:
            case FrequencyProfile::CYMBAL: return metal;
            case FrequencyProfile::UNKNOWN: break;
        }

        return other;
    }
};

} // namespace kv5
