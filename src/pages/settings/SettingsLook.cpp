#include "pages/settings/SettingsLook.h"

namespace kv5::SettingsLook
{

void TextStyle::use (juce::Graphics& g) const
{
    g.setFont (juce::Font (height, fontStyle));
    g.setColour (colour);
}

void TextStyle::draw (juce::Graphics& g, const juce::String& text, juce::Rectangle<int> area, juce::Justification justification) const
{
    use (g);
    g.drawText (text, area, justification, true);
}

void addLabel (juce::Component& parent, juce::Label& label, const juce::String& text, const TextStyle& style)
{
    label.setText (text, juce::dontSendNotification);
    label.setFont (juce::Font (style.height, style.fontStyle));
    label.setColour (juce::Label::textColourId, style.colour);
    parent.addAndMakeVisible (label);
}

void addBox (juce::Component& parent, juce::ComboBox& box, float outlineOpacity, std::function<void()> onChange)
{
    box.setColour (juce::ComboBox::backgroundColourId, boxColour);
    box.setColour (juce::ComboBox::textColourId, textColour);
    box.setColour (juce::ComboBox::outlineColourId, accentColour.withAlpha (outlineOpacity));
    box.onChange = std::move (onChange);
    parent.addAndMakeVisible (box);
}

void addButton (juce::Component& parent, juce::TextButton& button, juce::Colour colour, std::function<void()> onClick)
{
    button.setColour (juce::TextButton::buttonColourId, colour);
    button.setColour (juce::TextButton::textColourOffId, textColour);
    button.onClick = std::move (onClick);
    parent.addAndMakeVisible (button);
}

void layOutTabs (const std::vector<juce::Button*>& buttons, juce::Rectangle<int> row)
{
    const auto slotWidth = row.getWidth() / std::max (1, (int) buttons.size());

    for (auto* button : buttons)
        button->setBounds ((button == buttons.back() ? row : row.removeFromLeft (slotWidth)).reduced (2));
}

void paintSection (juce::Graphics& g, juce::Rectangle<int> area, float outlineOpacity)
{
    constexpr float corner = 4.0f;
    g.setColour (boxColour.withAlpha (0.3f));
    g.fillRoundedRectangle (area.toFloat(), corner);
    g.setColour (accentColour.withAlpha (outlineOpacity));
    g.drawRoundedRectangle (area.toFloat(), corner, 1.0f);
}

} // namespace kv5::SettingsLook
