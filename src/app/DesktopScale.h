#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace kv5
{

/** Draws all windows as large as the desktop asks for, now and whenever that changes: the framework heeds only whole factors. */
void followDesktopScale();

/** Keeps a window as large as it is when GNOME's scale has changed, as with another monitor: it would be a quarter as large, or larger than the
    screen. To be called whenever the monitors have changed; other systems need nothing.
*/
void keepSizeAtNewScale (const juce::Component& window);

} // namespace kv5
