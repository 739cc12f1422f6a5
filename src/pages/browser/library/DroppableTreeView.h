#pragma once

#include "core/Worker.h"
#include "pages/browser/library/FolderTreeItem.h"

namespace kv5
{

/** A tree of FolderTreeItems on which samples can be dropped: any drag whose description has a "file". */
class DroppableTreeView : public juce::TreeView
{
public:
    DroppableTreeView();

    /** The paths, the folder and whether to move them. Command or Option, held at the drop, ask for a copy. */
    std::function<void (const juce::StringArray&, const juce::File&, bool)> onFilesDroppedOnFolder;

    /** Null over empty space. Only the height counts. */
    FolderTreeItem* getItemAtPosition (juce::Point<int> position) const;

    /** Where the items read their folders. */
    Worker& getFolderReader() noexcept { return folderReader_; }

    bool isInterestedInDragSource (const SourceDetails& drag) override;
    void itemDragEnter (const SourceDetails& drag) override;
    void itemDragMove (const SourceDetails& drag) override;
    void itemDragExit (const SourceDetails& drag) override;
    void itemDropped (const SourceDetails& drag) override;

private:
    void setDropTarget (FolderTreeItem* item);

    juce::WeakReference<FolderTreeItem> dropTarget_; // the tree may be rebuilt during a drag
    Worker folderReader_ { "FolderTree" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (DroppableTreeView)
};

} // namespace kv5
