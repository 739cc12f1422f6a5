#include "pages/wavepreview/TempoPanel.h"

#include "analysis/BeatAnalysisService.h"

namespace kv5
{

TempoPanel::TempoPanel()
{
    bpmSlider.setTitle ("BPM");
    bpmSlider.setRange (SlicePlan::slowestBpm, SlicePlan::fastestBpm, 0.01);
    bpmSlider.setTextBoxStyle (juce::Slider::TextBoxLeft, false, 90, controlHeight);
    bpmSlider.setColour (juce::Slider::textBoxBackgroundColourId, WavePreviewLook::night);
    bpmSlider.setColour (juce::Slider::textBoxTextColourId, WavePreviewLook::gold);
    bpmSlider.setColour (juce::Slider::trackColourId, WavePreviewLook::gold);
    bpmSlider.onValueChange = [this] { onTempo (bpmSlider.getValue()); };
    addAndMakeVisible (bpmSlider);

    addButton (halfButton, [this] { onTempo (bpm / 2.0); });
    addButton (doubleButton, [this] { onTempo (bpm * 2.0); });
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
    bpm = grid.bpmResult.bpm;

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
    std::array<std::pair<const char*, double>, 4> tempos {};

    // Where no detector has an answer, the result's tempo is only the default.
    const auto hasTempo = found && (! found->detected.detectorSource.startsWith ("Default") || found->detected.dwtBPM > 0.0f);

    if (hasTempo)
        tempos = { { { "Best", found->detected.bpm }, { "Wavelet", found->detected.dwtBPM }, { "Onsets", found->detected.ioiBPM }, { "Model", found->detected.beatThisBPM } } };

    for (size_t i = 0; i < tempos.size(); ++i)
    {
        const auto value = tempos[i].second;
        auto& button = detectorButtons[i];

        button.setVisible (value > 0.0);
        button.setEnabled (! state.plan.isLocked());
        button.setButtonText (juce::String (tempos[i].first) + " " + juce::String (value, 1));
        button.setToggleState (std::abs (value - bpm) < 0.005, juce::dontSendNotification);
        button.onClick = [this, value] { onTempo (value); };
    }

    juce::String note;

    if (! hasTempo)
        note = state.status == BatchState::Status::waiting ? "Listening for the tempo..." : "No tempo was found. Type it, or tap along with TAP.";
    else if (found->secondBpm > 0.0f)
        note = juce::String (found->secondBpm, 1) + " BPM (" + juce::String ((int) (100.0f * found->secondConfidence)) + "%)";

    detectorNote.setText (note, juce::dontSendNotification);
}

void TempoPanel::tap()
{
    if (const auto tapped = BeatAnalysisService::addTap (tapTimes, juce::Time::getMillisecondCounterHiRes() * 0.001); tapped > 0.0f)
        onTempo (tapped);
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
