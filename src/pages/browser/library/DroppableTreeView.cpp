#include "pages/browser/library/DroppableTreeView.h"
#include "core/TaggedLog.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[DroppableTreeView] " };

DroppableTreeView::DroppableTreeView()
{
    logLine ("Created");
}

FolderTreeItem* DroppableTreeView::getItemAtPosition (juce::Point<int> position) const
{
    return dynamic_cast<FolderTreeItem*> (getItemAt (position.y));
}

void DroppableTreeView::setDropTarget (FolderTreeItem* item)
{
    if (item == dropTarget_.get())
        return;

    if (dropTarget_ != nullptr)
        dropTarget_->setDropTarget (false);

    dropTarget_ = item;

    if (item != nullptr)
    {
        item->setDropTarget (true);
        logLine ("Hovering over: " + item->getFolder().getFileName());
    }
}

bool DroppableTreeView::isInterestedInDragSource (const SourceDetails& drag)
{
    return drag.description.hasProperty ("file");
}

void DroppableTreeView::itemDragEnter (const SourceDetails& drag)
{
    logLine ("Drag entered");
    itemDragMove (drag);
}

void DroppableTreeView::itemDragMove (const SourceDetails& drag)
{
    setDropTarget (getItemAtPosition (drag.localPosition));
}

void DroppableTreeView::itemDragExit (const SourceDetails&)
{
    setDropTarget (nullptr);
}

void DroppableTreeView::itemDropped (const SourceDetails& drag)
{
    setDropTarget (nullptr);
    const auto* target = getItemAtPosition (drag.localPosition);
    const auto path = drag.description["file"].toString();

    if (target == nullptr || path.isEmpty())
    {
        logLine (target == nullptr ? "No target folder under drop" : "No files in drag data");
        return;
    }

    const auto keys = juce::ModifierKeys::currentModifiers;
    logLine (keys.isAltDown() ? "COPY (Option/Alt held)" : (keys.isCommandDown() ? "COPY (Cmd/Ctrl held)" : "MOVE"));

    if (onFilesDroppedOnFolder)
        onFilesDroppedOnFolder ({ path }, juce::File (target->getFolder()), ! keys.isAltDown() && ! keys.isCommandDown());
}

} // namespace kv5
