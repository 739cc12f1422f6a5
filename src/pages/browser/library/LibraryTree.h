#pragma once

#include "pages/browser/library/DroppableTreeView.h"
#include "pages/browser/library/FolderTreeItem.h"

namespace kv5
{

/** The folders of the drum library as a tree, which owns its items. */
class LibraryTree : public DroppableTreeView
{
public:
    LibraryTree()
    {
        setRootItemVisible (false);
        setColour (juce::TreeView::backgroundColourId, juce::Colours::transparentBlack);
        setColour (juce::TreeView::linesColourId, juce::Colour (0xff3a3a3a));
    }

    ~LibraryTree() override { setRootItem (nullptr); }

    std::function<void (const juce::File& folder)> onFolderSelected;
    std::function<void (const juce::MouseEvent&, const juce::File& folder)> onRightClick;
    std::function<juce::Colour (const juce::File& folder)> getFolderColour;

    /** In place of those shown before. */
    void showFolders (const std::vector<juce::File>& folders);

    /** Asks for the colours of the folders anew. */
    void recolour();

    /** After samples have come or gone. */
    void recount();

    /** Null for a folder whose item isn't there, perhaps because the one above it was never opened. */
    FolderTreeItem* findItem (const juce::File& folder) const;

private:
    std::unique_ptr<FolderTreeItem> folderTreeRoot_;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (LibraryTree)
};

} // namespace kv5
