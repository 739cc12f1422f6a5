#pragma once

#include "core/Juce.h"

namespace kv5
{

/** A row's volume: a small level that is dragged up and down, and shows its value meanwhile. */
class VolumeKnobButton : public juce::Component,
                         public juce::SettableTooltipClient
{
public:
    explicit VolumeKnobButton (float volumeDb);

    std::function<void (float dB)> onValueChange;

    float getVolumeDb() const noexcept { return volumeDb_; }

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

private:
    void showValue();

    float volumeDb_, dragStartDb_ = 0.0f;
    int dragStartY_ = 0;
    bool dragging_ = false;
    std::unique_ptr<juce::Label> valueLabel_;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (VolumeKnobButton)
};

} // namespace kv5
