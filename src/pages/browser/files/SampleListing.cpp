#include "pages/browser/files/SampleListing.h"
#include "core/SafeFiles.h"
#include "classification/DrumAnalyzer.h"
#include "classification/SpotlightBrowser.h"
#include "pages/browser/files/CategoryFolders.h"

#include <regex>

namespace kv5
{

static constexpr const char* songMarkers[] = { "_slice_", "_sample_", "_LOOP_" };

static juce::Array<juce::File> scanFolder (const juce::File& folder, const std::function<bool()>& shouldStop)
{
    juce::Array<juce::File> files;

    for (const auto& entry : juce::RangedDirectoryIterator (folder, false))
    {
        if (shouldStop())
            break;

        // The "._kick.wav" that macOS puts on other file systems holds no sound.
        if (const auto file = entry.getFile(); file.hasFileExtension ("wav;aif;aiff") && ! file.getFileName().startsWith ("._"))
            files.add (file);
    }

    return files;
}

juce::Array<juce::File> listSamples (const juce::File& folder, bool fresh, const std::function<bool()>& shouldStop)
{
    const auto startMs = juce::Time::getMillisecondCounterHiRes();
    auto files = fresh ? juce::Array<juce::File>() : SpotlightBrowser::getAudioFiles (folder, "*.wav;*.aif;*.aiff", false);

    if (files.isEmpty())
        files = scanFolder (folder, shouldStop);

    // All lie in one folder, so their paths are in the order of their names, which needn't be cut out for each comparison.
    sortByPath (files);

    juce::Logger::writeToLog ("[SampleBrowserPage] Found " + juce::String (files.size()) + " files in "
                              + juce::String (juce::Time::getMillisecondCounterHiRes() - startMs, 1) + "ms (sorted)");
    return files;
}

juce::Array<juce::File> listLibrarySamples (const juce::File& folder, const std::function<bool()>& shouldStop)
{
    auto files = listFiles (folder, { "wav", "mp3", "aif", "aiff", "flac", "ogg" }, true, shouldStop);

    if (! folder.isDirectory()) // its drive may have gone half-way
        return {};

    sortByPath (files);
    return files;
}

bool isBeforeByPath (const juce::File& a, const juce::File& b)
{
    return a.getFullPathName().compareIgnoreCase (b.getFullPathName()) < 0;
}

void sortByPath (juce::Array<juce::File>& files)
{
    std::stable_sort (files.begin(), files.end(), isBeforeByPath);
}

juce::String songBeforeEarliestMarker (const juce::File& sample)
{
    const auto name = sample.getFileNameWithoutExtension();
    auto earliest = -1;

    for (const auto* marker : songMarkers)
        if (const auto position = name.indexOf (marker); position >= 0 && (earliest < 0 || position < earliest))
            earliest = position;

    return name.substring (0, earliest);
}

bool isNamedAsLoop (const juce::File& sample)
{
    static const std::regex slicedEnding (R"(_(?:(LOOP)_\d{3,}_\d+bar|(?:sample|slice)_\d{3,})(?:_[\d.]+bpm)?(?:_\d+)*\.wav$)");
    static const auto loopFolder = colorFolderNameFromColor (DrumAnalyzer::getSubTypeColor (DrumAnalyzer::DrumSubType::Loop));
    const auto name = sample.getFileName();

    if (! name.containsIgnoreCase ("LOOP_"))
        return name.startsWith (loopFolder);

    std::cmatch match;
    return std::regex_search (name.toRawUTF8(), match, slicedEnding) ? match[1].matched : name.startsWithIgnoreCase ("LOOP_");
}

} // namespace kv5
