#pragma once

#include "editor/ParameterValues.h"

namespace kv4juce
{

/** What a list of presets shows without opening their files. */
struct PresetMetadata
{
    juce::String presetId; ///< Also the stem of the preset's file.
    juce::String name, description, category, author;
    juce::Time createdAt, modifiedAt;
    int effectCount = 0;

    juce::var toVar() const;
    static PresetMetadata fromVar (const juce::var& json);
};

/** One effect of a preset. */
struct EffectPresetData
{
    juce::String effectType, effectName;
    ParameterValues parameters;
    bool enabled = true, bypassed = false;

    juce::var toVar() const;
    static EffectPresetData fromVar (const juce::var& json);
};

/** A chain of effects under a name. Reading never fails: what is not an object gives an empty record. */
struct EffectChainPreset
{
    PresetMetadata metadata;
    std::vector<EffectPresetData> effects;

    juce::var toVar() const;
    static EffectChainPreset fromVar (const juce::var& json);
};

} // namespace kv4juce
