#pragma once

#include "pages/wavepreview/BatchState.h"
#include "pages/wavepreview/StepPanel.h"

namespace kv5
{

/** Step 2: tempo, measure and how the grid is shown. */
class TempoPanel : public StepPanel
{
public:
    TempoPanel();

    std::function<void (double bpm)> onTempo;
    std::function<void (int beatsPerBar)> onMeasure;
    std::function<void()> onToggleGrid, onToggleZoom, onToggleLock;

    void show (const BatchState& state, bool showsGrid, bool isZoomed);

private:
    void layOut (juce::Rectangle<int> area) override;
    void showDetectors (const BatchState& state);
    void tap();

    juce::Slider bpmSlider { juce::Slider::LinearHorizontal, juce::Slider::TextBoxLeft };
    juce::TextButton halfButton { "Half" }, doubleButton { "Double" }, tapButton { "TAP" };
    juce::TextButton gridButton { "GRID" }, zoomButton { "ZOOM" }, lockButton { "LOCK" };
    juce::OwnedArray<juce::TextButton> measureButtons;
    std::array<juce::TextButton, 4> detectorButtons;
    juce::Label detectorNote;

    double bpm = 0.0; ///< Finer than the slider shows it.
    std::vector<double> tapTimes;
};

} // namespace kv5
