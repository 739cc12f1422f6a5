#pragma once

#include "core/Juce.h"

namespace kv5
{

/** A grid of emoji to choose from. Its owner places, shows and hides it. */
class EmojiPicker : public juce::Component
{
public:
    EmojiPicker();

    std::function<void (const juce::String&)> onEmojiSelected;

    void paint (juce::Graphics&) override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;

private:
    juce::Rectangle<int> getCell (int index) const;

    juce::Point<int> mousePosition_;
};

} // namespace kv5
