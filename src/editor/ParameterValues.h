#pragma once

#include "core/Juce.h"

namespace kv4juce
{

/** The values of one effect, by parameter id. */
using ParameterValues = std::map<juce::String, float>;

/** An object with a number for each parameter. */
inline juce::var parameterValuesToVar (const ParameterValues& values)
{
    const juce::DynamicObject::Ptr object (new juce::DynamicObject());

    for (const auto& [id, value] : values)
        if (id.isNotEmpty())
            object->setProperty (id, (double) value);

    return object.get();
}

/** None for what is not an object. */
inline ParameterValues parameterValuesFromVar (const juce::var& json)
{
    ParameterValues values;

    if (auto* object = json.getDynamicObject())
        for (const auto& property : object->getProperties())
            values[property.name.toString()] = (float) property.value;

    return values;
}

} // namespace kv4juce
