#include "pages/wavepreview/LengthPanel.h"

namespace kv5
{

LengthPanel::LengthPanel()
{
    for (auto* time : { &start, &end, &length })
    {
        time->setFont (juce::Font (26.0f, juce::Font::bold));
        time->setBorderSize ({});
        addAndMakeVisible (time);
    }

    length.setColour (juce::Label::textColourId, WavePreviewLook::accent);
    addButton (selectAllButton, [this] { onSelectAll(); });

    hint.setText ("Drag over the waveform to select a part. PLAY loops the selection.", juce::dontSendNotification);
    addHint (hint);
}

void LengthPanel::show (const SlicePlan& plan)
{
    const auto selection = plan.getSelection();

    start.setText (formatClock (selection.getStart(), 2), juce::dontSendNotification);
    end.setText (formatClock (selection.getEnd(), 2), juce::dontSendNotification);
    length.setText (formatClock (selection.getLength(), 2), juce::dontSendNotification);
}

void LengthPanel::layOut (juce::Rectangle<int> area)
{
    constexpr int timeWidth = 150;

    hint.setBounds (area.removeFromBottom (controlHeight));
    auto row = area.withTrimmedTop (gap).withHeight (rowHeight);

    start.setBounds (underCaption ("START", row.removeFromLeft (timeWidth)));
    end.setBounds (underCaption ("END", row.removeFromLeft (timeWidth)));
    length.setBounds (underCaption ("LENGTH", row.removeFromLeft (timeWidth)));
    selectAllButton.setBounds (row.removeFromLeft (120).removeFromBottom (controlHeight));
}

} // namespace kv5
