#pragma once

#include "core/Worker.h"

namespace kv5
{

/** Loops the frames of the embedded sprite sheet, centred and with their proportions kept. */
class LoadingAnimation : public juce::Component,
                         public juce::Timer
{
public:
    LoadingAnimation();
    ~LoadingAnimation() override;

    /** Decodes the sheet in the background, once; at the latest when the animation starts. A text stands in until then. */
    void loadSpriteSheet();
    bool isSheetLoaded() const noexcept { return spriteSheet.isValid(); }

    /** Starts from the first frame, unless it runs already. */
    void startAnimation();
    void stopAnimation();

    int getCurrentFrame() const noexcept { return currentFrame; }

    /** Where the frame is drawn. */
    juce::Rectangle<int> getFrameBounds() const;

    void paint (juce::Graphics&) override;
    void timerCallback() override;

private:
    void setSpriteSheet (const juce::Image& sheet);

    juce::Image spriteSheet;
    bool isSheetRequested = false;
    int currentFrame = 0;
    Worker decoder { "Sprite sheet" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (LoadingAnimation)
};

} // namespace kv5
