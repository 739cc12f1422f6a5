#pragma once

#include "core/Juce.h"

/** What the chat and the community page look alike in. */
namespace kv5::communityLook
{

inline const juce::Colour background { 0xff0d1117 }, band { 0xff1a1a1a }, face { 0xff2a2a2a };
inline const juce::Colour cyan { 0xff00ffff }, gold { 0xffffd700 }, confirmFace { 0xff00aa00 }, errorText { 0xffff6666 };
inline const juce::Colour white { 0xffffffff };

constexpr int headerHeight = 40;

/** Cuts the header off the page and returns the room for its controls, clear of the window's version button. */
inline juce::Rectangle<int> takeHeader (juce::Rectangle<int>& page)
{
    return page.removeFromTop (headerHeight).reduced (8, 4).withTrimmedRight (24);
}

inline void style (juce::TextButton& button, juce::Colour faceColour, juce::Colour textColour)
{
    button.setColour (juce::TextButton::buttonColourId, faceColour);
    button.setColour (juce::TextButton::textColourOffId, textColour);
}

inline void style (juce::Label& label, const juce::Font& font, juce::Colour colour, juce::Justification justification = juce::Justification::centredLeft)
{
    label.setFont (font);
    label.setColour (juce::Label::textColourId, colour);
    label.setJustificationType (justification);
}

inline void style (juce::TextEditor& input, const juce::String& placeholder)
{
    input.setJustification (juce::Justification::centredLeft);
    input.setTextToShowWhenEmpty (placeholder, juce::Colour (0xff666666));
    input.setColour (juce::TextEditor::backgroundColourId, band);
    input.setColour (juce::TextEditor::textColourId, white);
    input.setColour (juce::TextEditor::outlineColourId, cyan.withAlpha (0.3f));
}

/** The program's buttons look the same when they are disabled, so one that waits for an answer is dimmed as well. */
inline void setWaiting (juce::Button& button, bool isWaiting)
{
    button.setEnabled (! isWaiting);
    button.setAlpha (isWaiting ? 0.5f : 1.0f);
}

/** A strip across the page, with a line along its inner edge. */
inline void paintBand (juce::Graphics& g, juce::Rectangle<int> area, int lineY)
{
    g.setColour (band);
    g.fillRect (area);
    g.setColour (cyan.withAlpha (0.3f));
    g.drawLine (0.0f, (float) lineY, (float) area.getWidth(), (float) lineY, 1.0f);
}

inline void paintPage (juce::Graphics& g, juce::Rectangle<int> bounds)
{
    g.fillAll (background);
    paintBand (g, bounds.removeFromTop (headerHeight), headerHeight);
}

} // namespace kv5::communityLook
