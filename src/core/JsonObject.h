#pragma once

#include "core/Juce.h"

namespace kv5
{

/** An object with these properties, in this order. */
inline juce::var jsonObject (std::initializer_list<juce::NamedValueSet::NamedValue> properties)
{
    const juce::DynamicObject::Ptr object (new juce::DynamicObject());
    object->getProperties() = properties;
    return object.get();
}

/** var::isObject() holds for arrays too. */
inline bool isJsonObject (const juce::var& value) noexcept
{
    return value.getDynamicObject() != nullptr;
}

/** The elements of an array, which live as long as it does; none for any other value. */
inline const juce::Array<juce::var>& jsonElements (const juce::var& value) noexcept
{
    static const auto* const none = new juce::Array<juce::var>();
    return value.isArray() ? *value.getArray() : *none;
}

} // namespace kv5
