#include "pages/wavepreview/TempoPanel.h"

#include "analysis/BeatAnalysisService.h"

namespace kv5
{

TempoPanel::TempoPanel()
{
    bpmSlider.setTitle ("BPM");
    bpmSlider.setRange (SlicePlan::slowestBpm, SlicePlan::fastestBpm, 0.01);
    bpmSlider.setTextBoxStyle (juce::Slider::TextBoxLeft, false, 90, controlHeight);
    bpmSlider.valueFromTextFunction = [] (const juce::String& text) { return text.replaceCharacter (',', '.').getDoubleValue(); };
    bpmSlider.setColour (juce::Slider::textBoxBackgroundColourId, WavePreviewLook::night);
    bpmSlider.setColour (juce::Slider::textBoxTextColourId, WavePreviewLook::gold);
    bpmSlider.setColour (juce::Slider::trackColourId, WavePreviewLook::gold);
    bpmSlider.onValueChange = bpmSlider.onValueRetyped = [this] { onTempo (bpmSlider.getValue()); };
    addAndMakeVisible (bpmSlider);

    addButton (halfButton, [this] { onScaleTempo (0.5); });
    addButton (doubleButton, [this] { onScaleTempo (2.0); });
    addButton (tapButton, [this] { tap(); });
    tapButton.setTriggeredOnMouseDown (true);

    for (auto beats = SlicePlan::fewestBeatsPerBar; beats <= SlicePlan::mostBeatsPerBar; ++beats)
        addButton (*measureButtons.add (new juce::TextButton (juce::String (beats))), [this, beats] { onMeasure (beats); });

    for (auto& button : detectorButtons)
        addButton (button, {});

    addHint (detectorNote);
    addButton (gridButton, [this] { onToggleGrid(); });
    addButton (zoomButton, [this] { onToggleZoom(); });
    addButton (lockButton, [this] { onToggleLock(); });
}

void TempoPanel::show (const BatchState& state, bool showsGrid, bool isZoomed)
{
    const auto& grid = state.plan.getGrid();
    const auto isFree = ! state.plan.isLocked();
    const double bpm = grid.bpmResult.bpm;

    bpmSlider.setValue (bpm, juce::dontSendNotification);
    bpmSlider.setEnabled (isFree);
    halfButton.setEnabled (isFree && bpm / 2.0 >= SlicePlan::slowestBpm);
    doubleButton.setEnabled (isFree && bpm * 2.0 <= SlicePlan::fastestBpm);
    tapButton.setEnabled (isFree);

    for (int i = 0; i < measureButtons.size(); ++i)
    {
        measureButtons[i]->setToggleState (SlicePlan::fewestBeatsPerBar + i == grid.beatsPerBar, juce::dontSendNotification);
        measureButtons[i]->setEnabled (isFree);
    }

    gridButton.setToggleState (showsGrid, juce::dontSendNotification);
    zoomButton.setToggleState (isZoomed, juce::dontSendNotification);
    lockButton.setToggleState (! isFree, juce::dontSendNotification);

    showDetectors (state);
    resized();
}

void TempoPanel::showDetectors (const BatchState& state)
{
    const auto& found = state.finding;
    const auto numOffers = found ? found->offers.size() : 0;

    for (size_t i = 0; i < detectorButtons.size(); ++i)
    {
        auto& button = detectorButtons[i];
        button.setVisible (i < numOffers);

        if (i >= numOffers)
            continue;

        const auto offer = found->offers[i];
        button.setEnabled (! state.plan.isLocked());
        button.setButtonText (juce::String (offer.detector) + " " + juce::String (offer.bpm, 1));
        button.setToggleState (std::abs (offer.bpm - state.plan.getGrid().bpmResult.bpm) < 0.005, juce::dontSendNotification);
        button.onClick = [this, offer] { onDetectedTempo (offer.bpm); };
    }

    juce::String note;

    if (numOffers == 0)
        note = state.status == BatchState::Status::waiting ? "Listening for the tempo..." : "No tempo was found. Type it, or tap along with TAP.";
    else if (found->secondBpm > 0.0f)
        note = juce::String (found->secondBpm, 1) + " BPM (" + juce::String ((int) (100.0f * found->secondConfidence)) + "%)";

    detectorNote.setText (note, juce::dontSendNotification);
}

void TempoPanel::tap()
{
    if (const auto tapped = BeatAnalysisService::addTap (tapTimes, juce::Time::getMillisecondCounterHiRes() * 0.001); tapped > 0.0f)
        onTappedTempo (tapped);
}

void TempoPanel::layOut (juce::Rectangle<int> area)
{
    constexpr int buttonWidth = 68, detectorWidth = 122;

    auto right = area.removeFromRight (3 * buttonWidth + 2 * gap);
    area.removeFromRight (groupGap);

    auto tempoRow = underCaption ("BPM", area.removeFromTop (rowHeight));

    for (auto* button : { &tapButton, &doubleButton, &halfButton })
        button->setBounds (tempoRow.removeFromRight (buttonWidth + gap).withTrimmedLeft (gap));

    bpmSlider.setBounds (tempoRow);

    auto detectorRow = underCaption ("DETECTED", area.removeFromBottom (rowHeight));

    for (auto& button : detectorButtons)
        if (button.isVisible())
            button.setBounds (detectorRow.removeFromLeft (detectorWidth + gap).withTrimmedRight (gap));

    detectorNote.setBounds (detectorRow);

    WavePreviewLook::layOutSegments (measureButtons, underCaption ("MEASURE", right.removeFromTop (rowHeight)));
    auto viewRow = underCaption ("VIEW", right.removeFromBottom (rowHeight));

    for (auto* button : { &gridButton, &zoomButton, &lockButton })
        button->setBounds (viewRow.removeFromLeft (buttonWidth + gap).withWidth (buttonWidth));
}

} // namespace kv5
