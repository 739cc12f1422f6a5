#include "sequencer/SequencerControlPanel.h"

namespace kv5
{
namespace
{
    constexpr int margin = 8, dragAreaHeight = 40, headerHeight = 26;
    constexpr int maxGenreLetters = 8;

    void addNumbers (juce::ComboBox& box, std::initializer_list<int> numbers, int chosen, const char* unit = "")
    {
        for (const auto number : numbers)
            box.addItem (juce::String (number) + unit, number);

        box.setSelectedId (chosen, juce::dontSendNotification);
        box.setColour (juce::ComboBox::textColourId, juce::Colours::white);
        box.setColour (juce::ComboBox::backgroundColourId, juce::Colour (0xff2a2a4a));
        box.setColour (juce::ComboBox::outlineColourId, juce::Colours::cyan.withAlpha (0.3f));
    }

    void setUpSlider (juce::Slider& slider, double maximum, double step)
    {
        slider.setTextBoxStyle (juce::Slider::NoTextBox, false, 0, 0);
        slider.setRange (0.0, maximum, step);
        slider.setDoubleClickReturnValue (true, 0.0);
    }

    void colourButton (juce::TextButton& button, juce::uint32 off, juce::uint32 on, juce::Colour text)
    {
        button.setColour (juce::TextButton::buttonColourId, juce::Colour (off));
        button.setColour (juce::TextButton::buttonOnColourId, juce::Colour (on));
        button.setColour (juce::TextButton::textColourOffId, text);
        button.setColour (juce::ComboBox::outlineColourId, juce::Colours::transparentBlack);
    }

    void addAll (juce::Component& parent, std::initializer_list<juce::Component*> children)
    {
        for (auto* child : children)
            parent.addAndMakeVisible (child);
    }
} // namespace

SequencerControlPanel::SequencerControlPanel()
{
    for (auto* label : { &tempoLabel_, &barsLabel_, &gridLabel_, &swingLabel_, &variationLabel_ })
    {
        label->setFont (12.0f);
        label->setBorderSize ({});
    }

    addNumbers (bufferBox, { 128, 256, 512, 1024, 2048 }, 512, " samples");
    addChildComponent (bufferBox);

    fillTimingSection();
    fillPatternAndActionsSections();
    setupAccordionPanel();
    addAll (*this, { &midiDragArea, &waveDragArea, &accordion_ });
}

SequencerControlPanel::~SequencerControlPanel()
{
    for (auto* section : sections_)
        accordion_.removePanel (&section->content);

    accordion_.setLookAndFeel (nullptr);
}

void SequencerControlPanel::fillTimingSection()
{
    // Else the focus would stay in the tempo field after a click on a drag area or on the slider.
    setWantsKeyboardFocus (true);
    timingSection_.content.setWantsKeyboardFocus (true);

    addNumbers (barsBox, { 1, 2, 4 }, 1);
    addNumbers (gridBox, { 4, 8, 12, 16 }, 16);
    setUpSlider (swingSlider, 75.0, 1.0);

    addAll (timingSection_.content, { &tempoLabel_, &tempoEditor, &barsLabel_, &barsBox, &gridLabel_, &gridBox, &swingLabel_, &swingSlider });
}

void SequencerControlPanel::fillPatternAndActionsSections()
{
    setUpSlider (variationSlider, 1.0, 0.01);
    colourButton (patternsButton, 0xff228b22, 0xff32cd32, juce::Colours::white);
    colourButton (generateButton, 0xff228b22, 0xff32cd32, juce::Colours::white);
    colourButton (clearButton, 0xffb22222, 0xffdc143c, juce::Colours::white);
    colourButton (learnButton, 0xffffd700, 0xffffe44d, juce::Colours::black);
    learnButton.setTooltip ("Save current row's pattern to your library");

    addAll (patternSection_.content, { &patternsButton, &variationLabel_, &variationSlider });
    addAll (actionsSection_.content, { &generateButton, &clearButton, &learnButton });
}

void SequencerControlPanel::setupAccordionPanel()
{
    accordion_.setLookAndFeel (&accordionLookAndFeel_);

    for (auto* section : sections_)
    {
        accordion_.addPanel (-1, &section->content, false);
        accordion_.setCustomPanelHeader (&section->content, &section->header, false);
        accordion_.setPanelHeaderSize (&section->content, headerHeight);
        section->header.onClick = [this, section] { openSection (section->header.getToggleState() ? nullptr : section); };
    }

    actionsSection_.header.setPreviewText ("[GEN]");
    openSection (&timingSection_);
}

void SequencerControlPanel::openSection (const Section* toOpen)
{
    // The framework hands spare height to any panel that may grow, so a closed one must not.
    for (auto* section : sections_)
    {
        section->header.setToggleState (section == toOpen, juce::dontSendNotification);
        accordion_.setMaximumPanelSize (&section->content, section == toOpen ? section->openHeight : 0);
    }

    for (auto* section : sections_)
        accordion_.setPanelSize (&section->content, section == toOpen ? section->openHeight : 0, isShowing());
}

void SequencerControlPanel::showPreviews (double tempo, const juce::String& genre)
{
    const auto shortGenre = genre.length() > maxGenreLetters ? genre.substring (0, maxGenreLetters - 1) + "..." : genre;
    timingSection_.header.setPreviewText (juce::String ((int) tempo) + " BPM");
    patternSection_.header.setPreviewText (genre.isEmpty() ? "None" : shortGenre);
}

void SequencerControlPanel::resized()
{
    // In a low editor the drag areas move together and shrink, so that both stay whole.
    const auto isLow = getHeight() < 2 * dragAreaHeight + 3 * margin;
    const auto areaHeight = juce::jlimit (0, dragAreaHeight, (getHeight() - margin) / 2);
    auto area = getLocalBounds().reduced (margin, isLow ? margin / 2 : margin);

    for (auto* dragArea : std::initializer_list<juce::Component*> { &midiDragArea, &waveDragArea })
    {
        dragArea->setBounds (area.removeFromTop (areaHeight));
        area.removeFromTop (isLow ? 0 : margin);
    }

    accordion_.setVisible (area.getHeight() >= headerHeight);
    accordion_.setBounds (area);

    const std::pair<juce::Label&, juce::Component&> timingLines[] = { { tempoLabel_, tempoEditor },
                                                                      { barsLabel_, barsBox },
                                                                      { gridLabel_, gridBox },
                                                                      { swingLabel_, swingSlider } };
    auto y = 4;

    for (const auto& [label, control] : timingLines)
    {
        label.setBounds (4, y + 3, 40, 16);
        control.setBounds (48, y, area.getWidth() - 60, 22);
        y += 25;
    }

    const auto width = area.getWidth() - 16;
    patternsButton.setBounds (4, 4, width, 24);
    variationLabel_.setBounds (4, 32, width, 14);
    variationSlider.setBounds (4, 48, width, 20);
    generateButton.setBounds (4, 4, width, 22);
    clearButton.setBounds (4, 30, width, 22);
    learnButton.setBounds (4, 56, width, 22);
}

} // namespace kv5
