#pragma once

#include "core/EventBus.h"
#include "core/JsonStoreFile.h"
#include "core/ServiceRegistry.h"

namespace kv5
{

struct LibraryFolder
{
    juce::String name;
    juce::File path;
    bool isBuiltIn = false; ///< Found at the first start; can't be removed.
    int sampleCount = 0;    ///< Audio files directly inside, when last counted.

    juce::var toJson() const;
    static LibraryFolder fromJson (const juce::var& json);
};

/** The folders that make up the user's drum library.

    Changes are announced as "drumLibrary.changed" on the thread that makes them, and reach the file with save() or
    shutdown(). Any thread may call it, but whatever counts or lists samples waits for a search.
*/
class DrumLibraryService : public IService
{
public:
    explicit DrumLibraryService (EventBus& eventBus);
    ~DrumLibraryService() override;

    /** Loads the list, or starts one from the usual sample folders. */
    void initialise() override;
    void shutdown() override;

    /** Folders that are absent are not listed, but stay in the file: their drive may come back. After a false the list is as it was. */
    bool load();
    bool save();

    void addDefaultFolders();

    /** An empty name stands for the folder's own. False when it is no folder or listed already. */
    bool addLibraryFolder (const juce::File& folder, const juce::String& name = {});

    /** False when it is not listed, or built in. */
    bool removeLibraryFolder (const juce::File& folder);

    void refreshSampleCounts();

    std::vector<LibraryFolder> getLibraryFolders() const;
    bool hasFolder (const juce::File& folder) const;

    /** The listed folders that exist right now. */
    std::vector<juce::File> getRootFolders() const;

    /** Sorted by path. */
    juce::Array<juce::File> getAudioFilesInFolder (const juce::File& folder, bool recursive) const;
    int scanFolderForSamples (const juce::File& folder) const;

    juce::File getConfigFile() const { return configFile.getFile(); }
    void notifyLibraryChanged();

private:
    bool insertIfNew (const LibraryFolder& folder);
    juce::var foldersToJson() const;

    EventBus& eventBus_;

    std::mutex fileMutex; ///< Taken before mutex_.
    JsonStoreFile configFile;

    mutable std::mutex mutex_; ///< Never held while searching or publishing.
    std::vector<LibraryFolder> libraryFolders_, absentFolders_;
};

} // namespace kv5
