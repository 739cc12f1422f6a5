#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Outlines the control when the keyboard has reached it. A click leaves the focus where it was, and so draws none. */
inline void outlineKeyboardFocus (juce::Component& control)
{
    control.setHasFocusOutline (true);
    control.setMouseClickGrabsKeyboardFocus (false);
}

} // namespace kv5
