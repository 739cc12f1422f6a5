#include "pages/start/StartPageSettings.h"
#include "core/AppSettings.h"

namespace kv5
{

namespace
{
constexpr auto modeKey = "processMode";
constexpr auto filesKey = "recent_files";
constexpr auto foldersKey = "recent_folders";

juce::PropertiesFile::Options fileOptions()
{
    auto options = propertiesFileOptions ("ini");
   #if JUCE_MAC
    options.folderName = {}; // it lies directly in "Application Support"
   #endif
    return options;
}

int keepOnly (juce::StringArray& paths, bool (juce::File::*isThere)() const)
{
    return paths.strings.removeIf ([isThere] (const juce::String& path) { return ! (juce::File (path).*isThere)(); });
}
} // namespace

StartPageSettings::StartPageSettings()
    : properties (fileOptions()), recentFiles (readList (filesKey)), recentFolders (readList (foldersKey))
{
}

juce::File StartPageSettings::getFile()
{
    return fileOptions().getDefaultFile();
}

int StartPageSettings::getProcessMode() const
{
    return properties.getIntValue (modeKey);
}

void StartPageSettings::setProcessMode (int mode)
{
    properties.setValue (modeKey, mode);
    saveSettings (properties);
}

void StartPageSettings::clearRecents()
{
    recentFiles.clear();
    recentFolders.clear();
    saveRecents();
}

int StartPageSettings::removeMissingRecents()
{
    const auto numRemoved = keepOnly (recentFiles, &juce::File::existsAsFile) + keepOnly (recentFolders, &juce::File::isDirectory);
    saveRecents();
    return numRemoved;
}

juce::StringArray StartPageSettings::readList (juce::StringRef key) const
{
    auto paths = juce::StringArray::fromLines (properties.getValue (key));
    paths.strings.removeIf ([] (const juce::String& path) { return ! juce::File::isAbsolutePath (path); });
    paths.removeRange (maxRecents, paths.size());
    return paths;
}

void StartPageSettings::moveToFront (juce::StringArray& list, const std::vector<juce::File>& entries)
{
    for (const auto& entry : entries)
    {
        list.removeString (entry.getFullPathName());
        list.insert (0, entry.getFullPathName());
        list.removeRange (maxRecents, list.size());
    }

    saveRecents();
}

void StartPageSettings::saveRecents()
{
    properties.setValue (filesKey, recentFiles.joinIntoString ("\n"));
    properties.setValue (foldersKey, recentFolders.joinIntoString ("\n"));
    saveSettings (properties);
}

} // namespace kv5
