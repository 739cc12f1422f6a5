#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The one way to read and write the settings file that several parts share.

    Runs the function with the settings as they stand on disk, under one lock for the whole process, and writes
    them back when it changed something. Returns false when that write failed. Not to be nested.

    What the file last held in this run is put back when it has been deleted or damaged since.
*/
bool withAppSettings (const std::function<void (juce::PropertiesFile&)>& useSettings);

/** For the small settings files of single parts, told apart by their suffix; each lies beside the shared one. */
juce::PropertiesFile::Options propertiesFileOptions (const juce::String& suffix);

/** Writes settings that were opened with those options, if they have changed; false leaves their file as it was.
    Their own save is switched off, because it takes a file that a full disk cut short for a success.
*/
bool saveSettings (juce::PropertiesFile& settings);

} // namespace kv5
