#include "pages/browser/markings/SampleSongs.h"
#include "core/TaggedLog.h"
#include "pages/browser/files/SampleListing.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };
static constexpr TaggedLog logBatch { "[BATCH] " };

int SampleSongs::getSongIndex (const juce::String& songName)
{
    if (songName.isEmpty())
        return -1;

    const auto [entry, isNew] = songIndexByName_.emplace (songName, nextSongIndex_);

    if (isNew)
        logBatch ("New song registered: '" + songName + "' -> index " + juce::String (nextSongIndex_++));

    return entry->second;
}

std::vector<juce::String> SampleSongs::getUniqueSongNames() const
{
    std::vector<juce::String> names (songIndexByName_.size());

    for (const auto& [name, index] : songIndexByName_)
        names[(size_t) index] = name;

    return names;
}

//==============================================================================
void SampleSongs::startBatch (const juce::File& folder, const std::map<juce::String, std::vector<juce::File>>& filesBySong)
{
    logLine ("Batch results: " + folder.getFullPathName() + ", " + juce::String (filesBySong.size()) + " songs");
    forget();
    batchMode_ = true;
    batchFolder_ = folder;
    size_t numFiles = 0;

    for (const auto& [song, files] : filesBySong)
    {
        const auto songIndex = getSongIndex (song);
        logLine ("Song '" + song + "' (index " + juce::String (songIndex) + "): " + juce::String (files.size()) + " files");
        numFiles += files.size();

        for (const auto& file : files)
            songByFilePath_[file.getFullPathName()] = song;
    }

    logLine ("Total files mapped: " + juce::String (numFiles));
}

bool SampleSongs::keepForFolder (const juce::File& folder)
{
    if (batchMode_ && folder == batchFolder_)
    {
        logLine ("Preserving batch metadata (" + juce::String (songIndexByName_.size()) + " songs, "
                 + juce::String (songByFilePath_.size()) + " file mappings)");
        return true;
    }

    forget();
    logLine ("Song tracking reset for new folder (regular load)");
    return false;
}

void SampleSongs::forget()
{
    *this = {};
}

//==============================================================================
juce::String SampleSongs::getSongOf (const juce::File& sample) const
{
    const auto isForeign = batchMode_ && songByFilePath_.count (sample.getFullPathName()) == 0;
    return isForeign ? juce::String() : findSong (sample);
}

bool SampleSongs::isShown (const juce::File& sample) const
{
    return shownSong_.isEmpty() || shownSong_ == findSong (sample);
}

std::unordered_map<juce::String, int> SampleSongs::countSamples (const juce::Array<juce::File>& samples) const
{
    std::unordered_map<juce::String, int> counts;

    for (const auto& sample : samples)
        ++counts[findSong (sample)];

    return counts;
}

juce::String SampleSongs::findSong (const juce::File& sample) const
{
    const auto song = songByFilePath_.find (sample.getFullPathName());
    return song != songByFilePath_.end() ? song->second : songBeforeEarliestMarker (sample);
}

} // namespace kv5
