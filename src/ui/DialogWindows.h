#pragma once

#include "core/Juce.h"

namespace kv5
{

/** In place of the framework's `create`, whose window lies on the desktop while it is built. JUCE 8 already shows it there,
    and the window manager may keep the size and place that it has then.
*/
inline juce::DialogWindow* createDialogWindow (juce::DialogWindow::LaunchOptions& options)
{
    auto* window = options.create();
    window->removeFromDesktop();
    window->addToDesktop();
    return window;
}

} // namespace kv5
