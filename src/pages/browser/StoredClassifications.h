#pragma once

#include "classification/DrumCategory.h"

namespace kv5
{

/** The categories that the user gave to samples and folders, as the shared settings keep them.

    Each key holds entries joined by "|": "path:category:argb" for a sample, "path:argb" for a folder.
    A path may contain ":", so entries are read from their end; "%" and "|" in it stand as "%25" and "%7C".
*/
struct StoredClassifications
{
    struct Sample
    {
        juce::String path;
        DrumCategory category;
        juce::Colour colour;
    };

    /** Leaves out entries that make no sense. */
    static StoredClassifications load();

    /** False when the settings could not be written. */
    bool save() const;

    std::vector<Sample> samples;
    std::map<juce::String, juce::Colour> folderColours;

    static constexpr auto samplesKey = "sampleClassifications", foldersKey = "folderClassifications";
};

} // namespace kv5
