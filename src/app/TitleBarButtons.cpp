#include "app/TitleBarButtons.h"
#include "pages/settings/SettingsDialog.h"

namespace kv5
{

TitleBarButton::TitleBarButton (const juce::String& name, const juce::String& tooltip, juce::Colour ringColour)
    : juce::Button (name), colour (ringColour)
{
    setTooltip (tooltip);
    setMouseCursor (juce::MouseCursor::PointingHandCursor);

    // The keys stay with the page, where they play samples.
    setWantsKeyboardFocus (false);
    setMouseClickGrabsKeyboardFocus (false);
}

void TitleBarButton::paintButton (juce::Graphics& g, bool highlighted, bool down)
{
    const auto ring = getLocalBounds().toFloat().reduced (2.0f);
    const auto base = getRingColour();
    const auto shade = down ? base.brighter (0.2f) : highlighted ? base.brighter (0.15f)
                                                                 : base;

    g.setColour (shade);
    g.drawEllipse (ring, 1.5f);

    g.setColour (shade.withAlpha (down ? 1.0f : highlighted ? 0.95f
                                                            : 0.85f));
    paintGlyph (g, ring);
}

//==============================================================================
ExitButton::ExitButton() : TitleBarButton ("Exit", "Exit", juce::Colour (0xffff5f56)) {}

void ExitButton::clicked()
{
    if (auto* window = findParentComponentOfClass<juce::DocumentWindow>())
        window->closeButtonPressed();
    else if (auto* app = juce::JUCEApplicationBase::getInstance())
        app->systemRequestedQuit();
}

void ExitButton::paintGlyph (juce::Graphics& g, juce::Rectangle<float> ring)
{
    const auto centre = ring.getCentre();
    const auto d = 0.25f * ring.getWidth();

    g.drawLine (centre.x - d, centre.y - d, centre.x + d, centre.y + d, 1.5f);
    g.drawLine (centre.x + d, centre.y - d, centre.x - d, centre.y + d, 1.5f);
}

//==============================================================================
PinButton::PinButton() : TitleBarButton ("Pin", "Toggle Always On Top", juce::Colour (0xffffbd2e))
{
    setClickingTogglesState (true);
}

void PinButton::clicked()
{
    if (auto* window = getTopLevelComponent())
    {
        window->setAlwaysOnTop (! window->isAlwaysOnTop());
        setToggleState (window->isAlwaysOnTop(), juce::dontSendNotification);
        repaint();
    }
}

juce::Colour PinButton::getRingColour() const
{
    return getToggleState() ? juce::Colour (0xff00ff88) : TitleBarButton::getRingColour();
}

void PinButton::paintGlyph (juce::Graphics& g, juce::Rectangle<float> ring)
{
    const auto dot = ring.withSizeKeepingCentre (6.0f, 6.0f);

    if (getToggleState())
        g.fillEllipse (dot);
    else
        g.drawEllipse (dot, 1.5f);
}

//==============================================================================
SettingsButton::SettingsButton() : TitleBarButton ("Settings", "Settings", juce::Colour (0xff9966ff)) {}

void SettingsButton::clicked()
{
    if (auto* window = getTopLevelComponent())
        SettingsDialog::showDialog (window);
}

void SettingsButton::paintGlyph (juce::Graphics& g, juce::Rectangle<float> ring)
{
    g.setFont (juce::Font (0.45f * ring.getWidth(), juce::Font::bold));
    g.drawText ("S", ring.toNearestInt(), juce::Justification::centred, true);
}

//==============================================================================
DragButton::DragButton() : TitleBarButton ("Drag", "Drag to move window", juce::Colour (0xff00cfcf))
{
    setMouseCursor (juce::MouseCursor::DraggingHandCursor);
}

void DragButton::mouseDown (const juce::MouseEvent& event)
{
    dragger.startDraggingComponent (getTopLevelComponent(), event);
    juce::Button::mouseDown (event);
}

void DragButton::mouseDrag (const juce::MouseEvent& event)
{
    dragger.dragComponent (getTopLevelComponent(), event, nullptr);
    juce::Button::mouseDrag (event);
}

void DragButton::paintGlyph (juce::Graphics& g, juce::Rectangle<float> ring)
{
    for (const auto offset : { -4.5f, -0.75f, 3.0f })
        g.fillRoundedRectangle (ring.getX() + 0.3f * ring.getWidth(), ring.getCentreY() + offset, 0.4f * ring.getWidth(), 1.5f, 0.75f);
}

//==============================================================================
MentorButton::MentorButton() : TitleBarButton ("Mentor", "Open Mentor for this section", juce::Colour (0xff3a86ff)) {}

void MentorButton::paintGlyph (juce::Graphics& g, juce::Rectangle<float>)
{
    g.setFont (juce::Font (12.0f, juce::Font::bold));
    g.drawFittedText ("?", getLocalBounds(), juce::Justification::centred, 1);
}

//==============================================================================
void NudgeTimer::timerCallback()
{
    if (onTick)
        onTick();
}

MentorNudge::MentorNudge()
{
    setVisible (false);
    setInterceptsMouseClicks (true, false);
}

void MentorNudge::mouseUp (const juce::MouseEvent&)
{
    setVisible (false);

    if (onClick)
        onClick();
}

void MentorNudge::paint (juce::Graphics& g)
{
    const juce::Colour fill (0xff2b2b2b);
    const juce::Colour outline (0xff3a86ff);
    const auto body = getLocalBounds().toFloat().reduced (1.0f).withTrimmedTop (6.0f);

    g.setColour (fill);
    g.fillRoundedRectangle (body, 6.0f);
    g.setColour (outline);
    g.drawRoundedRectangle (body, 6.0f, 1.5f);

    juce::Path pointer;
    const auto tip = body.getCentreX();
    pointer.addTriangle (tip - 6.0f, body.getY(), tip, body.getY() - 6.0f, tip + 6.0f, body.getY());
    g.setColour (fill);
    g.fillPath (pointer);
    g.setColour (outline);
    g.strokePath (pointer, juce::PathStrokeType (1.5f));

    g.setColour (juce::Colours::white);
    g.setFont (juce::Font (12.0f));
    g.drawFittedText ("If you need help, click here!", body.toNearestInt().reduced (8, 2), juce::Justification::centred, 1);
}

} // namespace kv5
