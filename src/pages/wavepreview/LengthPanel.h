#pragma once

#include "pages/wavepreview/SlicePlan.h"
#include "pages/wavepreview/StepPanel.h"

namespace kv5
{

/** Step 1: the times of the selection. */
class LengthPanel : public StepPanel
{
public:
    LengthPanel();

    std::function<void()> onSelectAll;

    void show (const SlicePlan& plan);

private:
    void layOut (juce::Rectangle<int> area) override;

    juce::Label start, end, length, hint;
    juce::TextButton selectAllButton { "Select All" };
};

} // namespace kv5
