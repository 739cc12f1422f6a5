#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Lists audio files from the system's search index, and from the folder itself where there is no index or it knows nothing.

    Every call blocks until the search is over: not for the message thread. Several threads may search at once.
*/
class SpotlightBrowser
{
public:
    struct FolderScan
    {
        juce::Array<juce::File> subfolders;
        std::map<juce::String, int> audioFilesPerSubfolder; ///< By name, files directly inside. Empty without the index.
        int immediateAudioFiles = 0;
    };

    static constexpr const char* allAudioWildcard = "*.wav;*.mp3;*.aif;*.aiff;*.flac;*.ogg";

    /** Unsorted. The wildcard is a list like allAudioWildcard; letter case doesn't matter. */
    static juce::Array<juce::File> getAudioFiles (const juce::File& folder, const juce::String& wildcard, bool recursive);

    /** One level of a folder tree, from one search. */
    static FolderScan scanFolderViaSpotlight (const juce::File& folder);

    /** The lines that the search tool answers for a query inside a folder; none when it is missing or hangs. */
    static juce::StringArray runMdfind (const juce::String& folderPath, const juce::String& query);

    /** Tests put a script in its place. */
    static juce::File sSearchTool;
};

} // namespace kv5
