#pragma once

#include "editor/ParameterSpec.h"

namespace kv4juce
{

/** The controls of one effect type, in the order in which the panel shows them. */
struct CatalogueEntry
{
    juce::String effectType;
    std::vector<ParameterSpec> parameters;
};

/** Every effect type of the chain. The parameter ids are also the keys in session and preset files. */
const std::vector<CatalogueEntry>& parameterCatalogue();

/** Empty for a type that the catalogue doesn't have. */
const std::vector<ParameterSpec>& parametersOfEffect (const juce::String& effectType);

} // namespace kv4juce
