#pragma once

#include "pages/browser/files/MovedEntries.h"

namespace kv5
{

/** The songs that the listed samples were cut from, numbered in the order in which their names turned up. A batch
    says which song each of its files belongs to; the names of other samples have to tell it.
*/
class SampleSongs
{
public:
    /** Registers a name that is new. -1 for the empty name. */
    int getSongIndex (const juce::String& songName);

    /** In the order of their registration. */
    std::vector<juce::String> getUniqueSongNames() const;

    void startBatch (const juce::File& folder, const std::map<juce::String, std::vector<juce::File>>& filesBySong);

    /** Forgets the songs unless the folder is the batch's own, and returns whether it is. */
    bool keepForFolder (const juce::File& folder);
    void forget();

    /** What a tile is marked with. Empty for none. */
    juce::String getSongOf (const juce::File& sample) const;

    /** Empty for all; else no sample of another song is shown. */
    juce::String shownSong_;
    bool isShown (const juce::File& sample) const;

    std::unordered_map<juce::String, int> countSamples (const juce::Array<juce::File>& samples) const;

    void follow (const MovedFiles& moves) { moveEntries (songByFilePath_, moves); }

private:
    /** As the batch has said it, else as the sample's name tells. */
    juce::String findSong (const juce::File& sample) const;

    std::map<juce::String, int> songIndexByName_;
    int nextSongIndex_ = 0;
    std::unordered_map<juce::String, juce::String> songByFilePath_;
    bool batchMode_ = false;
    juce::File batchFolder_;
};

} // namespace kv5
