#include "core/DataPaths.h"

namespace kv5
{

static bool holdsShippedFolders (const juce::File& folder)
{
    if (! folder.isDirectory())
        return false;

    return folder.getChildFile ("python").isDirectory()
        || folder.getChildFile ("kv5_portable.json").existsAsFile()
        || (folder.getChildFile ("data").isDirectory() && folder.getChildFile ("models").isDirectory());
}

juce::File DataPaths::getUserDataDirectory()
{
    const auto folder = juce::File::getSpecialLocation (juce::File::userApplicationDataDirectory).getChildFile (folderName);

    if (! folder.exists())
        folder.createDirectory();

    return folder;
}

juce::File DataPaths::getDraggedFilesDirectory()
{
#if JUCE_LINUX
    // In sight: programs from Ubuntu's store, its web browser among them, are kept from hidden folders. But music often lies on another disk,
    // which may be missing or read-only.
    const auto visible = juce::File::getSpecialLocation (juce::File::userMusicDirectory).getChildFile (folderName);

    if (visible.createDirectory() && visible.hasWriteAccess())
        return visible;
#endif

    const auto folder = getUserDataDirectory().getChildFile ("dragged_files");
    folder.createDirectory();
    return folder;
}

juce::File DataPaths::getExecutableFile()
{
#if JUCE_LINUX
    // The framework goes by the name the program was called by, which has no folder when it was found through PATH.
    if (const juce::File ownLink ("/proc/self/exe"); ownLink.isSymbolicLink())
        return ownLink.getLinkedTarget();
#endif

    return juce::File::getSpecialLocation (juce::File::currentExecutableFile);
}

juce::File DataPaths::getApplicationFile()
{
#if JUCE_MAC
    return juce::File::getSpecialLocation (juce::File::currentApplicationFile);
#else
    return getExecutableFile();
#endif
}

juce::File DataPaths::getAppDirectory()
{
    if (sOverrideAppDir.exists())
        return sOverrideAppDir;

    const auto executableFolder = getExecutableFile().getParentDirectory();
    const auto home = juce::File::getSpecialLocation (juce::File::userHomeDirectory);

    for (const auto& candidate : { executableFolder,
                                   juce::File::getCurrentWorkingDirectory(),
                                   juce::File ("/Applications/Korvane.app/Contents/MacOS"),
                                   juce::File ("/Applications/Korvane 5.app/Contents/MacOS"),
                                   home.getChildFile ("Library/Application Support/Korvane5") })
        if (holdsShippedFolders (candidate))
            return candidate;

    return executableFolder;
}

juce::File getLogDirectory()
{
    const auto folder = juce::File::getSpecialLocation (juce::File::userHomeDirectory).getChildFile ("Library/Logs/Korvane");
    folder.createDirectory();
    return folder;
}

} // namespace kv5
