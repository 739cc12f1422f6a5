#include "editor/ParameterWidgets.h"

#include "editor/Colors.h"

namespace kv4juce
{

namespace
{
float proportionOfRange (const juce::Slider& slider)
{
    const auto length = slider.getRange().getLength();
    return length > 0.0 ? (float) ((slider.getValue() - slider.getMinimum()) / length) : 0.0f;
}

juce::Rectangle<float> circle (juce::Point<float> centre, float diameter)
{
    return juce::Rectangle (diameter, diameter).withCentre (centre);
}
} // namespace

ParameterSlider::ParameterSlider() : Slider (LinearHorizontal, NoTextBox)
{
    setColour (backgroundColourId, Colors::surface);
    setColour (trackColourId, Colors::border);
    setColour (thumbColourId, Colors::accent);
}

void ParameterSlider::paint (juce::Graphics& g)
{
    const auto track = getLocalBounds().toFloat().getProportion (juce::Rectangle (0.0f, 0.3f, 1.0f, 0.4f));
    const auto filled = track.withWidth (track.getWidth() * proportionOfRange (*this));
    const auto cornerRadius = track.getHeight() / 2.0f;

    g.setColour (Colors::surface);
    g.fillRoundedRectangle (track, cornerRadius);
    g.setColour (Colors::border); // the track has the colour of what lies behind it
    g.drawRoundedRectangle (track.reduced (0.5f), cornerRadius, 1.0f);
    g.setColour (Colors::accent);
    g.fillRoundedRectangle (filled, cornerRadius);
    g.setColour (Colors::text);
    g.fillEllipse (circle ({ filled.getRight(), track.getCentreY() }, 12.0f).constrainedWithin (getLocalBounds().toFloat()));
}

ParameterKnob::ParameterKnob() : Slider (RotaryHorizontalVerticalDrag, NoTextBox)
{
    setColour (rotarySliderFillColourId, Colors::accent);
    setColour (rotarySliderOutlineColourId, Colors::border);
    setColour (thumbColourId, Colors::accent);
}

void ParameterKnob::paint (juce::Graphics& g)
{
    const auto centre = getLocalBounds().toFloat().getCentre();
    const auto radius = (float) std::min (getWidth(), getHeight()) / 2.0f - 2.0f;
    const auto rotary = getRotaryParameters();
    const auto angle = juce::jmap (proportionOfRange (*this), rotary.startAngleRadians, rotary.endAngleRadians);

    if (radius <= 1.0f)
        return;

    g.setColour (Colors::border);
    g.drawEllipse (circle (centre, 2.0f * radius), 2.0f);

    juce::Path arc;
    arc.addCentredArc (centre.x, centre.y, radius - 1.0f, radius - 1.0f, 0.0f, rotary.startAngleRadians, angle, true);
    g.setColour (Colors::accent);
    g.strokePath (arc, juce::PathStrokeType (3.0f));
    g.fillEllipse (circle (centre, 6.0f));

    g.setColour (Colors::text);
    g.drawLine ({ centre, centre.getPointOnCircumference (0.7f * radius, angle) }, 2.0f);
}

ParameterButton::ParameterButton()
{
    setColour (buttonColourId, Colors::surface);
    setColour (buttonOnColourId, Colors::accent);
    setColour (textColourOffId, Colors::text);
    setColour (textColourOnId, Colors::background);
}

void ParameterButton::paintButton (juce::Graphics& g, bool isHighlighted, bool isPressed)
{
    constexpr auto cornerRadius = 4.0f;
    const auto bounds = getLocalBounds().toFloat();
    auto fill = getToggleState() ? Colors::accent : Colors::surface;

    if (isHighlighted)
        fill = fill.brighter (0.1f);

    if (isPressed)
        fill = fill.darker (0.1f);

    g.setColour (fill);
    g.fillRoundedRectangle (bounds, cornerRadius);
    g.setColour (Colors::border);
    g.drawRoundedRectangle (bounds, cornerRadius, 1.0f);

    g.setColour (getToggleState() ? Colors::background : Colors::text);
    g.setFont (14.0f);
    g.drawText (getButtonText(), bounds, juce::Justification::centred, true);
}

ParameterDropdown::ParameterDropdown()
{
    setColour (backgroundColourId, Colors::surface);
    setColour (textColourId, Colors::text);
    setColour (outlineColourId, Colors::border);
    setColour (arrowColourId, Colors::accent);
}

} // namespace kv4juce
