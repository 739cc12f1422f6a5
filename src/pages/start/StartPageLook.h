#pragma once

#include "core/Juce.h"

/** What the banner and the drop targets of the start page have in common: dark cards with a cyan edge. */
namespace kv5::StartPageLook
{

inline const juce::Colour cyan { 0xff00ffff };
inline const juce::Colour gold { 0xffffd700 };
inline const juce::Colour card { 0xff1a1a1a };

constexpr float cardCorner = 6.0f;
constexpr float dropZoneCorner = 10.0f;

inline void clipToCard (juce::Graphics& g, juce::Rectangle<float> bounds)
{
    juce::Path shape;
    shape.addRoundedRectangle (bounds, cardCorner);
    g.reduceClipRegion (shape);
}

inline void outlineCard (juce::Graphics& g, juce::Rectangle<float> bounds, float opacity, float thickness)
{
    g.setColour (cyan.withAlpha (opacity));
    g.drawRoundedRectangle (bounds.reduced (1.0f), cardCorner, thickness);
}

/** Lights a drop zone up while files are dragged over it. */
inline void highlightDropZone (juce::Graphics& g, juce::Rectangle<float> zone, float outlineThickness)
{
    g.setColour (cyan.withAlpha (0.25f));
    g.fillRoundedRectangle (zone, dropZoneCorner);
    g.setColour (cyan);
    g.drawRoundedRectangle (zone, dropZoneCorner, outlineThickness);
}

} // namespace kv5::StartPageLook
