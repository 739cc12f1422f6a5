#include "community/NotificationButton.h"
#include "core/TaggedLog.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[NotificationButton] " };

NotificationButton::NotificationButton() : juce::Button ("Notification")
{
    logLine ("=== constructor START ===");

    setTooltip ("Version Info");
    setMouseCursor (juce::MouseCursor::PointingHandCursor);
    setWantsKeyboardFocus (false);
    setMouseClickGrabsKeyboardFocus (false);
    setVisible (true);

    logLine ("=== constructor END === visible: true, mode: UpToDate");
}

void NotificationButton::setMode (Mode newMode)
{
    logLine ("=== setMode START ===");
    logLine (juce::String ("  mode: ") + (newMode == UpdateAvailable ? "UpdateAvailable" : "UpToDate"));

    mode = newMode;

    if (mode == UpdateAvailable)
    {
        logLine ("  Decision: Active mode, starting 30Hz timer and showing");
        setVisible (true);
        startTimerHz (30);
    }
    else
    {
        logLine ("  Decision: UpToDate mode, stopping timer, staying visible");
        stopTimer();
    }

    repaint();
    logLine ("=== setMode END ===");
}

void NotificationButton::timerCallback()
{
    pulsePhase += 0.05f;

    if (pulsePhase > juce::MathConstants<float>::twoPi)
        pulsePhase -= juce::MathConstants<float>::twoPi;

    repaint();
}

void NotificationButton::paintButton (juce::Graphics& g, bool highlighted, bool down)
{
    const auto ring = getLocalBounds().toFloat().reduced (2.0f);

    if (mode == UpdateAvailable)
        paintPulsingArrow (g, ring, highlighted, down);
    else
        paintInformationMark (g, ring, highlighted, down);
}

void NotificationButton::paintInformationMark (juce::Graphics& g, juce::Rectangle<float> ring, bool highlighted, bool down) const
{
    const juce::Colour grey (0xff888899);
    const auto base = down ? grey.brighter (0.3f) : highlighted ? grey.brighter (0.2f)
                                                                : grey;

    g.setColour (base.withAlpha (highlighted ? 0.25f : 0.1f));
    g.fillEllipse (ring);
    g.setColour (base.withAlpha (highlighted ? 0.7f : 0.4f));
    g.drawEllipse (ring, 1.5f);

    const auto left = ring.getCentreX() - 1.5f;
    const auto height = ring.getHeight();
    g.setColour (base.withAlpha (highlighted ? 0.9f : 0.5f));
    g.fillEllipse (left, ring.getCentreY() - 0.22f * height, 3.0f, 3.0f);
    g.fillRoundedRectangle (left, ring.getCentreY() - 0.05f * height, 3.0f, 0.28f * height, 1.0f);
}

void NotificationButton::paintPulsingArrow (juce::Graphics& g, juce::Rectangle<float> ring, bool highlighted, bool down) const
{
    const juce::Colour green (0xff00ff88);
    const auto base = down ? green.brighter (0.2f) : highlighted ? green.brighter (0.15f)
                                                                 : green;
    const auto pulse = 0.75f + 0.25f * std::sin (pulsePhase);

    g.setColour (base.withAlpha (pulse * 0.3f));
    g.fillEllipse (ring);
    g.setColour (base.withAlpha (pulse));
    g.drawEllipse (ring, 1.5f);

    const auto centre = ring.getCentre();
    const auto size = 0.25f * ring.getWidth();
    const auto headBottom = centre.y + 0.075f * ring.getWidth();
    juce::Path head;
    head.addTriangle (centre.x, centre.y - size, centre.x - size, headBottom, centre.x + size, headBottom);

    g.setColour (base.withAlpha (down ? 1.0f : highlighted ? 0.95f
                                                           : 0.85f));
    g.fillPath (head);
    g.fillRoundedRectangle (centre.x - 1.5f, centre.y, 3.0f, size, 1.0f);
}

} // namespace kv5
