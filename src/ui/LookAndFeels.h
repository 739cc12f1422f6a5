#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The look of the whole program, the framework's default while the window exists. */
class Kv5LookAndFeel : public juce::LookAndFeel_V4
{
public:
    Kv5LookAndFeel();

    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool highlighted, bool down) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool highlighted, bool down) override;
    void drawTreeviewPlusMinusBox (juce::Graphics&, const juce::Rectangle<float>&, juce::Colour, bool isOpen, bool isMouseOver) override;
    juce::AlertWindow* createAlertWindow (const juce::String& title, const juce::String& message, const juce::String& button1, const juce::String& button2,
                                          const juce::String& button3, juce::MessageBoxIconType, int numButtons, juce::Component*) override;
};

/** Draws a button as a dashed zone that files can be dropped on. */
class DropZoneLookAndFeel : public juce::LookAndFeel_V4
{
public:
    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool highlighted, bool down) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool highlighted, bool down) override;
};

/** Draws a button that has no background until the pointer is over it. */
class TransparentHoverButtonLookAndFeel : public juce::LookAndFeel_V4
{
public:
    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool highlighted, bool down) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool highlighted, bool down) override;
};

} // namespace kv5
