#include "core/AppSettings.h"
#include "core/DataPaths.h"
#include "core/SafeFiles.h"

namespace kv5
{

juce::PropertiesFile::Options propertiesFileOptions (const juce::String& suffix)
{
    juce::PropertiesFile::Options options;
    options.applicationName = "Korvane5";
    options.filenameSuffix = suffix;
    options.osxLibrarySubFolder = "Application Support";
    options.storageFormat = juce::PropertiesFile::storeAsXML;
    options.millisecondsBeforeSaving = -1; // written once, at the end of each use
   #if JUCE_LINUX
    options.folderName = DataPaths::getUserDataDirectory().getFullPathName();
   #else
    options.folderName = "Korvane5";
   #endif
    return options;
}

bool withAppSettings (const std::function<void (juce::PropertiesFile&)>& useSettings)
{
    static std::mutex mutex;
    const std::lock_guard lock (mutex);

    juce::PropertiesFile settings (propertiesFileOptions (".settings"));
    useSettings (settings);

    if (settings.needsToBeSaved() && ! settings.isValidFile() && ! keepUnreadableCopy (settings.getFile()))
    {
        settings.setNeedsToBeSaved (false); // or its destructor would replace what could not be copied
        return false;
    }

    return settings.saveIfNeeded();
}

} // namespace kv5
