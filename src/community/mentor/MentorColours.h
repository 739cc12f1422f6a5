#pragma once

#include "core/Juce.h"

/** What the parts of the tutorial page have in common. */
namespace kv5::mentorColours
{

inline const juce::Colour kBg { 0xff181818 };
inline const juce::Colour kAccent { 0xff3a86ff };
inline const juce::Colour kDone { 0xff4caf50 };

} // namespace kv5::mentorColours
