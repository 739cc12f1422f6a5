#pragma once

#include "core/Juce.h"

namespace kv5
{

/** A round button of the row that stands in for the window's title bar: a coloured ring with a glyph inside. */
class TitleBarButton : public juce::Button
{
public:
    TitleBarButton (const juce::String& name, const juce::String& tooltip, juce::Colour colour);

    void paintButton (juce::Graphics&, bool highlighted, bool down) override;

protected:
    virtual juce::Colour getRingColour() const { return colour; }

    /** Draws inside the ring; the colour is already set. */
    virtual void paintGlyph (juce::Graphics&, juce::Rectangle<float> ring) = 0;

private:
    const juce::Colour colour;
};

/** Asks the window to close, else the program to quit. */
class ExitButton : public TitleBarButton
{
public:
    ExitButton();
    void clicked() override;

private:
    void paintGlyph (juce::Graphics&, juce::Rectangle<float> ring) override;
};

/** Keeps the window above all others while its dot is filled. */
class PinButton : public TitleBarButton
{
public:
    PinButton();
    void clicked() override;

private:
    juce::Colour getRingColour() const override;
    void paintGlyph (juce::Graphics&, juce::Rectangle<float> ring) override;
};

/** Opens the settings dialog over the window. */
class SettingsButton : public TitleBarButton
{
public:
    SettingsButton();
    void clicked() override;

private:
    void paintGlyph (juce::Graphics&, juce::Rectangle<float> ring) override;
};

/** Moves the window while it is dragged. */
class DragButton : public TitleBarButton
{
public:
    DragButton();
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;

private:
    void paintGlyph (juce::Graphics&, juce::Rectangle<float> ring) override;

    juce::ComponentDragger dragger;
};

/** Opens the tutorial for the page in view; its owner sets onClick. */
class MentorButton : public TitleBarButton
{
public:
    MentorButton();

private:
    void paintGlyph (juce::Graphics&, juce::Rectangle<float> ring) override;
};

//==============================================================================
/** Calls a function at its own pace. */
class NudgeTimer : public juce::Timer
{
public:
    std::function<void()> onTick;

    void timerCallback() override;
};

/** A speech bubble that points at the mentor button. Hides itself when it is clicked. */
class MentorNudge : public juce::Component
{
public:
    MentorNudge();

    std::function<void()> onClick;

    void mouseUp (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;
};

} // namespace kv5
