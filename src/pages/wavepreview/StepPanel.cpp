#include "pages/wavepreview/StepPanel.h"

#include "ui/FocusOutline.h"

namespace kv5
{

void StepPanel::paint (juce::Graphics& g)
{
    g.setColour (WavePreviewLook::dimText);
    g.setFont (juce::Font (11.0f, juce::Font::bold));

    for (const auto& caption : captions)
        g.drawFittedText (caption.text, caption.area, caption.justification, 1);
}

void StepPanel::resized()
{
    captions.clear();
    layOut (getLocalBounds());
}

juce::Rectangle<int> StepPanel::underCaption (const juce::String& text, juce::Rectangle<int> area, juce::Justification justification)
{
    captions.push_back ({ text, area.removeFromTop (captionHeight), justification });
    return area;
}

void StepPanel::addButton (juce::TextButton& button, std::function<void()> onClick)
{
    button.onClick = std::move (onClick);
    outlineKeyboardFocus (button);
    addAndMakeVisible (button);
}

void StepPanel::addHint (juce::Label& label)
{
    label.setColour (juce::Label::textColourId, WavePreviewLook::dimText);
    label.setFont (14.0f);
    label.setBorderSize ({});
    addAndMakeVisible (label);
}

} // namespace kv5
