#include "app/BatchFolder.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[BatchFinalProcessing] " };

/** Letter case makes no difference, since it makes none to many file systems. */
juce::String claimName (const juce::String& wanted, juce::StringArray& taken)
{
    auto name = wanted;

    for (int number = 2; taken.contains (name, true); ++number)
        name = wanted + " (" + juce::String (number) + ")";

    taken.add (name);
    return name;
}

bool copyWholeOrNothing (const juce::File& source, const juce::File& target)
{
    if (copyCompletely (source, target))
        return true;

    target.deleteFile();
    return false;
}
} // namespace

BatchFolder collectBatchFolder (const std::vector<SongSlices>& songs, BatchFailures& failures, const std::function<bool()>& shouldStop)
{
    BatchFolder batch;
    batch.folder = nextFreeFile (juce::File::getSpecialLocation (juce::File::tempDirectory),
                                 "KV5_batch_" + juce::Time::getCurrentTime().formatted ("%Y%m%d_%H%M%S"), {});
    batch.folder.createDirectory();
    logLine ("Combining samples into: " + batch.folder.getFullPathName());

    juce::StringArray names;
    size_t total = 0;

    for (const auto& song : songs)
    {
        const auto name = claimName (song.songName, names);
        logLine ("Processing song: " + name);

        const auto slices = listFiles (song.folder, { "wav" }, false);
        std::vector<juce::File> copies;

        for (const auto& slice : slices)
            if (const auto copy = childNamed (batch.folder, name + "_" + slice.getFileName()); ! shouldStop() && copyWholeOrNothing (slice, copy))
                copies.push_back (copy);

        if (slices.isEmpty())
            failures.add (name, "No samples were found");
        else if ((int) copies.size() < slices.size())
            failures.add (name, "Not all samples could be copied to " + batch.folder.getFullPathName() + ". Is the disk full?");
        else
            song.temporaryFolder.deleteRecursively();

        logLine ("Copied " + juce::String (copies.size()) + " samples from: " + name);
        total += copies.size();

        if (! copies.empty())
            batch.filesBySong[name] = std::move (copies);
    }

    logLine ("Total samples combined: " + juce::String (total));
    logLine ("Songs tracked: " + juce::String (batch.filesBySong.size()));
    return batch;
}

} // namespace kv5
