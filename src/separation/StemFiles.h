#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The stems in a folder: first the WAV, then the FLAC files, each sorted by path. Those of a song whose name begins
    with a dot are hidden files, and count.
*/
inline juce::Array<juce::File> listStemFiles (const juce::File& folder, bool recursive)
{
    juce::Array<juce::File> stems;

    for (const auto* pattern : { "*.wav", "*.flac" })
    {
        auto files = folder.findChildFiles (juce::File::findFiles, recursive, pattern, juce::File::FollowSymlinks::noCycles);
        std::sort (files.begin(), files.end());
        stems.addArray (files);
    }

    return stems;
}

} // namespace kv5
