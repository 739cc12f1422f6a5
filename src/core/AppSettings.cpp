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
    options.millisecondsBeforeSaving = -1;
    options.doNotSave = true; // left to saveSettings()
   #if JUCE_LINUX
    options.folderName = DataPaths::getUserDataDirectory().getFullPathName();
   #else
    options.folderName = DataPaths::folderName;
   #endif
    return options;
}

bool saveSettings (juce::PropertiesFile& settings)
{
    if (! settings.needsToBeSaved())
        return true;

    if (! saveTextSafely (settings.getFile(), settings.createXml ("PROPERTIES")->toString()))
        return false;

    settings.setNeedsToBeSaved (false);
    return true;
}

bool withAppSettings (const std::function<void (juce::PropertiesFile&)>& useSettings)
{
    static std::mutex mutex;
    static juce::StringPairArray lastValues;
    const std::lock_guard lock (mutex);

    juce::PropertiesFile settings (propertiesFileOptions (".settings"));

    if (! settings.getFile().existsAsFile() || ! settings.isValidFile())
    {
        settings.getAllProperties() = lastValues;
        settings.setNeedsToBeSaved (lastValues.size() > 0);
    }

    useSettings (settings);

    if (settings.needsToBeSaved() && ! settings.isValidFile() && ! keepUnreadableCopy (settings.getFile()))
        return false;

    if (! saveSettings (settings))
        return false;

    lastValues = settings.getAllProperties();
    return true;
}

} // namespace kv5
