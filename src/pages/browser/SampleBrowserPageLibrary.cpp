#include "pages/browser/SampleBrowserPage.h"
#include "core/AppSettings.h"
#include "core/TaggedLog.h"
#include "pages/browser/DroppableTreeView.h"
#include "pages/browser/SampleListing.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[SampleBrowserPage] " };
constexpr const char* foldersKey = "libraryFolders";

/** Asking for a folder on a share that isn't there could take a minute, and it may be there later. */
bool mayBeRemote (const juce::String& path)
{
    static constexpr const char* prefixes[] = { "/Volumes/", "//", "smb://", "afp://", "nfs://" };
    return std::any_of (std::begin (prefixes), std::end (prefixes), [&path] (const char* prefix) { return path.startsWith (prefix); });
}

/** The bars between the paths aren't escaped, so a piece that is no path of its own continues the name before it. */
std::vector<juce::File> parseFolders (const juce::String& stored)
{
    std::vector<juce::File> folders;
    auto mayContinue = false;

    for (const auto& piece : juce::StringArray::fromTokens (stored, "|", {}))
    {
        if (mayBeRemote (piece))
            folders.push_back (juce::File::createFileWithoutCheckingPath (piece));
        else if (juce::File::isAbsolutePath (piece))
            folders.emplace_back (piece);
        else if (mayContinue && piece.isNotEmpty())
            folders.back() = juce::File::createFileWithoutCheckingPath (folders.back().getFullPathName() + "|" + piece);

        mayContinue = piece.isNotEmpty() && ! folders.empty();
    }

    return folders;
}

juce::String joinFolders (const std::vector<juce::File>& folders)
{
    juce::StringArray paths;

    for (const auto& folder : folders)
        paths.add (folder.getFullPathName());

    return paths.joinIntoString ("|");
}

std::vector<juce::File> readLibraryFolders()
{
    juce::String stored;
    withAppSettings ([&stored] (juce::PropertiesFile& settings) { stored = settings.getValue (foldersKey); });

    auto folders = parseFolders (stored);
    const auto isAway = [] (const juce::File& folder) { return ! mayBeRemote (folder.getFullPathName()) && ! folder.isDirectory(); };
    folders.erase (std::remove_if (folders.begin(), folders.end(), isAway), folders.end());
    return folders;
}
} // namespace

//==============================================================================
void SampleBrowserPage::setupFolderTreeView()
{
    logLine ("=== setupFolderTreeView ===");

    folderTreeView_ = std::make_unique<DroppableTreeView>();
    auto& view = *folderTreeView_;
    view.setRootItemVisible (false);
    view.setColour (juce::TreeView::backgroundColourId, juce::Colour (0xff1a1a1a));
    view.setColour (juce::TreeView::linesColourId, juce::Colour (0xff3a3a3a));
    view.addMouseListener (this, true);
    view.onFilesDroppedOnFolder = [this] (const auto& paths, const auto& target, bool move) { handleFilesDroppedOnFolder (paths, target, move); };
    addChildComponent (view, 0); // behind the maximised sequencer, also when it is made anew

    libraryFolders_ = readLibraryFolders();

    if (libraryFolders_.empty())
        logLine ("No library folders configured");
    else
        currentLibraryFolder_ = libraryFolders_.front();

    loadClassifications();
    rebuildLibraryTree();

    if (libraryMode_)
        resized();
}

void SampleBrowserPage::rebuildLibraryTree()
{
    logLine ("=== rebuildLibraryTree ===");
    folderTreeView_->setRootItem (nullptr);
    folderTreeRoot_.reset();
    repaint();

    if (libraryFolders_.empty())
        return;

    folderTreeRoot_ = std::make_unique<FolderTreeItem> (juce::File::getSpecialLocation (juce::File::userApplicationDataDirectory), true);

    for (const auto& folder : libraryFolders_)
        folderTreeRoot_->addSubItem (new FolderTreeItem (folder, false));

    for (auto* item : folderTreeRoot_->getLoadedItems())
    {
        item->onFolderSelected = [this] (const juce::File& folder) { onLibraryFolderSelected (folder); };
        item->onRightClick = [this] (const juce::MouseEvent& event, const juce::File& folder) { showLibraryContextMenu (event, folder); };
    }

    folderTreeView_->setRootItem (folderTreeRoot_.get());
    applyFolderColorsToTree();
}

void SampleBrowserPage::applyFolderColorsToTree()
{
    if (folderTreeRoot_ == nullptr)
        return;

    const auto storedColourOf = [this] (const juce::File& folder)
    {
        const auto stored = folderCategoryColors_.find (folder.getFullPathName());
        return stored != folderCategoryColors_.end() ? stored->second : juce::Colours::transparentBlack;
    };

    for (auto* item : folderTreeRoot_->getLoadedItems())
    {
        item->getFolderColour = storedColourOf;
        item->setCategoryColour (storedColourOf (item->getFolder()));
    }
}

FolderTreeItem* SampleBrowserPage::findFolderTreeItem (const juce::File& folder)
{
    if (folderTreeRoot_ != nullptr)
        for (auto* item : folderTreeRoot_->getLoadedItems())
            if (item->getFolder() == folder)
                return item;

    return nullptr;
}

void SampleBrowserPage::setFolderCategoryColor (const juce::File& folder, const juce::Colour& colour)
{
    if (colour.isTransparent() || colour == juce::Colours::grey)
        folderCategoryColors_.erase (folder.getFullPathName());
    else
        folderCategoryColors_[folder.getFullPathName()] = colour;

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
    storeLibraryFolder (folder, true);
    rebuildLibraryTree();
    return true;
}

void SampleBrowserPage::removeLibraryFolder (const juce::File& folder)
{
    logLine ("=== removeLibraryFolder ===");
    libraryFolders_.erase (std::remove (libraryFolders_.begin(), libraryFolders_.end(), folder), libraryFolders_.end());
    storeLibraryFolder (folder, false);
    rebuildLibraryTree();
}

void SampleBrowserPage::storeLibraryFolder (const juce::File& folder, bool isListed)
{
    const auto change = [&] (juce::PropertiesFile& settings)
    {
        auto folders = parseFolders (settings.getValue (foldersKey));
        folders.erase (std::remove (folders.begin(), folders.end(), folder), folders.end());

        if (isListed)
            folders.push_back (folder);

        settings.setValue (foldersKey, joinFolders (folders));
    };

    if (! withAppSettings (change))
        showMessage (juce::MessageBoxIconType::WarningIcon, "Error", "Could not save the list of library folders.");
}

//==============================================================================
void SampleBrowserPage::enterLibraryMode()
{
    logLine ("=== enterLibraryMode ===");

    if (libraryMode_)
        return;

    replaceListing ({});
    toggleLibraryMode();
    savedBrowserFolder_ = juce::File();
}

void SampleBrowserPage::toggleLibraryMode()
{
    logLine ("=== toggleLibraryMode ===");
    beginLoad(); // a listing that is on its way belongs to the other mode

    if (libraryMode_)
        returnToSamples();
    else
        showLibrary();
}

void SampleBrowserPage::showLibrary()
{
    savedBrowserFiles_ = files_;
    savedBrowserFolder_ = currentFolder_;
    savedSilentIndices_ = silentIndices_;
    savedAnalysisUnfinished_ = analysisUnfinished_;

    libraryMode_ = true;
    libraryButton_.setVisible (! savedBrowserFiles_.isEmpty());

    if (libraryButton_.isVisible())
        libraryButton_.setButtonText ("< BACK TO SAMPLES");

    rebuildLibraryTree();
    setSongFilter ({});
    replaceListing ({});
    refreshGrid();
}

void SampleBrowserPage::returnToSamples()
{
    hideLibrary();

    if (savedBrowserFiles_.isEmpty())
        return;

    startOnFirstPage (savedBrowserFolder_, savedBrowserFiles_);
    silentIndices_ = savedSilentIndices_;
    refreshGrid();

    if (savedAnalysisUnfinished_)
        startProgressiveEqDividerLoading();
    else
        refillChartFromCache();
}

void SampleBrowserPage::startOnFirstPage (const juce::File& folder, juce::Array<juce::File> files)
{
    replaceListing (std::move (files));
    currentFolder_ = folder;
    currentPage_ = 0;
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

    const auto loadId = beginLoad();
    const auto modTime = folder.getLastModificationTime().toMilliseconds();
    logLine ("Loading library folder (loadId " + juce::String (loadId) + "): " + folder.getFullPathName());
    currentLibraryFolder_ = folder;
    repaint();

    if (auto cached = findCachedListing (folder, modTime); ! cached.isEmpty())
        return showLibraryListing (folder, std::move (cached));

    // The tiles of another folder would pass for this one's until the scan has ended.
    if (folder != currentFolder_)
    {
        replaceListing ({});
        refreshGrid();
    }

    listInBackground (loadId,
                      [folder] (const auto& shouldStop) { return listLibrarySamples (folder, shouldStop); },
                      [this, folder, modTime] (juce::Array<juce::File> files)
                      {
                          cacheListing (folder, modTime, files);
                          showLibraryListing (folder, std::move (files));
                      });
}

void SampleBrowserPage::showLibraryListing (const juce::File& folder, juce::Array<juce::File> files)
{
    if (files.isEmpty())
    {
        auto selection = selectedIndices_;
        replaceListing ({});
        selectedIndices_ = std::move (selection);
        refreshGrid();
        return;
    }

    startOnFirstPage (folder, std::move (files));
    refreshGrid();
    startProgressiveEqDividerLoading();
}

} // namespace kv5
