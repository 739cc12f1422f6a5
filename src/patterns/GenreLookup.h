#pragma once

#include "core/Juce.h"

/** For the built-in libraries: lists of records that have a name. */
namespace kv5::GenreLookup
{

template <typename Genre>
const Genre* byName (const std::vector<Genre>& library, const juce::String& name)
{
    for (const auto& genre : library)
        if (genre.name.equalsIgnoreCase (name))
            return &genre;

    return nullptr;
}

template <typename Genre>
const Genre* byIndex (const std::vector<Genre>& library, int index)
{
    return juce::isPositiveAndBelow (index, (int) library.size()) ? &library[(size_t) index] : nullptr;
}

template <typename Genre>
juce::StringArray names (const std::vector<Genre>& library)
{
    juce::StringArray list;

    for (const auto& genre : library)
        list.add (genre.name);

    return list;
}

} // namespace kv5::GenreLookup
