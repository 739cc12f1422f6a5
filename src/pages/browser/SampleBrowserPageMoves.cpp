#include "pages/browser/SampleBrowserPage.h"
#include "core/TaggedLog.h"
#include "sequencer/StepSequencerComponent.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };

/** A file that lay in the folder already is where the user wants it. */
static int countSuccesses (const TransferReport& report)
{
    return report.getNumArrived() + report.numSkipped;
}

void SampleBrowserPage::followMovedFiles (const MovedFiles& moves)
{
    markings_.follow (moves);
    songs_.follow (moves);
    edits_.follow (moves);
    analyser_.moveCorrections (moves);

    std::unordered_map<juce::String, juce::File> newFileByOldPath;

    for (const auto& [oldFile, newFile] : moves)
    {
        newFileByOldPath[oldFile.getFullPathName()] = newFile;

        for (const auto& file : { oldFile, newFile })
        {
            forgetAudioOf (file);
            samplesInUse_.forget (file); // another drive may round the time, which is no change of content
        }
    }

    for (auto* listing : { &files_, &beforeLibrary_.files })
        for (auto& file : *listing)
            if (const auto moved = newFileByOldPath.find (file.getFullPathName()); moved != newFileByOldPath.end())
                file = moved->second;

    for (int row = 0; row < stepSequencer_->getNumRows(); ++row)
        if (const auto moved = newFileByOldPath.find (stepSequencer_->getFileForRow (row).getFullPathName()); moved != newFileByOldPath.end())
            stepSequencer_->relocateRowSample (row, moved->second);

    pads_.follow (moves);
}

void SampleBrowserPage::moveInBackground (std::function<TransferReport()> move, TransferQueue::Handler onMoved)
{
    const auto follow = [this] (const TransferReport& report)
    {
        if (report.arrived.empty())
            return;

        loadClassifications(); // another running program may have marked these samples
        followMovedFiles (report.arrived);
        saveClassifications();
        folderListings_.forgetListingsChangedBy (report);
        folderTreeView_.recount();
    };

    transfers_.transferInBackground (std::move (move), follow, std::move (onMoved));
}

void SampleBrowserPage::copyInBackground (const juce::File& folder, std::function<TransferReport()> copy, TransferQueue::Handler onCopied)
{
    loadClassifications(); // another running program may have marked deleted files

    // Copies may be shown and marked before the last one has arrived.
    const auto record = [this, folder, marked = markings_.getPathsIn (folder)] (const TransferReport& report)
    {
        loadClassifications();

        for (const auto& [sample, newCopy] : report.arrived)
            if (const auto& path = newCopy.getFullPathName(); marked.count (path) != 0)
                markings_.forgetPredecessorOf (path);

        saveClassifications();
        folderListings_.forgetListingsOf ({ folder });
        folderTreeView_.recount();
    };

    transfers_.transferInBackground (std::move (copy), record, std::move (onCopied));
}

//==============================================================================
std::vector<juce::File> SampleBrowserPage::getFilesAt (const std::vector<int>& indices) const
{
    std::vector<juce::File> files;

    for (const auto index : indices)
    {
        if (juce::isPositiveAndBelow (index, files_.size()))
            files.push_back (files_[index]);
        else
            logLine ("Skipping invalid index: " + juce::String (index));
    }

    return files;
}

std::vector<juce::File> SampleBrowserPage::getSelectedFiles() const
{
    return getFilesAt ({ pages_.selectedIndices_.begin(), pages_.selectedIndices_.end() });
}

void SampleBrowserPage::moveSampleToFolder (int index)
{
    if (juce::isPositiveAndBelow (index, files_.size()))
        askWhereToMove ("Move Sample to Folder...", { files_[index] });
    else
        logLine ("ERROR: Invalid sample index");
}

void SampleBrowserPage::moveSelectedSamplesToFolder()
{
    if (const auto samples = getSelectedFiles(); ! samples.empty())
        askWhereToMove ("Move " + juce::String (samples.size()) + " Samples to Folder...", samples);
    else
        logLine ("No samples selected");
}

void SampleBrowserPage::askWhereToMove (const juce::String& title, const std::vector<juce::File>& samples)
{
    auto startFolder = lastMoveTargetFolder_.isDirectory() ? lastMoveTargetFolder_ : currentFolder_;

    if (! startFolder.isDirectory())
        startFolder = juce::File::getSpecialLocation (juce::File::userDocumentsDirectory);

    // The listing may be another one by the time the user has chosen.
    chooseFolder (title, startFolder, [this, chosen = std::set (samples.begin(), samples.end())] (const juce::File& destination)
                  {
                      std::vector<int> indices;

                      for (int index = 0; index < files_.size(); ++index)
                          if (chosen.count (files_.getReference (index)) > 0)
                              indices.push_back (index);

                      if (destination.isDirectory())
                          moveSamplesToFolder (indices, destination);
                  });
}

void SampleBrowserPage::moveSamplesToFolder (const std::vector<int>& indices, const juce::File& destination)
{
    if (! destination.isDirectory())
        return logLine ("ERROR: Destination is not a directory");

    const auto onMoved = [this, destination] (const TransferReport& report)
    {
        if (countSuccesses (report) > 0)
            lastMoveTargetFolder_ = destination;

        const auto moved = "Moved " + juce::String (countSuccesses (report)) + " sample(s)";
        showMessage (juce::MessageBoxIconType::InfoIcon, "Move Complete",
                     report.numFailed > 0 ? moved + ". " + juce::String (report.numFailed) + " error(s) occurred."
                                          : moved + " to " + destination.getFileName());
        rebuildGrid();
    };

    moveInBackground ([samples = getFilesAt (indices), destination] { return moveIntoFolder (samples, destination); }, onMoved);
    clearSelection(); // now, because the user may tick other samples before the move has ended
}

//==============================================================================
void SampleBrowserPage::handleFilesDroppedOnFolder (const juce::StringArray& paths, const juce::File& target, bool move)
{
    if (! target.isDirectory())
        return logLine ("ERROR: Target is not a directory");

    std::vector<juce::File> sources;

    for (const auto& path : paths)
        sources.push_back (juce::File::isAbsolutePath (path) ? juce::File (path) : juce::File());

    const auto show = [this, target, move] (const TransferReport& report) { showDropResult (report, target, move); };

    if (move)
        moveInBackground ([sources, target] { return moveIntoFolder (sources, target); }, show);
    else
        copyInBackground (target, [sources, target] { return copyIntoFolder (sources, target); }, show);
}

void SampleBrowserPage::showDropResult (const TransferReport& report, const juce::File& target, bool moved)
{
    const auto numSuccesses = countSuccesses (report);

    if (report.numFailed > 0)
    {
        logLine (juce::String (numSuccesses) + " succeeded, " + juce::String (report.numFailed) + " failed");
        showMessage (juce::MessageBoxIconType::WarningIcon, "Error",
                     juce::String (report.numFailed) + " sample(s) could not be " + (moved ? "moved" : "copied") + " to " + target.getFileName() + ".");
    }
    else
    {
        logLine (juce::String (numSuccesses) + (numSuccesses == 1 ? " file " : " files ") + (moved ? "moved" : "copied") + " to " + target.getFileName());
    }

    const auto hasLeft = moved && ! report.arrived.empty();

    if (hasLeft)
        rebuildGrid();

    if (! libraryMode_)
        return;

    if (target == currentLibraryFolder_ || target == currentFolder_)
        return loadLibraryFolder (target);

    // A new tree names its first folder as the current one, whatever the grid shows.
    for (const auto& shown : { currentFolder_, currentLibraryFolder_ })
        if (hasLeft && shown.isDirectory() && report.arrived.front().first.isAChildOf (shown))
            return loadLibraryFolder (shown);
}

} // namespace kv5
