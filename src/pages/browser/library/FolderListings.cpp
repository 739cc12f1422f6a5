#include "pages/browser/library/FolderListings.h"
#include "core/DataPaths.h"
#include "core/Json.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logFile { "[Browser] [FOLDER-CACHE] " };
constexpr TaggedLog logLine { "[SampleBrowserPage] " };
constexpr int cacheVersion = 1;
constexpr juce::uint32 longestCheckMs = 50; // the window waits for it

using Entry = FolderListings::Entry;

Entry entryFromJson (const juce::var& json)
{
    Entry entry { {}, json["modTime"], json["fileCount"] };

    for (const auto& path : jsonElements (json["files"]))
        entry.files.add (path.toString());

    return entry;
}

juce::var cacheToJson (const std::map<juce::String, Entry>& cache)
{
    auto folders = jsonObject ({});

    for (const auto& [path, entry] : cache)
        folders.getDynamicObject()->setProperty (path, jsonObject ({ { "files", entry.files }, { "modTime", entry.modTime }, { "fileCount", entry.fileCount } }));

    return jsonObject ({ { "version", cacheVersion }, { "created", juce::Time::getCurrentTime().toISO8601 (true) }, { "folders", folders } });
}
} // namespace

juce::File FolderListings::getStore()
{
    const auto folder = DataPaths::getUserDataDirectory().getChildFile ("cache");
    folder.createDirectory();
    return folder.getChildFile ("folder_cache.json");
}

void FolderListings::load()
{
    fileWorker_.add ([this] (const Worker::Job& job)
                     {
                         auto stored = std::make_shared<FolderListings> (fileWorker_);
                         stored->readStore();
                         job.post ([this, stored] { folderCache_.merge (stored->folderCache_); });
                     });
}

void FolderListings::readStore()
{
    const auto file = getStore();

    if (! file.existsAsFile())
        return logFile ("No folder cache file found");

    const auto root = parseJson (file);

    if (! isJsonObject (root))
        return logFile ("ERROR: Invalid folder cache format");

    if (const int version = root["version"]; version != cacheVersion)
        return logFile ("Unsupported cache version: " + juce::String (version));

    if (! isJsonObject (root["folders"]))
        return;

    for (const auto& folder : root["folders"].getDynamicObject()->getProperties())
        if (isJsonObject (folder.value))
            folderCache_[folder.name.toString()] = entryFromJson (folder.value);

    logFile ("Loaded " + juce::String (folderCache_.size()) + " folders");
}

void FolderListings::save() const
{
    if (folderCache_.empty())
        logFile ("No folder cache to save");
    else
        writeFolderCache();
}

void FolderListings::writeFolderCache() const
{
    fileWorker_.add ([file = getStore(), cache = folderCache_] (const Worker::Job&)
                     {
                         const auto isSaved = saveTextSafely (file, juce::JSON::toString (cacheToJson (cache)));
                         logFile (isSaved ? "Saved folder cache to: " + file.getFullPathName() : "ERROR: Failed to save folder cache");
                     });
}

//==============================================================================
juce::Array<juce::File> FolderListings::findCachedListing (const juce::File& folder, juce::int64 modTime) const
{
    const auto found = folderCache_.find (folder.getFullPathName());

    if (found == folderCache_.end())
    {
        logLine ("[FOLDER-CACHE-MISS] " + folder.getFullPathName());
        return {};
    }

    const auto& entry = found->second;

    if (entry.fileCount <= 0 || entry.modTime != modTime || entry.fileCount != entry.files.size())
    {
        logLine ("[FOLDER-CACHE-STALE] Folder modified, rescanning...");
        return {};
    }

    juce::Array<juce::File> files;
    const auto startMs = juce::Time::getMillisecondCounter();

    for (const auto& path : entry.files)
    {
        if (juce::Time::getMillisecondCounter() - startMs > longestCheckMs)
        {
            logLine ("[FOLDER-CACHE-STALE] Slow to check, rescanning...");
            return {};
        }

        files.add (juce::File::isAbsolutePath (path) ? juce::File (path) : juce::File());

        if (! files.getLast().existsAsFile())
        {
            logLine ("[FOLDER-CACHE-STALE] Some files missing, rescanning...");
            return {};
        }
    }

    logLine ("[FOLDER-CACHE-HIT] " + juce::String (files.size()) + " files");
    return files;
}

void FolderListings::cacheListing (const juce::File& folder, juce::int64 modTime, const juce::Array<juce::File>& files)
{
    Entry entry { {}, modTime, files.size() };

    for (const auto& file : files)
        entry.files.add (file.getFullPathName());

    folderCache_[folder.getFullPathName()] = std::move (entry);
    logLine ("[FOLDER-CACHE-UPDATE] " + juce::String (files.size()) + " files in " + folder.getFullPathName());
}

void FolderListings::forgetListingsOf (const std::set<juce::File>& changedFolders)
{
    const auto numBefore = folderCache_.size();

    for (const auto& changed : changedFolders)
        for (auto folder = changed, below = juce::File(); folder != below; below = std::exchange (folder, folder.getParentDirectory()))
            folderCache_.erase (folder.getFullPathName());

    // At once, or the next run would trust what this one knows to be stale.
    if (folderCache_.size() != numBefore)
        writeFolderCache();
}

void FolderListings::forgetListingsChangedBy (const TransferReport& report)
{
    std::set<juce::File> folders;

    for (const auto& [source, target] : report.arrived)
        folders.insert ({ source.getParentDirectory(), target.getParentDirectory() });

    forgetListingsOf (folders);
}

void FolderListings::forgetAll()
{
    folderCache_.clear();
    writeFolderCache();
}

} // namespace kv5
