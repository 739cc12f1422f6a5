#pragma once

#include "core/Juce.h"

namespace kv5
{

/** For a component that has just shown something else. Many people double-click everything, and their second click
    would press whatever the first has brought under the pointer.
*/
inline void ignoreSecondClick (juce::Component& component)
{
    constexpr int reach = 10; // of a hand between the two clicks
    const auto pressedAt = juce::Desktop::getInstance().getMainMouseSource().getLastMouseDownPosition();

    const auto shield = std::make_shared<juce::Component>();
    shield->setMouseClickGrabsKeyboardFocus (false);
    shield->setBounds (juce::Rectangle<int>().withPosition (component.getLocalPoint (nullptr, pressedAt).toInt()).expanded (reach));
    component.addChildComponent (*shield);
    shield->setVisible (true); // last, or the framework would not notice what now lies under the pointer
    juce::Timer::callAfterDelay (juce::MouseEvent::getDoubleClickTimeout(), [shield] { shield->setVisible (false); });
}

} // namespace kv5
