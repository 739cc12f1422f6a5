#include "pages/browser/library/LibraryFolders.h"
#include "core/AppSettings.h"

namespace kv5
{

namespace
{
constexpr const char* foldersKey = "libraryFolders";

/** Asking for a folder on a share that isn't there could take a minute, and it may be there later. */
bool mayBeRemote (const juce::String& path)
{
    static constexpr const char* prefixes[] = { "/Volumes/", "//", "smb://", "afp://", "nfs://" };
    return std::any_of (std::begin (prefixes), std::end (prefixes), [&path] (const char* prefix) { return path.startsWith (prefix); });
}

/** The bars between the paths aren't escaped, so a piece that is no path of its own continues the name before it. */
std::vector<juce::File> parseFolders (const juce::String& stored)
{
    std::vector<juce::File> folders;
    auto mayContinue = false;

    for (const auto& piece : juce::StringArray::fromTokens (stored, "|", {}))
    {
        if (mayBeRemote (piece))
            folders.push_back (juce::File::createFileWithoutCheckingPath (piece));
        else if (juce::File::isAbsolutePath (piece))
            folders.emplace_back (piece);
        else if (mayContinue && piece.isNotEmpty())
            folders.back() = juce::File::createFileWithoutCheckingPath (folders.back().getFullPathName() + "|" + piece);

        mayContinue = piece.isNotEmpty() && ! folders.empty();
    }

    return folders;
}

juce::String joinFolders (const std::vector<juce::File>& folders)
{
    juce::StringArray paths;

    for (const auto& folder : folders)
        paths.add (folder.getFullPathName());

    return paths.joinIntoString ("|");
}
} // namespace

std::vector<juce::File> readLibraryFolders()
{
    juce::String stored;
    withAppSettings ([&stored] (juce::PropertiesFile& settings) { stored = settings.getValue (foldersKey); });

    auto folders = parseFolders (stored);
    const auto isAway = [] (const juce::File& folder) { return ! mayBeRemote (folder.getFullPathName()) && ! folder.isDirectory(); };
    folders.erase (std::remove_if (folders.begin(), folders.end(), isAway), folders.end());
    return folders;
}

bool storeLibraryFolder (const juce::File& folder, bool isListed)
{
    return withAppSettings ([&] (juce::PropertiesFile& settings)
                            {
                                auto folders = parseFolders (settings.getValue (foldersKey));
                                folders.erase (std::remove (folders.begin(), folders.end(), folder), folders.end());

                                if (isListed)
                                    folders.push_back (folder);

                                settings.setValue (foldersKey, joinFolders (folders));
                            });
}

} // namespace kv5
