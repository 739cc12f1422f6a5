#pragma once

#include "core/Worker.h"
#include "pages/browser/files/FileTransfer.h"

namespace kv5
{

/** Which audio files lie below the folders of the library, as they were at the folder's modification time. Kept between
    runs, because a large folder takes long to scan. Message thread only: the store is written on the worker it was given.
*/
class FolderListings
{
public:
    struct Entry
    {
        juce::StringArray files;
        juce::int64 modTime = 0; ///< In milliseconds since 1970.
        int fileCount = 0;
    };

    explicit FolderListings (Worker& worker) : fileWorker_ (worker) {}

    /** Creates its folder. */
    static juce::File getStore();

    /** Returns at once; the listings are there a moment later. */
    void load();
    void save() const;

    /** Empty unless the listing is of that time and all its files still exist. */
    juce::Array<juce::File> findCachedListing (const juce::File& folder, juce::int64 modTime) const;
    void cacheListing (const juce::File& folder, juce::int64 modTime, const juce::Array<juce::File>& files);

    /** And those of all folders above them, whose times don't tell of the change. */
    void forgetListingsOf (const std::set<juce::File>& changedFolders);
    void forgetListingsChangedBy (const TransferReport& report);
    void forgetAll();

private:
    void readStore();
    void writeFolderCache() const;

    Worker& fileWorker_;
    std::map<juce::String, Entry> folderCache_; ///< By the folder's full path.
};

} // namespace kv5
