#include "pages/browser/library/FolderTreeItem.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"
#include "classification/SpotlightBrowser.h"
#include "pages/browser/files/SampleListing.h"
#include "pages/browser/library/DroppableTreeView.h"
#include "pages/browser/BrowserColours.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[FolderTreeItem] " };

static constexpr int notCounted = -1;

struct FolderTreeItem::Contents
{
    std::vector<std::pair<juce::File, int>> subfolders; ///< With the number of audio files in each.
    int numAudioFiles = 0;
};

static int countAudioFilesIn (const juce::File& folder)
{
    return folder.isDirectory() ? listFiles (folder, { "wav", "mp3", "aiff", "aif", "flac", "ogg" }, false).size() : 0;
}

FolderTreeItem::FolderTreeItem (const juce::File& folder, bool isRoot) : folder_ (folder), isRoot_ (isRoot)
{
    logLine ("Created for: " + folder.getFileName() + (isRoot ? " (ROOT)" : ""));
}

void FolderTreeItem::setCategoryColour (juce::Colour colour)
{
    categoryColour_ = colour;
    repaintItem();
}

void FolderTreeItem::setDropTarget (bool isTarget)
{
    isDropTarget_ = isTarget;
    repaintItem();
}

void FolderTreeItem::recount()
{
    isCountDue_ = true;
    repaintItem();
}

int FolderTreeItem::countAudioFiles() const
{
    return countAudioFilesIn (folder_);
}

std::vector<FolderTreeItem*> FolderTreeItem::getLoadedItems()
{
    std::vector<FolderTreeItem*> items { this };

    for (int i = 0; i < getNumSubItems(); ++i)
        if (auto* child = dynamic_cast<FolderTreeItem*> (getSubItem (i)))
            for (auto* item : child->getLoadedItems())
                items.push_back (item);

    return items;
}

//==============================================================================
template <class Result>
void FolderTreeItem::readFolder (Result (*read) (const juce::File&), std::function<void (const Result&)> onRead)
{
    auto* view = dynamic_cast<DroppableTreeView*> (getOwnerView());

    if (view == nullptr)
    {
        onRead (read (folder_));
        return;
    }

    view->getFolderReader().add ([folder = folder_, alive = alive_.token(), read, onRead] (const Worker::Job& job)
                                 {
                                     if (job.shouldStop())
                                         return;

                                     job.post ([alive, onRead, result = read (folder)]
                                               {
                                                   if (alive)
                                                       onRead (result);
                                               });
                                 });
}

void FolderTreeItem::loadChildren()
{
    childrenLoaded_ = true;

    if (isRoot_)
        logLine ("Skipping auto-load for ROOT item (children added manually)");
    else
        readFolder<Contents> (readContents, [this] (const Contents& contents) { showContents (contents); });
}

FolderTreeItem::Contents FolderTreeItem::readContents (const juce::File& folder)
{
    auto scan = SpotlightBrowser::scanFolderViaSpotlight (folder);
    const auto& counts = scan.audioFilesPerSubfolder;

    if (counts.empty())
    {
        logLine ("Spotlight empty, using direct filesystem scan for: " + folder.getFileName());
        scan.immediateAudioFiles = countAudioFilesIn (folder);
    }

    // The index knows only folders with audio in them, so not the one that was just made to drop samples on.
    auto subfolders = folder.findChildFiles (juce::File::findDirectories, false);
    sortByPath (subfolders);
    Contents contents { {}, scan.immediateAudioFiles };

    for (const auto& subfolder : subfolders)
        if (const auto name = subfolder.getFileName(); ! name.startsWithChar ('.') && ! isPackage (subfolder))
            contents.subfolders.emplace_back (subfolder, counts.count (name) > 0 ? counts.at (name) : notCounted);

    return contents;
}

void FolderTreeItem::showContents (const Contents& contents)
{
    clearSubItems();
    audioFileCount_ = contents.numAudioFiles;

    for (const auto& [subfolder, numAudioFiles] : contents.subfolders)
    {
        auto child = std::make_unique<FolderTreeItem> (subfolder, false);
        child->onFolderSelected = onFolderSelected;
        child->onRightClick = onRightClick;
        child->getFolderColour = getFolderColour;
        child->audioFileCount_ = numAudioFiles;
        child->isCountDue_ = numAudioFiles == notCounted;

        if (getFolderColour)
            child->categoryColour_ = getFolderColour (subfolder);

        addSubItem (child.release());
    }

    repaintItem();
    logLine ("Loaded " + juce::String (getNumSubItems()) + " subfolders of " + folder_.getFileName());
}

//==============================================================================
void FolderTreeItem::itemOpennessChanged (bool isNowOpen)
{
    logLine ((isNowOpen ? "Opened: " : "Closed: ") + folder_.getFileName());

    if (isNowOpen && ! childrenLoaded_)
        loadChildren();
}

void FolderTreeItem::itemSelectionChanged (bool isNowSelected)
{
    logLine ((isNowSelected ? "Selected: " : "Deselected: ") + folder_.getFileName());

    if (isNowSelected && onFolderSelected)
        onFolderSelected (folder_);
}

void FolderTreeItem::itemClicked (const juce::MouseEvent& event)
{
    logLine ("Clicked: " + folder_.getFileName());

    if (event.mods.isPopupMenu() && onRightClick)
    {
        logLine ("Right-click DETECTED on: " + folder_.getFileName());
        onRightClick (event, folder_);
    }
}

//==============================================================================
static void paintHighlight (juce::Graphics& g, juce::Rectangle<float> area, juce::Colour colour, float lineWidth)
{
    g.setColour (colour.withAlpha (0.3f));
    g.fillRoundedRectangle (area, 4.0f);
    g.setColour (colour);
    g.drawRoundedRectangle (area.reduced (1.0f), 4.0f, lineWidth);
}

void FolderTreeItem::paintItem (juce::Graphics& g, int width, int height)
{
    const auto area = juce::Rectangle (width, height).toFloat();
    paintBackground (g, area);
    paintIconAndName (g, area);

    if (hasCategory())
        paintCategoryMark (g, area);

    paintCount (g, area);
}

void FolderTreeItem::paintBackground (juce::Graphics& g, juce::Rectangle<float> area) const
{
    if (isDropTarget_)
    {
        paintHighlight (g, area, juce::Colour (BrowserColours::cyan), 2.0f);
    }
    else if (hasCategory())
    {
        g.setColour (categoryColour_.withAlpha (0.15f));
        g.fillRoundedRectangle (area, 4.0f);
        g.setColour (categoryColour_.withAlpha (0.8f));
        g.fillRoundedRectangle (area.withWidth (3.0f).reduced (0.0f, 2.0f), 1.5f);
    }

    if (isSelected())
        paintHighlight (g, area, juce::Colour (BrowserColours::gold), 1.0f);
}

void FolderTreeItem::paintIconAndName (juce::Graphics& g, juce::Rectangle<float> area) const
{
    const juce::Colour gold (BrowserColours::gold);
    const auto height = area.getHeight(), iconWidth = 0.55f * height;

    juce::Path icon;
    icon.addRoundedRectangle (10.0f, 0.3625f * height, iconWidth, 0.4125f * height, 2.0f);
    icon.addRoundedRectangle (10.0f, 0.225f * height, 0.22f * height, 0.1375f * height + 2.0f, 2.0f, 2.0f, true, true, false, false);
    g.setColour (hasCategory() ? categoryColour_ : gold);

    if (isOpen())
        g.strokePath (icon, juce::PathStrokeType (1.2f));
    else
        g.fillPath (icon);

    const auto name = folder_.getFileName();
    const auto restingColour = hasCategory() ? categoryColour_.withAlpha (0.9f) : juce::Colour (0xffe0e0e0);
    g.setColour (isSelected() ? gold : restingColour);
    g.setFont (juce::Font (13.0f, isSelected() ? juce::Font::bold : juce::Font::plain));
    g.drawText (name.isEmpty() ? folder_.getFullPathName() : name, area.withTrimmedLeft (iconWidth + 18.0f).withTrimmedRight (44.0f),
                juce::Justification::centredLeft, true);
}

void FolderTreeItem::paintCategoryMark (juce::Graphics& g, juce::Rectangle<float> area) const
{
    const auto right = area.getRight(), middle = area.getCentreY();
    g.setColour (categoryColour_);
    g.fillEllipse (right - 42.0f, middle - 3.0f, 6.0f, 6.0f);

    juce::Path tick;
    tick.startNewSubPath (right - 41.0f, middle);
    tick.lineTo (right - 39.5f, middle + 1.5f);
    tick.lineTo (right - 37.0f, middle - 1.5f);
    g.setColour (juce::Colours::white);
    g.strokePath (tick, juce::PathStrokeType (1.2f));
}

void FolderTreeItem::paintCount (juce::Graphics& g, juce::Rectangle<float> area)
{
    if (std::exchange (isCountDue_, false))
    {
        readFolder<int> (countAudioFilesIn, [this] (int count)
                         {
                             audioFileCount_ = count;
                             repaintItem();
                         });
    }

    if (audioFileCount_ <= 0)
        return;

    g.setColour (hasCategory() ? categoryColour_.withAlpha (0.6f) : juce::Colours::grey);
    g.setFont (juce::Font (11.0f));
    g.drawText (juce::String (audioFileCount_), area.removeFromRight (40.0f).withWidth (36.0f), juce::Justification::centredRight, false);
}

} // namespace kv5
