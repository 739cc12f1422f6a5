#pragma once

#include "core/Juce.h"

namespace kv5
{

/** How the parts of the learn dialog look. */
struct LearnLook
{
    inline static const juce::Colour background { 0xff1a1a2e }, panel { 0xff2a2a3e }, outline { 0xff3a3a4a }, cellOff { 0xff252535 },
        cellHover { 0xff353545 }, text { 0xffe0e0e0 }, accent { 0xff00ffff }, triplet { 0xff00ff88 }, waveform { 0xff4488ff },
        waveformBackground { 0xff151525 }, gridLine { 0x80ffffff }, discarded { 0xff666666 };

    static void dress (juce::Label& label, const juce::Font& font, juce::Colour colour = text)
    {
        label.setFont (font);
        label.setColour (juce::Label::textColourId, colour);
        label.setBorderSize ({});
    }

    static void dress (juce::TextEditor& editor, float fontHeight = 13.0f, juce::Justification justification = juce::Justification::centredLeft)
    {
        editor.setFont (fontHeight);
        editor.setJustification (justification);
        editor.setIndents (4, 0);
        editor.setColour (juce::TextEditor::backgroundColourId, cellOff);
        editor.setColour (juce::TextEditor::textColourId, text);
        editor.setColour (juce::TextEditor::outlineColourId, outline);
    }

    static void dress (juce::ComboBox& box)
    {
        box.setColour (juce::ComboBox::backgroundColourId, cellOff);
        box.setColour (juce::ComboBox::textColourId, text);
        box.setColour (juce::ComboBox::outlineColourId, outline);
    }

    struct Slot
    {
        juce::Component& component;
        int width, gapAfter = 0;
    };

    /** Returns what is left of the line. */
    static juce::Rectangle<int> layOutLine (juce::Rectangle<int> line, std::initializer_list<Slot> slots)
    {
        for (const auto& slot : slots)
        {
            slot.component.setBounds (line.removeFromLeft (slot.width));
            line.removeFromLeft (slot.gapAfter);
        }

        return line;
    }
};

} // namespace kv5
