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
        DrumCategory category;
        juce::Colour colour;

        bool operator== (const Sample& other) const noexcept { return category == other.category && colour == other.colour; }
    };

    /** For each path that differs between two states: what it has in the later one, if anything. */
    struct Changes
    {
        std::vector<std::pair<juce::String, std::optional<Sample>>> samples;
        std::vector<std::pair<juce::String, std::optional<juce::Colour>>> folderColours;
    };

    /** Leaves out entries that make no sense. */
    static StoredClassifications load();

    /** Of the samples in the user's categories, also in deleted ones, as ARGB values. */
    static std::set<juce::uint32> findUserColours();

    /** Changes these paths only: the others may be those of another running program. False when the settings could
        not be written.
    */
    static bool save (const Changes& changes);

    Changes findChangesTo (const StoredClassifications& later) const;

    /** What lets the samples and folders of the user's categories follow them to other colours, by old ARGB value. */
    Changes findRecolouring (const std::map<juce::uint32, juce::Colour>& newColours) const;

    std::map<juce::String, Sample> samples;
    std::map<juce::String, juce::Colour> folderColours;

    static constexpr auto samplesKey = "sampleClassifications", foldersKey = "folderClassifications";
};

} // namespace kv5
