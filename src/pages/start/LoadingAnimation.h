#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Loops the frames of the embedded sprite sheet, centred and with their proportions kept. */
class LoadingAnimation : public juce::Component,
                         public juce::Timer
{
public:
    LoadingAnimation();
    ~LoadingAnimation() override;

    void loadSpriteSheet();

    /** Starts from the first frame, unless it runs already. */
    void startAnimation();
    void stopAnimation();

    int getCurrentFrame() const noexcept { return currentFrame; }

    /** Where the frame is drawn. */
    juce::Rectangle<int> getFrameBounds() const;

    void paint (juce::Graphics&) override;
    void timerCallback() override;

private:
    juce::Image spriteSheet;
    int currentFrame = 0;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (LoadingAnimation)
};

} // namespace kv5
