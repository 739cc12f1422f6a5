#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The folder in the user data folder that keeps the stems of one song.

    The folder is named after the song's name, size and date and the model. Two songs may agree in all of these, as do a
    song and itself with other tags. So a hash of the song's content lies beside the stems, and stands in the name of the
    folder of each but the first. Nothing removes old folders.
    The drum stem is stored last, so an entry with a drum stem is complete, whatever interrupted a save and however
    many separations save the same song at once.
*/
class StemCacheEntry
{
public:
    /** Reads the whole song. */
    StemCacheEntry (const juce::File& song, const juce::String& modelFileName);

    struct Stems
    {
        juce::Array<juce::File> files;
        juce::File drums; ///< One of the files; empty too when they are damaged or those of another song.

        bool canServe (bool drumsOnly) const { return drums != juce::File() && (drumsOnly || files.size() > 1); }
    };

    Stems find() const;

    /** Copies the stems in a folder into the entry, up to the first failure. Returns how many arrived, or nothing
        when the entry's folder can't be created.
    */
    std::optional<int> save (const juce::File& stemFolder) const;

    const juce::File& getFolder() const noexcept { return folder; }
    static bool isEntryFolder (const juce::File&);

    /** Enough of the folder's name to recognise it in the log. */
    juce::String getShortName() const { return folder.getFileName().substring (0, 12); }

private:
    Stems findIn (const juce::File& stemFolder) const;
    Stems findUsable() const;
    bool belongsToAnotherSong() const;
    juce::File getHashFile() const { return folder.getChildFile ("song.md5"); }

    const juce::String songName;
    const juce::String songHash;
    juce::File folder;
};

} // namespace kv5
