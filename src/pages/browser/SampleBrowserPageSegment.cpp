#include "pages/browser/SampleBrowserPage.h"
#include "core/TaggedLog.h"
#include "pages/browser/files/SegmentByCategory.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[DrumLibrary][Segment] " };

static constexpr const char* segmentTitle = "Segment by Category";

static juce::String describeSegmentation (const TransferReport& report)
{
    const auto counts = "Moved " + juce::String (report.getNumArrived()) + " files. Skipped " + juce::String (report.numSkipped) + " files";
    const auto failures = report.numFailed > 0 ? " " + juce::String (report.numFailed) + " files could not be moved." : juce::String();

    return (report.cancelled ? "Cancelled.\n\n" + counts + "." : counts + " (already exist).") + failures;
}

void SampleBrowserPage::segmentFolderByCategory (const juce::File& folder)
{
    logLine ("=== segmentFolderByCategory START === " + folder.getFullPathName());

    if (! folder.isDirectory())
        return logLine ("ERROR: not a directory");

    fileWorker_.add ([this, folder] (const Worker::Job& job)
                     {
                         if (! job.shouldStop())
                             job.post ([this, folder, numFiles = countSegmentableFiles (folder)] { askToSegment (folder, numFiles); });
                     });
}

void SampleBrowserPage::askToSegment (const juce::File& folder, int numFiles)
{
    logLine ("  approx files (pre-confirm): " + juce::String (numFiles));

    if (numFiles == 0)
        return showMessage (juce::MessageBoxIconType::InfoIcon, segmentTitle, "No supported audio files found in this folder.");

    askToContinue (segmentTitle,
                   "Will move approximately " + juce::String (numFiles) + " files into category subfolders inside\n\n" + folder.getFullPathName()
                       + "\n\nTheir names will be replaced by the category and a number. This action cannot be undone. Continue?",
                   [this, folder] (bool confirmed)
                   {
                       if (confirmed)
                           startSegmentation (folder);
                       else
                           logLine ("User cancelled at confirmation");
                   });
}

void SampleBrowserPage::startSegmentation (const juce::File& folder)
{
    loadClassifications(); // another running program may have marked these samples
    KnownCategories known { {}, markings_.getColours(), CustomCategoryManager::getInstance().getSnapshot() };

    for (const auto& [path, sample] : markings_.getClassifications().samples)
        known.manualCategories[path] = sample.category;

    // A second confirmation may have been waiting behind the first: its run takes over.
    if (segmentationProgress_ != nullptr)
        segmentationProgress_->cancelled = true;

    const auto progress = segmentationProgress_ = std::make_shared<JobProgress>();
    segmentationWindow_ = showProgress (segmentTitle, progress);

    moveInBackground ([folder, categories = std::move (known), progress] { return segmentByCategory (folder, categories, *progress); },
                      [this, folder, progress] (const TransferReport& report)
                      {
                          if (progress == segmentationProgress_)
                              segmentationWindow_.reset();

                          showSegmented (folder, report);
                      });
}

void SampleBrowserPage::showSegmented (const juce::File& folder, const TransferReport& report)
{
    logLine ("worker done. moved=" + juce::String (report.getNumArrived()) + " skipped=" + juce::String (report.numSkipped)
             + " aborted=" + (report.cancelled ? "true" : "false"));

    setupFolderTreeView();
    rebuildGrid();

    if (libraryMode_ && (isSameOrInside (currentFolder_, folder) || folder.isAChildOf (currentFolder_)))
        loadLibraryFolder (currentFolder_);

    showMessage (report.numFailed > 0 ? juce::MessageBoxIconType::WarningIcon : juce::MessageBoxIconType::InfoIcon, segmentTitle,
                 describeSegmentation (report));
}

} // namespace kv5
