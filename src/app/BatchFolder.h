#pragma once

#include "app/BatchFailures.h"

namespace kv5
{

/** The folder in which the job of one song has left its slices. */
struct SongSlices
{
    juce::String songName;
    juce::File folder;
    juce::File temporaryFolder; ///< Holds them for the batch alone; none when they lie beside the user's song.
};

/** The slices of all songs of a batch in one place. */
struct BatchFolder
{
    juce::File folder;
    std::map<juce::String, std::vector<juce::File>> filesBySong; ///< Only songs that have some.
};

/** Copies the slices into a new dated temporary folder, each as "<song>_<its name>". Songs of one name become
    "Drums", "Drums (2)" and so on. A song that doesn't arrive whole is added to the failures; the temporary folder of
    one that does is deleted.
*/
BatchFolder collectBatchFolder (const std::vector<SongSlices>& songs, BatchFailures& failures, const std::function<bool()>& shouldStop);

} // namespace kv5
