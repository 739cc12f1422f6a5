#pragma once

#include "patterns/BarPatternGenerator.h"

namespace kv5
{

/** The dot above a stretch of the sequencer's grid that offers a variation, a fill or a break there. */
class BarGeneratorButton : public juce::Component
{
public:
    using Mode = BarPatternGenerator::Mode;

    BarGeneratorButton (int barIndex, std::function<void (int bar, Mode)> onGenerate);

    /** The pointer makes the button active; only this makes it inactive again. */
    void setShowActive (bool shouldBeActive);
    bool isShownActive() const noexcept { return active_; }

    void showContextMenu();

    /** 0 for a dismissed menu. */
    void handleMenuResult (int itemId);

    void paint (juce::Graphics&) override;
    void mouseEnter (const juce::MouseEvent&) override { hovered_ = active_ = true; }
    void mouseExit (const juce::MouseEvent&) override { hovered_ = false; }
    void mouseDown (const juce::MouseEvent&) override;

private:
    const int barIndex_;
    const std::function<void (int, Mode)> onGenerate_;
    bool hovered_ = false, active_ = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (BarGeneratorButton)
};

} // namespace kv5
