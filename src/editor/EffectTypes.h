#pragma once

#include "editor/ParameterValues.h"
#include "editor/effects/EffectProcessor.h"

namespace kv4juce
{

/** An effect that can be added to the chain. */
struct EffectType
{
    const char* type; ///< Stands in users' sessions and presets.
    int menuId;       ///< Its hundreds count the sub-menus from 1.
    const char* menuName;
    std::unique_ptr<EffectProcessor> (*create)();
    bool startsAsShown = false; ///< A new entry is set to the defaults of its controls, instead of keeping the effect's own.
};

/** In the order of their menu. */
const std::vector<EffectType>& effectTypes();

/** The values that a new entry starts with. What is not among them starts at the effect's own default. */
ParameterValues getInitialParameters (const juce::String& effectType);

} // namespace kv4juce
