#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Void for text that isn't JSON. Unlike juce::JSON::parse it reads emoji back: JSON escapes them in two halves, of
    which the framework makes two broken characters. An escaped zero, at which the framework gives up, is dropped.
*/
juce::var parseJson (const juce::String& text);
juce::var parseJson (const juce::File& file);

/** An object with these properties, in this order. */
juce::var jsonObject (std::initializer_list<juce::NamedValueSet::NamedValue> properties);

/** var::isObject() holds for arrays too. */
bool isJsonObject (const juce::var& value) noexcept;

/** The elements of an array, which live as long as it does; none for any other value. */
const juce::Array<juce::var>& jsonElements (const juce::var& value);

/** The files whose paths an array holds. */
std::vector<juce::File> filesAt (const juce::var& paths);

} // namespace kv5
