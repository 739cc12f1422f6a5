#pragma once

#include "core/Juce.h"

namespace kv5
{

/** A button whose right click asks for a menu of modes. Unlike the framework's it doesn't also count that as a click. */
class ModeButton : public juce::TextButton
{
public:
    using juce::TextButton::TextButton;

    /** Called once for each such press. */
    std::function<void()> onMenuRequested;

    void mouseDown (const juce::MouseEvent& event) override
    {
        isMenuPress = event.mods.isPopupMenu();

        if (! isMenuPress)
            juce::TextButton::mouseDown (event);
        else if (isEnabled() && onMenuRequested != nullptr)
            onMenuRequested();
    }

    void mouseDrag (const juce::MouseEvent& event) override
    {
        if (! isMenuPress)
            juce::TextButton::mouseDrag (event);
    }

    void mouseUp (const juce::MouseEvent& event) override
    {
        if (! isMenuPress)
            juce::TextButton::mouseUp (event);
    }

private:
    bool isMenuPress = false;
};

} // namespace kv5
