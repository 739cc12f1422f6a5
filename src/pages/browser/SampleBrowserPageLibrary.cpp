#include "pages/browser/SampleBrowserPage.h"
#include "core/TaggedLog.h"
#include "sequencer/StepSequencerComponent.h"
#include "pages/browser/files/SampleListing.h"
#include "pages/browser/library/LibraryFolders.h"
#include "ui/SecondClick.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };

void SampleBrowserPage::setupFolderTreeView()
{
    logLine ("=== setupFolderTreeView ===");

    libraryFolders_ = readLibraryFolders();

    if (libraryFolders_.empty())
        logLine ("No library folders configured");
    else
        currentLibraryFolder_ = libraryFolders_.front();

    loadClassifications();
    rebuildLibraryTree();
}

void SampleBrowserPage::rebuildLibraryTree()
{
    logLine ("=== rebuildLibraryTree ===");
    folderTreeView_.showFolders (libraryFolders_);
    repaint();
}

void SampleBrowserPage::setFolderCategoryColor (const juce::File& folder, const juce::Colour& colour)
{
    markings_.setFolderColour (folder, colour);

    if (auto* item = findFolderTreeItem (folder))
        item->setCategoryColour (colour);
}

//==============================================================================
void SampleBrowserPage::addLibraryFolder()
{
    logLine ("=== addLibraryFolder ===");
    chooseFolder ("Select folder to add to library", juce::File::getSpecialLocation (juce::File::userHomeDirectory), [this] (const juce::File& folder)
                  {
                      if (folder.isDirectory())
                          addToLibrary (folder);
                  });
}

bool SampleBrowserPage::addToLibrary (const juce::File& folder)
{
    if (std::find (libraryFolders_.begin(), libraryFolders_.end(), folder) != libraryFolders_.end())
    {
        logLine ("Folder already in library");
        return false;
    }

    libraryFolders_.push_back (folder);
    logLine ("Added to library: " + folder.getFullPathName());
    storeFolder (folder, true);
    rebuildLibraryTree();
    return true;
}

void SampleBrowserPage::removeLibraryFolder (const juce::File& folder)
{
    logLine ("=== removeLibraryFolder ===");
    libraryFolders_.erase (std::remove (libraryFolders_.begin(), libraryFolders_.end(), folder), libraryFolders_.end());
    storeFolder (folder, false);
    rebuildLibraryTree();
}

void SampleBrowserPage::storeFolder (const juce::File& folder, bool isListed)
{
    if (! storeLibraryFolder (folder, isListed))
        showMessage (juce::MessageBoxIconType::WarningIcon, "Error", "Could not save the list of library folders.");
}

//==============================================================================
void SampleBrowserPage::enterLibraryMode()
{
    logLine ("=== enterLibraryMode ===");

    if (libraryMode_)
        return stepSequencer_->setExpanded (false);

    toggleLibraryMode();
}

void SampleBrowserPage::toggleLibraryMode()
{
    logLine ("=== toggleLibraryMode ===");
    listingWorker_.beginLoad(); // a listing that is on its way belongs to the other mode
    stepSequencer_->setExpanded (false); // it would hide what is shown now

    if (libraryMode_)
        returnToSamples();
    else
        showLibrary();

    ignoreSecondClick (*this);
}

void SampleBrowserPage::showLibrary()
{
    beforeLibrary_ = { files_, currentFolder_, pages_.silentIndices_, listingStage_ };
    libraryMode_ = true;
    libraryButton_.setVisible (listingStage_ == ListingStage::readingFolder || ! beforeLibrary_.files.isEmpty());

    if (libraryButton_.isVisible())
        libraryButton_.setButtonText ("< BACK TO SAMPLES");

    rebuildLibraryTree();
    setSongFilter ({});
    replaceListing ({});
    refreshGrid();
}

void SampleBrowserPage::returnToSamples()
{
    if (beforeLibrary_.stage == ListingStage::readingFolder)
        return loadFolder (beforeLibrary_.folder, true);

    hideLibrary();

    if (beforeLibrary_.files.isEmpty())
        return;

    startOnFirstPage (beforeLibrary_.folder, beforeLibrary_.files);
    pages_.silentIndices_ = beforeLibrary_.silentIndices;
    refreshGrid();

    if (beforeLibrary_.stage == ListingStage::complete)
        refillChartFromCache();
    else
        startProgressiveEqDividerLoading();
}

void SampleBrowserPage::startOnFirstPage (const juce::File& folder, juce::Array<juce::File> files)
{
    replaceListing (std::move (files));
    currentFolder_ = folder;
    pages_.currentPage_ = 0;
    setSongFilter ({});
}

//==============================================================================
void SampleBrowserPage::onLibraryFolderSelected (const juce::File& folder)
{
    if (libraryMode_)
        loadLibraryFolder (folder);
    else
        logLine ("Not in library mode, ignoring selection");
}

void SampleBrowserPage::loadLibraryFolder (const juce::File& folder)
{
    if (! folder.isDirectory())
        return logLine ("ERROR: Not a directory - " + folder.getFullPathName());

    const auto loadId = listingWorker_.beginLoad();
    const auto modTime = folder.getLastModificationTime().toMilliseconds();
    logLine ("Loading library folder (loadId " + juce::String (loadId) + "): " + folder.getFullPathName());
    currentLibraryFolder_ = folder;
    repaint();

    if (auto cached = folderListings_.findCachedListing (folder, modTime); ! cached.isEmpty())
        return showLibraryListing (folder, std::move (cached));

    // The tiles of another folder would pass for this one's until the scan has ended.
    if (folder != currentFolder_)
    {
        replaceListing ({});
        refreshGrid();
    }

    listingWorker_.list (loadId,
                         [folder] (const auto& shouldStop) { return listLibrarySamples (folder, shouldStop); },
                         [this, folder, modTime] (juce::Array<juce::File> files)
                         {
                             folderListings_.cacheListing (folder, modTime, files);
                             showLibraryListing (folder, std::move (files));
                         });
}

void SampleBrowserPage::showLibraryListing (const juce::File& folder, juce::Array<juce::File> files)
{
    if (files.isEmpty())
    {
        auto selection = pages_.selectedIndices_;
        replaceListing ({});
        pages_.selectedIndices_ = std::move (selection);
        refreshGrid();
        return;
    }

    startOnFirstPage (folder, std::move (files));
    refreshGrid();
    startProgressiveEqDividerLoading();
}

} // namespace kv5
