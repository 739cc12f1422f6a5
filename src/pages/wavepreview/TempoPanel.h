#pragma once

#include "pages/wavepreview/BatchState.h"
#include "pages/wavepreview/StepPanel.h"
#include "pages/wavepreview/TempoSlider.h"

namespace kv5
{

/** Step 2: tempo, measure and how the grid is shown. */
class TempoPanel : public StepPanel
{
public:
    TempoPanel();

    std::function<void (double bpm)> onTempo; ///< Typed or dragged.
    std::function<void (double bpm)> onTappedTempo;
    std::function<void (double bpm)> onDetectedTempo;
    std::function<void (double factor)> onScaleTempo;
    std::function<void (int beatsPerBar)> onMeasure;
    std::function<void()> onToggleGrid, onToggleZoom, onToggleLock;

    void show (const BatchState& state, bool showsGrid, bool isZoomed);

private:
    void layOut (juce::Rectangle<int> area) override;
    void showDetectors (const BatchState& state);
    void tap();

    TempoSlider bpmSlider;
    juce::TextButton halfButton { "Half" }, doubleButton { "Double" }, tapButton { "TAP" };
    juce::TextButton gridButton { "GRID" }, zoomButton { "ZOOM" }, lockButton { "LOCK" };
    juce::OwnedArray<juce::TextButton> measureButtons;
    std::array<juce::TextButton, 4> detectorButtons;
    juce::Label detectorNote;

    std::vector<double> tapTimes;
};

} // namespace kv5
