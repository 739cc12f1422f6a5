#pragma once

#include "core/Juce.h"

namespace kv5
{

/** "HotPink (60-100Hz)" for the analyser's colour of a kick. "Other" for a colour that isn't the analyser's. */
juce::String colorFolderNameFromColor (const juce::Colour& colour);

/** The standard folder where the name means a standard drum, else the name, made fit for a visible folder. */
juce::String folderNameForUserCategory (const juce::String& categoryName);

/** Whether a folder of that name, in any letter case, counts as sorted already. */
bool isKnownSegmentSubfolder (const juce::String& name);

} // namespace kv5
