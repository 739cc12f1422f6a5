#pragma once

#include "pages/wavepreview/SlicePlan.h"
#include "pages/wavepreview/StepPanel.h"

namespace kv5
{

/** Step 3: the way to slice. */
class SlicePanel : public StepPanel
{
public:
    SlicePanel();

    std::function<void (bool isAuto)> onMode;
    std::function<void (SlicePlan::Granularity)> onGranularity;
    std::function<void()> onToggleZoom;

    /** Without audio all slices count. */
    void show (const SlicePlan& plan, const PreviewAudio* audio, double speed, bool isZoomed);

private:
    void layOut (juce::Rectangle<int> area) override;

    juce::OwnedArray<juce::TextButton> modeButtons, granularityButtons;
    juce::TextButton zoomButton { "ZOOM" };
    juce::Label outcome, hint;
};

} // namespace kv5
