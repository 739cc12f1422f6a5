#pragma once

#include "core/Juce.h"

namespace kv5
{

/** What an exception says, for the user. A failed allocation only gives the name of its type; a library may pass
    that name on in an exception of its own, or words that name its sources.
*/
inline juce::String describeError (const std::exception& error)
{
    const auto text = juce::String::fromUTF8 (error.what());
    const auto isLackOfMemory = dynamic_cast<const std::bad_alloc*> (&error) != nullptr || text.contains ("std::bad_alloc")
                             || text.contains ("Failed to allocate memory");
    return isLackOfMemory ? "Not enough memory" : text;
}

} // namespace kv5
