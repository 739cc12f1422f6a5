#include "separation/StemCacheEntry.h"
#include "core/DataPaths.h"
#include "core/SafeFiles.h"
#include "separation/StemFiles.h"

namespace kv5
{

static juce::File getEntryFolder (const juce::File& song, const juce::String& modelFileName)
{
    const auto key = song.getFileName() + ":" + juce::String (song.getSize()) + ":"
                   + juce::String (song.getLastModificationTime().toMilliseconds()) + ":" + modelFileName;

    return DataPaths::getUserDataDirectory().getChildFile ("stem_cache").getChildFile (juce::String::toHexString (key.hashCode64()));
}

StemCacheEntry::StemCacheEntry (const juce::File& song, const juce::String& modelFileName)
    : songName (song.getFileNameWithoutExtension()),
      folder (getEntryFolder (song, modelFileName))
{
}

/** How surely a file is the drum stem; 0 when it isn't. The song's own name doesn't count: it may speak of drums too. */
static int rateAsDrumStem (const juce::File& file, const juce::String& songName)
{
    const auto name = file.getFileNameWithoutExtension();
    const auto label = name.startsWithIgnoreCase (songName) ? name.substring (songName.length()) : name;

    if (label.equalsIgnoreCase ("_Drums"))
        return 3;

    if (label.endsWithIgnoreCase ("_Drums"))
        return 2;

    return label.containsIgnoreCase ("drum") ? 1 : 0;
}

StemCacheEntry::Stems StemCacheEntry::findIn (const juce::File& stemFolder) const
{
    Stems stems { listStemFiles (stemFolder, false), {} };
    int bestRating = 0;

    for (const auto& file : stems.files)
    {
        const auto rating = rateAsDrumStem (file, songName);

        if (rating > bestRating)
        {
            bestRating = rating;
            stems.drums = file;
        }
    }

    return stems;
}

StemCacheEntry::Stems StemCacheEntry::find() const
{
    return findIn (folder);
}

/** The copy takes its place only when it is complete; until then its name doesn't count as a stem's. */
static bool copyInto (const juce::File& folder, const juce::File& stem)
{
    const auto copy = folder.getChildFile (juce::Uuid().toString() + ".part");

    if (stem.copyFileTo (copy) && copy.getSize() == stem.getSize() && copy.replaceFileIn (childNamed (folder, stem.getFileName())))
        return true;

    copy.deleteFile();
    return false;
}

std::optional<int> StemCacheEntry::save (const juce::File& stemFolder) const
{
    if (! folder.createDirectory())
        return {};

    if (const auto old = find(); ! old.canServe (false))
        old.drums.deleteFile();

    auto stems = findIn (stemFolder);
    std::stable_partition (stems.files.begin(), stems.files.end(), [&stems] (const juce::File& file) { return file != stems.drums; });

    int numSaved = 0;

    for (const auto& stem : stems.files)
    {
        if (! copyInto (folder, stem))
            break;

        ++numSaved;
    }

    return numSaved;
}

} // namespace kv5
