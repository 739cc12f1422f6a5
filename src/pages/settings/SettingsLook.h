#pragma once

#include "core/Juce.h"

/** The colours, type and small drawings that the settings dialog and its panels share. */
namespace kv5::SettingsLook
{

inline const juce::Colour backgroundColour { 0xff1a1a2e };
inline const juce::Colour boxColour { 0xff252540 };
inline const juce::Colour accentColour { 0xff00ffff };
inline const juce::Colour textColour { 0xffe0e0e0 };
inline const juce::Colour dimTextColour { 0xff808090 };

struct TextStyle
{
    float height;
    int fontStyle;
    juce::Colour colour;

    TextStyle in (juce::Colour other) const { return { height, fontStyle, other }; }

    /** Makes it the graphics context's font and colour. */
    void use (juce::Graphics&) const;

    /** One line, with an ellipsis when it is too long. */
    void draw (juce::Graphics&, const juce::String& text, juce::Rectangle<int> area, juce::Justification = juce::Justification::centredLeft) const;
};

inline const TextStyle headingStyle { 16.0f, juce::Font::bold, textColour };
inline const TextStyle captionStyle { 14.0f, juce::Font::bold, textColour };
inline const TextStyle valueStyle { 14.0f, juce::Font::plain, textColour };
inline const TextStyle hintStyle { 11.0f, juce::Font::plain, dimTextColour };

void addLabel (juce::Component& parent, juce::Label&, const juce::String& text, const TextStyle&);
void addBox (juce::Component& parent, juce::ComboBox&, float outlineOpacity, std::function<void()> onChange);
void addButton (juce::Component& parent, juce::TextButton&, juce::Colour, std::function<void()> onClick);

/** Shares the row among the buttons; the last one takes what the division leaves over. */
void layOutTabs (const std::vector<juce::Button*>& buttons, juce::Rectangle<int> row);

/** The faint rounded box behind a group of controls. */
void paintSection (juce::Graphics&, juce::Rectangle<int> area, float outlineOpacity);

} // namespace kv5::SettingsLook
