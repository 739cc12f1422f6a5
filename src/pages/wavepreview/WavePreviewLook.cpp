#include "pages/wavepreview/WavePreviewLook.h"

namespace kv5
{

namespace
{
constexpr float buttonCorner = 5.0f;
constexpr float trackThickness = 4.0f;

juce::Colour whileEnabled (const juce::Component& component, juce::Colour colour)
{
    return component.isEnabled() ? colour : colour.interpolatedWith (WavePreviewLook::card, 0.62f);
}

void strokeTrack (juce::Graphics& g, const juce::Path& track, juce::Colour colour)
{
    g.setColour (colour);
    g.strokePath (track, { trackThickness, juce::PathStrokeType::curved, juce::PathStrokeType::rounded });
}
} // namespace

WavePreviewLook::WavePreviewLook()
    : LookAndFeel_V4 ({ card, control, card, edge, text, accent, night, accent, text })
{
    setColour (juce::TextButton::buttonColourId, control);
    setColour (juce::TextButton::buttonOnColourId, control.interpolatedWith (accent, 0.2f));
    setColour (juce::TextButton::textColourOffId, text);
    setColour (juce::TextButton::textColourOnId, accent);
    setColour (juce::Slider::trackColourId, accent);
    setColour (juce::Slider::textBoxOutlineColourId, juce::Colours::transparentBlack);
    setColour (juce::ScrollBar::thumbColourId, accent.withAlpha (0.55f));
    setColour (juce::TextEditor::highlightColourId, accent);
}

void WavePreviewLook::drawCard (juce::Graphics& g, juce::Rectangle<int> bounds, juce::Colour fill)
{
    g.setColour (fill);
    g.fillRoundedRectangle (bounds.toFloat(), cardCorner);
    g.setColour (edge.withAlpha (0.7f));
    g.drawRoundedRectangle (bounds.toFloat().reduced (0.5f), cardCorner, 1.0f);
}

void WavePreviewLook::makePrimary (juce::TextButton& button)
{
    button.setColour (juce::TextButton::buttonColourId, accent);
    button.setColour (juce::TextButton::textColourOffId, night);
}

void WavePreviewLook::layOutSegments (const juce::OwnedArray<juce::TextButton>& buttons, juce::Rectangle<int> area)
{
    for (int i = 0; i < buttons.size(); ++i)
    {
        buttons[i]->setConnectedEdges ((i > 0 ? juce::Button::ConnectedOnLeft : 0) | (i < buttons.size() - 1 ? juce::Button::ConnectedOnRight : 0));
        buttons[i]->setBounds (area.removeFromLeft (area.getWidth() / (buttons.size() - i)));
    }
}

juce::Font WavePreviewLook::getTextButtonFont (juce::TextButton&, int buttonHeight)
{
    return { buttonHeight >= 44 ? 18.0f : 13.0f, juce::Font::bold };
}

juce::Font WavePreviewLook::getComboBoxFont (juce::ComboBox&)
{
    return { 14.0f };
}

juce::Label* WavePreviewLook::createSliderTextBox (juce::Slider& slider)
{
    auto* box = LookAndFeel_V4::createSliderTextBox (slider);
    box->setFont (juce::Font (juce::jlimit (12.0f, 20.0f, (float) slider.getTextBoxHeight() * 0.68f), juce::Font::bold));
    return box;
}

void WavePreviewLook::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour& fill, bool highlighted, bool down)
{
    const auto bounds = button.getLocalBounds().toFloat().reduced (0.5f);
    const auto roundLeft = ! button.isConnectedOnLeft(), roundRight = ! button.isConnectedOnRight();

    juce::Path shape;
    shape.addRoundedRectangle (bounds.getX(), bounds.getY(), bounds.getWidth(), bounds.getHeight(), buttonCorner, buttonCorner,
                               roundLeft, roundRight, roundLeft, roundRight);

    g.setColour (whileEnabled (button, down ? fill.darker (0.25f) : fill.brighter (highlighted ? 0.15f : 0.0f)));
    g.fillPath (shape);
    g.setColour (whileEnabled (button, button.getToggleState() ? accent : fill.brighter (0.12f)));
    g.strokePath (shape, juce::PathStrokeType (1.0f));
}

void WavePreviewLook::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    g.setFont (getTextButtonFont (button, button.getHeight()));
    g.setColour (whileEnabled (button, button.findColour (button.getToggleState() ? juce::TextButton::textColourOnId : juce::TextButton::textColourOffId)));
    g.drawFittedText (button.getButtonText(), button.getLocalBounds().reduced (4, 0), juce::Justification::centred, 1);
}

void WavePreviewLook::drawLinearSlider (juce::Graphics& g, int x, int y, int width, int height, float position, float, float,
                                        juce::Slider::SliderStyle, juce::Slider& slider)
{
    const auto middle = (float) y + (float) height / 2.0f;

    const auto line = [middle] (float from, float to)
    {
        juce::Path path;
        path.startNewSubPath (from, middle);
        path.lineTo (to, middle);
        return path;
    };

    // A slider with a neutral value shows how far it is from there.
    const auto origin = slider.isDoubleClickReturnEnabled() ? slider.getPositionOfValue (slider.getDoubleClickReturnValue()) : (float) x;

    strokeTrack (g, line ((float) x, (float) (x + width)), edge);
    strokeTrack (g, line (origin, position), whileEnabled (slider, slider.findColour (juce::Slider::trackColourId)));
    g.setColour (whileEnabled (slider, text));
    g.fillEllipse (juce::Rectangle<float> (14.0f, 14.0f).withCentre ({ position, middle }));
}

void WavePreviewLook::drawRotarySlider (juce::Graphics& g, int x, int y, int width, int height, float proportion, float startAngle, float endAngle,
                                        juce::Slider& slider)
{
    const auto centre = juce::Rectangle<int> (x, y, width, height).toFloat().getCentre();
    const auto radius = (float) std::min (width, height) / 2.0f - trackThickness / 2.0f;
    const auto angle = juce::jmap (proportion, startAngle, endAngle);

    const auto arcTo = [&] (float end)
    {
        juce::Path path;
        path.addCentredArc (centre.x, centre.y, radius, radius, 0.0f, startAngle, end, true);
        return path;
    };

    strokeTrack (g, arcTo (endAngle), edge);
    strokeTrack (g, arcTo (angle), whileEnabled (slider, slider.findColour (juce::Slider::trackColourId)));
    g.setColour (whileEnabled (slider, text));
    g.drawLine ({ centre.getPointOnCircumference (radius * 0.15f, angle), centre.getPointOnCircumference (radius * 0.72f, angle) }, 2.0f);
}

juce::String formatClock (double seconds, int numDecimals)
{
    const auto scale = (int) std::pow (10.0, numDecimals);
    const auto rounded = (int) std::lround (seconds * scale);
    const auto clock = juce::String::formatted ("%d:%02d", rounded / scale / 60, rounded / scale % 60);

    return numDecimals > 0 ? clock + "." + juce::String (rounded % scale).paddedLeft ('0', numDecimals) : clock;
}

} // namespace kv5
