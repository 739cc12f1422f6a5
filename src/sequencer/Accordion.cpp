#include "sequencer/Accordion.h"
#include "ui/TextWidth.h"

namespace kv5
{
namespace
{
    constexpr juce::uint32 background = 0xff1a1a2e, hoverBackground = 0xff252545;
    constexpr juce::uint32 titleColour = 0xffe0e0e0, accent = 0xff00ffff, previewColour = 0xff808090;
    constexpr int comboArrowWidth = 16;

    void drawChevron (juce::Graphics& g, juce::Point<float> centre, bool pointsDown)
    {
        juce::Path chevron;
        chevron.startNewSubPath (-4.0f, -2.0f);
        chevron.lineTo (0.0f, 2.0f);
        chevron.lineTo (4.0f, -2.0f);

        g.strokePath (chevron, juce::PathStrokeType (1.5f, juce::PathStrokeType::curved, juce::PathStrokeType::rounded),
                      juce::AffineTransform::rotation (pointsDown ? 0.0f : -juce::MathConstants<float>::halfPi).translated (centre));
    }

    void drawFrame (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour fill, juce::Colour outline)
    {
        g.setColour (fill);
        g.fillRoundedRectangle (area.toFloat(), 4.0f);
        g.setColour (outline);
        g.drawRoundedRectangle (area.toFloat().reduced (0.5f), 4.0f, 1.0f);
    }
} // namespace

void AccordionLookAndFeel::drawConcertinaPanelHeader (juce::Graphics& g, const juce::Rectangle<int>& area, bool isMouseOver, bool,
                                                      juce::ConcertinaPanel&, juce::Component&)
{
    drawFrame (g, area, juce::Colour (isMouseOver ? hoverBackground : background), juce::Colour (accent).withAlpha (0.3f));
}

void AccordionLookAndFeel::drawComboBox (juce::Graphics& g, int width, int height, bool, int, int, int, int, juce::ComboBox& box)
{
    drawFrame (g, { width, height }, box.findColour (juce::ComboBox::backgroundColourId), box.findColour (juce::ComboBox::outlineColourId));
    g.setColour (box.findColour (juce::ComboBox::arrowColourId));
    drawChevron (g, juce::Point (width - comboArrowWidth / 2 - 1, height / 2).toFloat(), true);
}

void AccordionLookAndFeel::positionComboBoxText (juce::ComboBox& box, juce::Label& label)
{
    label.setBounds (box.getLocalBounds().withTrimmedRight (comboArrowWidth));
    label.setFont (12.0f);
}

//==============================================================================
AccordionPanelHeader::AccordionPanelHeader (const juce::String& title, juce::ConcertinaPanel& panel, juce::Component& content)
    : Button (title), panel_ (panel), content_ (content)
{
}

void AccordionPanelHeader::setPreviewText (const juce::String& text)
{
    previewText_ = text;
    repaint();
}

void AccordionPanelHeader::paintButton (juce::Graphics& g, bool isMouseOver, bool isMouseDown)
{
    const auto isOpen = getToggleState();
    getLookAndFeel().drawConcertinaPanelHeader (g, getLocalBounds(), isMouseOver, isMouseDown, panel_, content_);

    g.setColour (juce::Colour (accent));
    drawChevron (g, { 14.0f, (float) getHeight() * 0.5f }, isOpen);

    const auto title = getButtonText().toUpperCase();
    const auto titleFont = juce::Font (11.0f, juce::Font::bold).withHorizontalScale (0.8f); // leaves the preview some room
    auto textArea = getLocalBounds().withTrimmedLeft (24).withTrimmedRight (4);

    g.setColour (juce::Colour (titleColour));
    g.setFont (titleFont);
    g.drawText (title, textArea, juce::Justification::centredLeft);

    if (! isOpen)
    {
        g.setColour (juce::Colour (previewColour));
        g.setFont (10.0f);
        g.drawFittedText (previewText_, textArea.withTrimmedLeft (getTextWidth (titleFont, title) + 2), juce::Justification::centredRight, 1);
    }
}

} // namespace kv5
