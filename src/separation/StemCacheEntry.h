#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The folder in the user data folder that keeps the stems of one song.

    Another song, the same song changed, and another model each have their own folder. Nothing removes old ones.
    The drum stem is stored last, so an entry with a drum stem is complete, whatever interrupted a save and however
    many separations save the same song at once.
*/
class StemCacheEntry
{
public:
    StemCacheEntry (const juce::File& song, const juce::String& modelFileName);

    struct Stems
    {
        juce::Array<juce::File> files;
        juce::File drums; ///< One of the files, or empty.

        bool canServe (bool drumsOnly) const { return drums != juce::File() && (drumsOnly || files.size() > 1); }
    };

    Stems find() const;

    /** Copies the stems in a folder into the entry, up to the first failure. Returns how many arrived, or nothing
        when the entry's folder can't be created.
    */
    std::optional<int> save (const juce::File& stemFolder) const;

    const juce::File& getFolder() const noexcept { return folder; }

    /** Enough of the folder's name to recognise it in the log. */
    juce::String getShortName() const { return folder.getFileName().substring (0, 12); }

private:
    Stems findIn (const juce::File& stemFolder) const;

    const juce::String songName;
    const juce::File folder;
};

} // namespace kv5
