#pragma once

#include "core/Juce.h"

namespace kv4juce
{

enum class ParameterType
{
    Slider,
    Knob,
    Button,
    Toggle,
    Dropdown
};

/** One parameter of an effect as the editor shows it. Values are in the effect's own units. */
struct ParameterSpec
{
    juce::String id;
    juce::String label;
    ParameterType type = ParameterType::Slider;
    float minValue = 0.0f;
    float maxValue = 1.0f;
    float defaultValue = 0.5f; ///< Heard only where EffectType::startsAsShown. A dropdown truncates it to the index of a choice.
    float step = 0.01f;
    juce::String unit;         ///< With "%" the values are fractions: 1 reads "100 %".
    juce::StringArray choices;
    bool reserved = false;
};

} // namespace kv4juce
