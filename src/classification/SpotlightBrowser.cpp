#include "classification/SpotlightBrowser.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"
#include "core/ToolRun.h"

namespace kv5
{

namespace
{
    constexpr TaggedLog logLine { "[SpotlightBrowser] " };
    constexpr const char* audioQuery = "kMDItemContentTypeTree == 'public.audio'";
    constexpr int silenceLimitMs = 3000;

    /** Matches by extension alone, because the framework's wildcards mind the letter case on some systems. */
    class ExtensionFilter
    {
    public:
        explicit ExtensionFilter (const juce::String& wildcard)
            : extensions (juce::StringArray::fromTokens (wildcard.removeCharacters ("*"), ";", {}))
        {
        }

        bool accepts (const juce::File& file) const { return extensions.isEmpty() || extensions.contains (file.getFileExtension(), true); }

    private:
        const juce::StringArray extensions;
    };

    /** The lines that name something inside the folder, from there on. Newer systems write messages of the tool's own into every answer, and
        what lies in a linked folder is named by its real path.
    */
    juce::StringArray relativePaths (const juce::StringArray& lines, const juce::File& folder)
    {
        const auto prefix = juce::File::addTrailingSeparator (folder.getFullPathName());
        juce::StringArray paths;

        for (const auto& line : lines)
            if (line.startsWith (prefix) && line != prefix)
                paths.add (line.substring (prefix.length()));

        return paths;
    }

    /** Leaves out the "._kick.wav" that macOS puts on other file systems: it holds no sound. */
    juce::Array<juce::File> scanForFiles (const juce::File& folder, const ExtensionFilter& filter, bool recursive)
    {
        auto files = listFiles (folder, {}, recursive, {}, true);
        files.removeIf ([&] (const juce::File& file) { return file.getFileName().startsWith ("._") || ! filter.accepts (file); });
        return files;
    }
} // namespace

juce::File SpotlightBrowser::sSearchTool { "/usr/bin/mdfind" };

juce::StringArray SpotlightBrowser::runMdfind (const juce::String& folderPath, const juce::String& query)
{
    const auto run = sSearchTool.existsAsFile() ? runTool (sSearchTool.getFullPathName(), { "-onlyin", folderPath, query }, silenceLimitMs)
                                                : ToolRun {};

    if (run.outcome == ToolRun::Outcome::notStarted)
        logLine ("Failed to start mdfind process");
    else if (run.outcome == ToolRun::Outcome::timedOut)
        logLine ("mdfind timed out after 3s, killing process");

    auto lines = juce::StringArray::fromTokens (run.output, "\n", {});
    lines.removeEmptyStrings();
    return lines;
}

juce::Array<juce::File> SpotlightBrowser::getAudioFiles (const juce::File& folder, const juce::String& wildcard, bool recursive)
{
    logLine ("Getting audio files via Spotlight: " + folder.getFullPathName() + (recursive ? " (recursive)" : " (immediate only)"));

    const ExtensionFilter filter (wildcard);
    const auto paths = relativePaths (runMdfind (folder.getFullPathName(), audioQuery), folder);

    if (paths.isEmpty())
    {
        logLine ("Spotlight empty, falling back to findChildFiles");
        return scanForFiles (folder, filter, recursive);
    }

    juce::Array<juce::File> files;

    for (const auto& path : paths)
        if (recursive || ! path.containsChar ('/'))
            if (const auto file = folder.getChildFile ("./" + path); filter.accepts (file)) // a name may begin with "~"
                files.add (asListed (file));

    logLine ("Found " + juce::String (files.size()) + " audio files");
    return files;
}

SpotlightBrowser::FolderScan SpotlightBrowser::scanFolderViaSpotlight (const juce::File& folder)
{
    logLine ("Scanning via Spotlight: " + folder.getFullPathName());

    const auto lines = runMdfind (folder.getFullPathName(), audioQuery);
    logLine ("mdfind returned " + juce::String (lines.size()) + " results");

    const auto paths = relativePaths (lines, folder);
    FolderScan scan;

    if (paths.isEmpty())
    {
        logLine ("Spotlight empty, falling back to findChildFiles: " + folder.getFullPathName());
        scan.subfolders = folder.findChildFiles (juce::File::findDirectories, false);
        scan.immediateAudioFiles = scanForFiles (folder, ExtensionFilter (allAudioWildcard), false).size();
        return scan;
    }

    for (const auto& path : paths)
    {
        if (const auto slash = path.indexOfChar ('/'); slash < 0)
            ++scan.immediateAudioFiles;
        else
            scan.audioFilesPerSubfolder[path.substring (0, slash)] += slash == path.lastIndexOfChar ('/') ? 1 : 0;
    }

    for (const auto& entry : scan.audioFilesPerSubfolder)
        scan.subfolders.add (childNamed (folder, entry.first));

    scan.subfolders.sort();
    logLine ("Found " + juce::String (scan.subfolders.size()) + " subdirs, " + juce::String (scan.immediateAudioFiles) + " immediate audio files");
    return scan;
}

} // namespace kv5
