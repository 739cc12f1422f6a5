#include "separation/StemCacheEntry.h"
#include "audio/AudioFormats.h"
#include "core/DataPaths.h"
#include "core/SafeFiles.h"
#include "separation/StemFiles.h"

namespace kv5
{

static std::mutex cacheMutex; // one look or save at a time, so that no entry is seen half replaced

static juce::String hashContent (const juce::File& song)
{
    juce::FileInputStream file (song);

    if (! file.openedOk())
        return {};

    juce::BufferedInputStream buffered (file, 65536);
    return juce::MD5 (buffered).toHexString();
}

static juce::File getCacheFolder()
{
    return DataPaths::getUserDataDirectory().getChildFile ("stem_cache");
}

static juce::File getEntryFolder (const juce::File& song, const juce::String& modelFileName)
{
    const auto key = song.getFileName() + ":" + juce::String (song.getSize()) + ":"
                   + juce::String (song.getLastModificationTime().toMilliseconds()) + ":" + modelFileName;

    return getCacheFolder().getChildFile (juce::String::toHexString (key.hashCode64()));
}

bool StemCacheEntry::isEntryFolder (const juce::File& candidate)
{
    return candidate.isAChildOf (getCacheFolder());
}

StemCacheEntry::StemCacheEntry (const juce::File& song, const juce::String& modelFileName)
    : songName (song.getFileNameWithoutExtension()),
      songHash (hashContent (song)),
      folder (getEntryFolder (song, modelFileName))
{
    if (belongsToAnotherSong())
        folder = folder.getSiblingFile (folder.getFileName() + "_" + songHash);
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

/** The stems of a song are equally long, so one that was cut short shows too. */
static bool areIntact (const juce::Array<juce::File>& stems)
{
    std::optional<juce::int64> commonLength;

    for (const auto& stem : stems)
    {
        const auto reader = openAudioFile (stem);

        if (reader == nullptr || reader->lengthInSamples == 0 || reader->lengthInSamples != commonLength.value_or (reader->lengthInSamples))
            return false;

        commonLength = reader->lengthInSamples;
    }

    return true;
}

/** Entries of earlier versions have no hash, and are believed. */
bool StemCacheEntry::belongsToAnotherSong() const
{
    return getHashFile().existsAsFile() && getHashFile().loadFileAsString() != songHash;
}

StemCacheEntry::Stems StemCacheEntry::findUsable() const
{
    auto stems = findIn (folder);

    if (belongsToAnotherSong() || ! areIntact (stems.files))
        stems.drums = juce::File();

    return stems;
}

StemCacheEntry::Stems StemCacheEntry::find() const
{
    const std::lock_guard lock (cacheMutex);
    return findUsable();
}

/** What saves left behind that were cut off by a crash. */
static void removeUnfinishedCopies()
{
    for (const auto& copy : getCacheFolder().findChildFiles (juce::File::findFiles, true, "*.part", juce::File::FollowSymlinks::no))
        copy.deleteFile();
}

/** The drum stem goes first, since it marks an entry as complete. */
static bool removeStems (const StemCacheEntry::Stems& stems)
{
    return stems.drums.deleteFile() && std::all_of (stems.files.begin(), stems.files.end(), [] (const juce::File& stem) { return stem.deleteFile(); });
}

/** The copy takes its place only when it is complete; until then its name doesn't count as a stem's. */
static bool copyInto (const juce::File& folder, const juce::File& stem)
{
    const auto copy = folder.getChildFile (juce::Uuid().toString() + ".part");

    if (copyCompletely (stem, copy) && copy.replaceFileIn (childNamed (folder, stem.getFileName())))
        return true;

    copy.deleteFile();
    return false;
}

std::optional<int> StemCacheEntry::save (const juce::File& stemFolder) const
{
    const std::lock_guard lock (cacheMutex);

    if (belongsToAnotherSong())
        return 0; // its stems may be in use, in the same batch for one

    if (! folder.createDirectory())
        return {};

    removeUnfinishedCopies();

    if (! findUsable().canServe (false) && ! removeStems (findIn (folder)))
        return 0;

    if (! saveTextSafely (getHashFile(), songHash))
        return 0;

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
