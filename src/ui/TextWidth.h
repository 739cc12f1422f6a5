#pragma once

#include "core/Juce.h"

namespace kv5
{

/** In whole pixels, rounded up. The framework's own functions for it differ between its versions. */
inline int getTextWidth (const juce::Font& font, const juce::String& text)
{
    juce::GlyphArrangement glyphs;
    glyphs.addLineOfText (font, text, 0.0f, 0.0f);
    return (int) std::ceil (glyphs.getBoundingBox (0, -1, true).getWidth());
}

} // namespace kv5
