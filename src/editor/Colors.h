#pragma once

#include "core/Juce.h"

/** The palette of the wave editor's controls. */
namespace kv4juce::Colors
{

inline const juce::Colour background { 0xff2b2b2b };
inline const juce::Colour surface { 0xff3a3a3a };
inline const juce::Colour accent { 0xff00ffff };
inline const juce::Colour accentDark { 0xff00cccc };
inline const juce::Colour text { 0xffffffff };
inline const juce::Colour textSecondary { 0xffcccccc };
inline const juce::Colour border { 0xff555555 };

} // namespace kv4juce::Colors
