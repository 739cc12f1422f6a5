#include "pages/browser/files/SegmentByCategory.h"
#include "core/DataPaths.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"
#include "pages/browser/files/CategoryFolders.h"
#include "pages/browser/files/SampleListing.h"
#include "pages/browser/markings/SampleAnalysis.h"

#include <set>

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[DrumLibrary][Segment] " };
constexpr const char* supportedExtensions = "wav;aif;aiff;flac;mp3";

// Where the steps end on the progress bar.
constexpr double plannedAt = 0.5, movedAt = 0.9;

constexpr int maxDigits = 15;

juce::int64 findHighestNumber (const juce::File& folder, const juce::String& prefix)
{
    juce::int64 highest = 0;

    for (const auto& file : folder.findChildFiles (juce::File::findFiles, false))
    {
        const auto name = file.getFileNameWithoutExtension();
        const auto digits = name.substring (prefix.length()).trim();

        if (name.startsWithIgnoreCase (prefix) && digits.containsOnly ("0123456789") && digits.length() <= maxDigits)
            highest = std::max (highest, digits.getLargeIntValue());
    }

    return highest;
}

class Segmentation
{
public:
    Segmentation (const juce::File& rootFolder, const KnownCategories& knownCategories, JobProgress& jobProgress)
        : root (rootFolder), realRoot (resolveLinks (rootFolder)), known (knownCategories), progress (jobProgress)
    {
    }

    TransferReport run()
    {
        progress.report (0.0, "Scanning folder...");
        scanRecursive (root);
        logLine ("  collected " + juce::String (plans.size()) + " files");

        if (plans.empty())
            logLine ("  nothing to do");

        chooseFolders();

        SampleMover mover (getSources());
        moveFiles (mover);
        renameMovedFiles (mover);
        return report;
    }

private:
    struct PlannedMove
    {
        juce::File source;
        juce::String folderName;
    };

    bool shouldStop()
    {
        return report.cancelled = progress.cancelled;
    }

    void showStep (const juce::String& verb, size_t position, double from, double to)
    {
        progress.report (from + (to - from) * (double) (position + 1) / (double) plans.size(),
                         verb + " " + juce::String (position + 1) + "/" + juce::String (plans.size()) + ": " + plans[position].source.getFileName());
    }

    /** What lies inside the root is met under its own name, and what lies above it was never meant. */
    bool shouldEnter (const juce::File& folder)
    {
        // In the music folder it holds what was dragged into other programs, whose songs refer to it.
        if (folder.getFileName() == DataPaths::folderName)
            return false;

        const auto real = resolveLinks (folder);
        const auto leadsBack = folder.isSymbolicLink() && (isSameOrInside (real, realRoot) || realRoot.isAChildOf (real));

        return ! isKnownSegmentSubfolder (folder.getFileName()) && ! isPackage (folder) && ! leadsBack && entered.insert (real).second;
    }

    void scanRecursive (const juce::File& folder)
    {
        auto entries = folder.findChildFiles (juce::File::findFilesAndDirectories | juce::File::ignoreHiddenFiles, false);
        sortByPath (entries);

        for (const auto& entry : entries)
        {
            if (shouldStop())
                return;

            if (! entry.isDirectory())
            {
                if (entry.hasFileExtension (supportedExtensions))
                    plans.push_back ({ entry, {} });
            }
            else if (shouldEnter (entry))
            {
                scanRecursive (entry);
            }
        }
    }

    juce::String folderOfUserCategory (juce::Colour colour) const
    {
        for (const auto& category : known.userCategories)
            if (category.enabled && category.color == colour)
                return folderNameForUserCategory (category.name);

        return "Other";
    }

    juce::String chooseFolderOf (const juce::File& file) const
    {
        const auto manual = known.manualCategories.find (file.getFullPathName());
        const auto colour = known.colours.find (file.getFullPathName());
        const auto hasColour = colour != known.colours.end();

        if (manual != known.manualCategories.end())
            return manual->second == DrumCategory::Custom ? folderOfUserCategory (hasColour ? colour->second : juce::Colours::grey)
                                                          : DrumMapping::getCategoryFolderName (manual->second);

        logLine ((hasColour ? "Cache hit for " : "Cache miss, analyzing: ") + file.getFileName());

        if (hasColour)
            return colorFolderNameFromColor (colour->second);

        const auto analysis = analyseSample (file, {}, [] { return false; });
        return colorFolderNameFromColor (analysis ? analysis->colour : DrumColors::Unknown);
    }

    void chooseFolders()
    {
        for (size_t i = 0; i < plans.size() && ! shouldStop(); ++i)
        {
            showStep ("Analysing", i, 0.0, plannedAt);
            plans[i].folderName = chooseFolderOf (plans[i].source);
        }
    }

    std::vector<juce::File> getSources() const
    {
        std::vector<juce::File> sources;

        for (const auto& plan : plans)
            sources.push_back (plan.source);

        return sources;
    }

    void moveFiles (SampleMover& mover)
    {
        for (size_t i = 0; i < plans.size() && ! shouldStop(); ++i)
        {
            showStep ("Moving", i, plannedAt, movedAt);
            moveFile (mover, plans[i]);
        }
    }

    void moveFile (SampleMover& mover, const PlannedMove& plan)
    {
        const auto folder = childNamed (root, plan.folderName);

        // Kits have the same names for different sounds, and the names are replaced by numbers anyway.
        const auto number = ++numByName[childNamed (folder, plan.source.getFileName())];
        const auto target = nextFreeFile (folder, plan.source.getFileNameWithoutExtension(), plan.source.getFileExtension(), number);
        const auto route = plan.source.getFullPathName() + " -> " + target.getFullPathName();

        if (const auto made = folder.createDirectory(); made.failed())
        {
            logLine ("ERROR: createDirectory failed for " + folder.getFullPathName() + " : " + made.getErrorMessage());
            ++report.numFailed;
        }
        else if (plan.source.getParentDirectory() == folder)
        {
            logLine ("SKIP (dest exists): " + plan.source.getFullPathName());
            ++report.numSkipped;
        }
        else if (mover.move (plan.source, target))
        {
            logLine ("Move " + route);
            report.arrived.emplace_back (plan.source, target);
        }
        else
        {
            logLine ("ERROR moveFileTo FAILED: " + route);
            ++report.numFailed;
        }
    }

    void renameMovedFiles (SampleMover& mover)
    {
        auto& moves = report.arrived;
        std::stable_sort (moves.begin(), moves.end(), [] (const auto& a, const auto& b) { return isBeforeByPath (a.second, b.second); });
        std::map<juce::File, juce::int64> nextNumberByFolder;

        for (size_t i = 0; i < moves.size() && ! shouldStop(); ++i)
        {
            progress.report (movedAt + (1.0 - movedAt) * (double) (i + 1) / (double) moves.size(), "Renaming files...");

            auto& file = moves[i].second;
            const auto folder = file.getParentDirectory();
            const auto prefix = folder.getFileName() + " Sample ";
            auto& nextNumber = nextNumberByFolder[folder];

            if (nextNumber == 0)
                nextNumber = findHighestNumber (folder, prefix) + 1;

            if (renameUsingUp (mover, file, childNamed (folder, prefix + juce::String (nextNumber) + file.getFileExtension().toLowerCase())))
                ++nextNumber;
        }
    }

    /** True when the new name is taken afterwards, by this file or by another. */
    static bool renameUsingUp (SampleMover& mover, juce::File& file, const juce::File& renamed)
    {
        if (renamed.exists())
        {
            logLine ("WARNING rename collision, keeping original: " + file.getFileName() + " (target existed: " + renamed.getFullPathName() + ")");
            return true;
        }

        if (! mover.move (file, renamed))
        {
            logLine ("ERROR rename failed: " + file.getFullPathName() + " -> " + renamed.getFullPathName());
            return false;
        }

        logLine ("Rename: " + file.getFileName() + " -> " + renamed.getFileName());
        file = renamed;
        return true;
    }

    const juce::File root, realRoot;
    const KnownCategories& known;
    JobProgress& progress;
    std::set<juce::File> entered;
    std::vector<PlannedMove> plans;
    std::map<juce::File, int> numByName; ///< Trying all numbers anew would take long where hundreds of kits share a name.
    TransferReport report;
};
} // namespace

int countSegmentableFiles (const juce::File& root)
{
    return listFiles (root, juce::StringArray::fromTokens (supportedExtensions, ";", {}), true).size();
}

TransferReport segmentByCategory (const juce::File& root, const KnownCategories& known, JobProgress& progress)
{
    logLine ("=== run() START === " + root.getFullPathName());
    auto report = Segmentation (root, known, progress).run();
    logLine ("=== run() END === moved=" + juce::String (report.getNumArrived()) + " skipped=" + juce::String (report.numSkipped));
    return report;
}

} // namespace kv5
