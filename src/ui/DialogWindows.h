#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Opens a window that the framework built on the desktop, where JUCE 8 already shows it unfinished. It has to be visible
    before it comes there: else it is painted only after the window manager has begun to place it, and may stay in the corner.
*/
inline void putOnDesktop (juce::TopLevelWindow& window)
{
    window.removeFromDesktop();
    window.setVisible (true);
    window.addToDesktop();
}

/** In place of the framework's `create`. */
inline juce::DialogWindow* createDialogWindow (juce::DialogWindow::LaunchOptions& options)
{
    auto* window = options.create();
    putOnDesktop (*window);
    return window;
}

} // namespace kv5
