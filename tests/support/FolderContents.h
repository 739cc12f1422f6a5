#pragma once

#include "core/Juce.h"

/** Makes a file for each "path=content" below the folder, so that a test can tell later which is which. */
inline std::vector<juce::File> writeFiles (const juce::File& folder, const juce::StringArray& entries)
{
    std::vector<juce::File> files;

    for (const auto& entry : entries)
    {
        files.push_back (folder.getChildFile ("./" + entry.upToFirstOccurrenceOf ("=", false, false)));
        files.back().create();
        files.back().appendText (entry.fromFirstOccurrenceOf ("=", false, false));
    }

    return files;
}

/** All files below the folder, hidden ones too, as "path=content", sorted and joined by spaces. Linked folders aren't entered. */
inline juce::String describeFiles (const juce::File& folder)
{
    juce::StringArray entries;

    for (const auto& file : folder.findChildFiles (juce::File::findFiles, true, "*", juce::File::FollowSymlinks::no))
        if (file.existsAsFile())
            entries.add (file.getRelativePathFrom (folder) + "=" + file.loadFileAsString());

    entries.sort (false);
    return entries.joinIntoString (" ");
}
