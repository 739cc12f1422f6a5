#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace kv5
{

/** Keeps dialogs in front of the window that they lock, on its workspace, and open while they are minimised.

    On Linux the framework doesn't tell window managers whose dialogs its windows are. To be called once the main window is on the
    desktop; other systems need nothing.
*/
void keepDialogsWith (juce::TopLevelWindow& mainWindow);

} // namespace kv5
