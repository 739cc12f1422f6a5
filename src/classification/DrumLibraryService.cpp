#include "classification/DrumLibraryService.h"
#include "classification/SpotlightBrowser.h"
#include "core/DataPaths.h"
#include "core/Json.h"
#include "core/TaggedLog.h"

namespace kv5
{

namespace
{
    constexpr TaggedLog logLine { "[DrumLibraryService] " };
    constexpr const char* defaultFoldersInHome[] = { "Documents/Samples", "Music/Samples", "Documents/Drum Samples" };

    template <class Folders>
    auto findFolder (Folders& folders, const juce::File& path)
    {
        return std::find_if (folders.begin(), folders.end(), [&] (const LibraryFolder& folder) { return folder.path == path; });
    }

    struct StoredFolders
    {
        std::vector<LibraryFolder> present, absent;
    };

    StoredFolders readFolders (const juce::var& list)
    {
        StoredFolders folders;

        for (const auto& entry : jsonElements (list))
        {
            const auto folder = LibraryFolder::fromJson (entry);
            const auto isPresent = folder.path.isDirectory();

            if (! isPresent)
                logLine ("Skipping invalid folder: " + entry["path"].toString());

            if (folder.path != juce::File())
                (isPresent ? folders.present : folders.absent).push_back (folder);
        }

        return folders;
    }
} // namespace

juce::var LibraryFolder::toJson() const
{
    return makePayload ({ { "name", name }, { "path", path.getFullPathName() }, { "isBuiltIn", isBuiltIn }, { "sampleCount", sampleCount } });
}

LibraryFolder LibraryFolder::fromJson (const juce::var& json)
{
    const auto pathName = json["path"].toString();
    return { json["name"].toString(), juce::File::isAbsolutePath (pathName) ? juce::File (pathName) : juce::File(), json["isBuiltIn"], json["sampleCount"] };
}

DrumLibraryService::DrumLibraryService (EventBus& eventBus)
    : eventBus_ (eventBus), configFile (DataPaths::getUserDataDirectory().getChildFile ("drum_libraries.json"))
{
    logLine ("=== CONSTRUCTOR ===");
}

DrumLibraryService::~DrumLibraryService()
{
    logLine ("=== DESTRUCTOR ===");
}

void DrumLibraryService::initialise()
{
    logLine ("=== INITIALISE START ===");

    if (! load())
    {
        logLine ("No saved config, adding defaults");
        addDefaultFolders();
        save();
    }

    logLine ("Initialized with " + juce::String (getLibraryFolders().size()) + " library folders");
    logLine ("=== INITIALISE END ===");
}

void DrumLibraryService::shutdown()
{
    logLine ("=== SHUTDOWN START ===");
    save();
    logLine ("=== SHUTDOWN END ===");
}

bool DrumLibraryService::load()
{
    logLine ("=== LOAD START ===");
    const std::lock_guard fileLock (fileMutex);

    juce::var root;
    const auto outcome = configFile.load ([&] (const juce::var& parsed) { return (root = parsed).getDynamicObject() != nullptr; });

    if (outcome != JsonStoreFile::Outcome::loaded)
    {
        const auto isMissing = outcome == JsonStoreFile::Outcome::missing;
        logLine (isMissing ? "Config file does not exist" : "ERROR: Invalid JSON format");
        logLine (isMissing ? "=== LOAD END (NO FILE) ===" : "=== LOAD END (PARSE ERROR) ===");
        return false;
    }

    const auto folders = readFolders (root["folders"]);

    {
        const std::lock_guard lock (mutex_);
        libraryFolders_ = folders.present;
        absentFolders_ = folders.absent;
    }

    logLine ("Loaded " + juce::String (folders.present.size()) + " folders");
    logLine ("=== LOAD END (SUCCESS) ===");
    return true;
}

bool DrumLibraryService::save()
{
    logLine ("=== SAVE START ===");
    const std::lock_guard fileLock (fileMutex);

    const auto isSaved = configFile.saveText (juce::JSON::toString (makePayload ({ { "version", "1.0" }, { "folders", foldersToJson() } }), true));
    logLine (isSaved ? "Saved to: " + getConfigFile().getFullPathName() : "ERROR: Failed to save config file");
    logLine (isSaved ? "=== SAVE END (SUCCESS) ===" : "=== SAVE END (FAILED) ===");
    return isSaved;
}

juce::var DrumLibraryService::foldersToJson() const
{
    const std::lock_guard lock (mutex_);
    juce::Array<juce::var> entries;

    for (const auto* folders : { &libraryFolders_, &absentFolders_ })
        for (const auto& folder : *folders)
            entries.add (folder.toJson());

    return entries;
}

void DrumLibraryService::addDefaultFolders()
{
    logLine ("Adding default folders...");

    for (const auto* path : defaultFoldersInHome)
    {
        const auto folder = juce::File::getSpecialLocation (juce::File::userHomeDirectory).getChildFile (path);

        if (folder.isDirectory() && insertIfNew ({ folder.getFileName(), folder, true, scanFolderForSamples (folder) }))
            logLine ("Added default: " + folder.getFileName());
    }

    if (getLibraryFolders().empty())
        logLine ("No default folders found");
}

bool DrumLibraryService::addLibraryFolder (const juce::File& folder, const juce::String& name)
{
    logLine ("addLibraryFolder: " + folder.getFullPathName());

    if (! folder.isDirectory())
    {
        logLine ("ERROR: Not a directory");
        return false;
    }

    const LibraryFolder entry { name.isEmpty() ? folder.getFileName() : name, folder, false, scanFolderForSamples (folder) };

    if (! insertIfNew (entry))
    {
        logLine ("Folder already in library");
        return false;
    }

    logLine ("Added folder: " + entry.name + " (" + juce::String (entry.sampleCount) + " samples)");
    notifyLibraryChanged();
    return true;
}

bool DrumLibraryService::insertIfNew (const LibraryFolder& folder)
{
    const std::lock_guard lock (mutex_);

    if (findFolder (libraryFolders_, folder.path) != libraryFolders_.end())
        return false;

    if (const auto returned = findFolder (absentFolders_, folder.path); returned != absentFolders_.end())
        absentFolders_.erase (returned);

    libraryFolders_.push_back (folder);
    return true;
}

bool DrumLibraryService::removeLibraryFolder (const juce::File& folder)
{
    logLine ("removeLibraryFolder: " + folder.getFullPathName());

    {
        const std::lock_guard lock (mutex_);
        const auto found = findFolder (libraryFolders_, folder);

        if (found == libraryFolders_.end() || found->isBuiltIn)
        {
            logLine (found == libraryFolders_.end() ? "Folder not found" : "Cannot remove built-in folder");
            return false;
        }

        libraryFolders_.erase (found);
    }

    logLine ("Folder removed");
    notifyLibraryChanged();
    return true;
}

void DrumLibraryService::refreshSampleCounts()
{
    logLine ("Refreshing sample counts...");

    for (const auto& folder : getLibraryFolders())
    {
        const auto count = scanFolderForSamples (folder.path);
        logLine (folder.name + ": " + juce::String (count) + " samples");

        const std::lock_guard lock (mutex_);

        if (const auto found = findFolder (libraryFolders_, folder.path); found != libraryFolders_.end())
            found->sampleCount = count;
    }

    notifyLibraryChanged();
}

std::vector<LibraryFolder> DrumLibraryService::getLibraryFolders() const
{
    const std::lock_guard lock (mutex_);
    return libraryFolders_;
}

bool DrumLibraryService::hasFolder (const juce::File& folder) const
{
    const std::lock_guard lock (mutex_);
    return findFolder (libraryFolders_, folder) != libraryFolders_.end();
}

std::vector<juce::File> DrumLibraryService::getRootFolders() const
{
    std::vector<juce::File> roots;

    for (const auto& folder : getLibraryFolders())
        if (folder.path.isDirectory())
            roots.push_back (folder.path);

    return roots;
}

juce::Array<juce::File> DrumLibraryService::getAudioFilesInFolder (const juce::File& folder, bool recursive) const
{
    if (! folder.isDirectory())
        return {};

    auto files = SpotlightBrowser::getAudioFiles (folder, SpotlightBrowser::allAudioWildcard, recursive);
    files.sort();
    return files;
}

int DrumLibraryService::scanFolderForSamples (const juce::File& folder) const
{
    return getAudioFilesInFolder (folder, false).size();
}

void DrumLibraryService::notifyLibraryChanged()
{
    logLine ("Publishing drumLibrary.changed event");
    eventBus_.publish ("drumLibrary.changed", {});
}

} // namespace kv5
