#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The look of the sequencer's narrow control panel. */
class AccordionLookAndFeel : public juce::LookAndFeel_V4
{
public:
    void drawConcertinaPanelHeader (juce::Graphics&, const juce::Rectangle<int>& area, bool isMouseOver, bool isMouseDown, juce::ConcertinaPanel&,
                                    juce::Component&) override;

    // The usual arrow would leave a box of this width no room for two digits.
    void drawComboBox (juce::Graphics&, int width, int height, bool isButtonDown, int, int, int, int, juce::ComboBox&) override;
    void positionComboBoxText (juce::ComboBox&, juce::Label&) override;
};

/** The title of one section of an accordion. Its toggle state says whether the section is open; closed, it shows a preview. */
class AccordionPanelHeader : public juce::Button
{
public:
    AccordionPanelHeader (const juce::String& title, juce::ConcertinaPanel& panel, juce::Component& content);

    void setPreviewText (const juce::String& text);
    const juce::String& getPreviewText() const noexcept { return previewText_; }

private:
    void paintButton (juce::Graphics&, bool isMouseOver, bool isMouseDown) override;

    juce::ConcertinaPanel& panel_;
    juce::Component& content_;
    juce::String previewText_;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (AccordionPanelHeader)
};

} // namespace kv5
