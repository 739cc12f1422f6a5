#pragma once

#include "core/Juce.h"

namespace kv5
{

/** For literals with emoji, dots or arrows: juce::String reads a plain literal as ASCII and garbles them. */
inline juce::String utf8 (const char* text)
{
    return juce::String::fromUTF8 (text);
}

/** The key on the user's keyboard that the framework's commandModifier stands for. */
inline juce::String commandKey()
{
#if JUCE_MAC
    return utf8 ("⌘");
#else
    return "Ctrl";
#endif
}

// For the log.
inline juce::String yesOrNo (bool value)
{
    return value ? "YES" : "NO";
}

inline juce::String trueOrFalse (bool value)
{
    return value ? "true" : "false";
}

inline juce::String onOrOff (bool value)
{
    return value ? "ON" : "OFF";
}

} // namespace kv5
