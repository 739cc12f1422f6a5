#include "pages/browser/SampleBrowserPage.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };
static constexpr TaggedLog logExport { "[AUDIO] [SampleBrowser] " };

static constexpr const char* defaultKitName = "My Kit";

static juce::MessageBoxIconType iconFor (const TransferReport& report)
{
    return report.numFailed == 0 ? juce::MessageBoxIconType::InfoIcon : juce::MessageBoxIconType::WarningIcon;
}

static juce::String describeExport (const TransferReport& report, const juce::File& folder)
{
    const juce::String numCopied (report.getNumArrived()), place = " samples to:\n" + folder.getFullPathName();

    if (report.numFailed == 0)
        return "Successfully exported all " + numCopied + place;

    return "Exported " + numCopied + " of " + juce::String (report.getNumArrived() + report.numFailed) + place
         + "\n\nSome files may have failed to export. Check the log for details.";
}

static juce::String describeLibraryExport (const TransferReport& report, const juce::File& folder)
{
    const juce::String numCopied (report.getNumArrived());

    if (report.numFailed == 0)
        return "Successfully exported " + numCopied + " samples to:\n" + folder.getFullPathName() + "\n\nThe folder has been added to your Drum Library.";

    return "Exported " + numCopied + " samples.\n" + juce::String (report.numFailed) + " files failed to copy.\n\nLocation: " + folder.getFullPathName();
}

//==============================================================================
void SampleBrowserPage::showExportDialog()
{
    chooseFolder ("Select Export Directory", juce::File::getSpecialLocation (juce::File::userDesktopDirectory), [this] (const juce::File& folder)
                  {
                      if (folder.isDirectory())
                          exportSelectedSamples (folder, "Sample_");
                  });
}

void SampleBrowserPage::exportSelectedSamples (const juce::File& folder, const juce::String& prefix)
{
    auto sources = getSelectedFiles();
    std::transform (sources.begin(), sources.end(), sources.begin(), [this] (const juce::File& sample) { return shownVersionOf (sample); });

    if (sources.empty())
        return logExport ("Nothing to export: no samples selected");

    logExport ("Starting export of " + juce::String (sources.size()) + " samples to: " + folder.getFullPathName());

    copyInBackground (folder, [sources, folder, prefix] { return copyAsNumberedSeries (sources, folder, prefix); },
                      [this, numSources = sources.size(), folder] (const TransferReport& report)
                      {
                          logExport ("Export completed: " + juce::String (report.getNumArrived()) + "/" + juce::String (numSources) + " samples");
                          showMessage (iconFor (report), "Export Complete", describeExport (report, folder));
                      });
}

//==============================================================================
void SampleBrowserPage::showExportToLibraryDialog()
{
    logLine ("=== showExportToLibraryDialog START ===");
    logLine ("Selected samples: " + juce::String (pages_.selectedIndices_.size()));

    askForName ({ juce::MessageBoxIconType::QuestionIcon, "Export to Drum Library", "Enter a name for the new library folder:", "Folder Name:", defaultKitName, "Next" },
                [this] (const juce::String& typedName) { askWhereToExport (typedName); });
}

void SampleBrowserPage::askWhereToExport (const juce::String& folderName)
{
    logLine ("Folder name entered: " + folderName.trim());
    const auto defaultLocation = juce::File::getSpecialLocation (juce::File::userDocumentsDirectory).getChildFile ("DrumLibrary");
    defaultLocation.createDirectory();

    chooseFolder ("Choose Library Location", defaultLocation, [this, folderName] (const juce::File& baseFolder)
                  {
                      if (baseFolder.isDirectory())
                          exportSelectionToLibrary (folderName, baseFolder);
                      else
                          logLine ("Export to library cancelled - no directory selected");
                  });
}

void SampleBrowserPage::exportSelectionToLibrary (const juce::String& folderName, const juce::File& baseFolder)
{
    std::vector<std::pair<juce::File, juce::File>> samplesAndVersions;

    for (const auto& sample : getSelectedFiles())
        samplesAndVersions.emplace_back (sample, shownVersionOf (sample));

    if (samplesAndVersions.empty())
        return logLine ("Nothing to export: no samples selected");

    const auto name = folderName.trim().isEmpty() ? defaultKitName : cleanFileName (folderName.trim());
    const auto folder = nextFreeFile (baseFolder, name, {}, 1);

    if (! folder.createDirectory())
        return showMessage (juce::MessageBoxIconType::WarningIcon, "Export Error", "Failed to create folder: " + folder.getFullPathName());

    logLine ("Created export folder: " + folder.getFullPathName());

    transfers_.transferInBackground ([samplesAndVersions, folder] { return copyVersionsIntoFolder (samplesAndVersions, folder); },
                                     [this, folder] (const TransferReport& report) { adoptExportedKit (report, folder); },
                                     [this, folder] (const TransferReport& report) { showMessage (iconFor (report), "Export to Library Complete", describeLibraryExport (report, folder)); });
}

void SampleBrowserPage::adoptExportedKit (const TransferReport& report, const juce::File& folder)
{
    logLine ("Export complete - Success: " + juce::String (report.getNumArrived()) + ", Failed: " + juce::String (report.numFailed));

    loadClassifications(); // another running program may have marked these samples

    for (const auto& [sample, copy] : report.arrived)
        markings_.copyMarkings (sample, copy);

    saveClassifications();
    folderListings_.forgetListingsOf ({ folder });
    addToLibrary (folder);
}

} // namespace kv5
