#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Tells the user that a change didn't reach the file in which the program keeps it. Returns at once. */
inline void warnOfFailedSave (const juce::File& file)
{
    juce::AlertWindow::showMessageBoxAsync (juce::MessageBoxIconType::WarningIcon, "Save Failed",
                                            "Could not write " + file.getFullPathName() + "\n\nThe disk may be full or the folder read-only.", "OK");
}

} // namespace kv5
