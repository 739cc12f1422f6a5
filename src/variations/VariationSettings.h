#pragma once

#include "variations/VariationTypes.h"

namespace kv5
{

/** One of the effect toggles, as the settings file and the user know it. */
struct EffectSwitch
{
    bool EffectToggles::*field;
    const char* key;
    const char* group;
    const char* label; ///< Null for a switch that is stored but not offered, since it changes no sound.

    /** Group by group. */
    static const std::array<EffectSwitch, 25>& all();
};

/** The user's options for variations. The defaults are those of a missing settings file. */
struct VariationSettings
{
    juce::String defaultEngine;
    double mutationRate = 1.0;
    double mutationStrength = 1.0;
    bool preserveADSR = true;
    EffectToggles toggles;

    /** Reads the settings file once. The fallback stands in for a default engine that was never stored. */
    static VariationSettings load (const juce::String& fallbackEngine = "dynamic");

    /** False when the settings file could not be written. */
    bool save() const;

    /** Tells the running program of all but the toggles, which every request reads from the file. */
    void announce() const;
};

} // namespace kv5
