#include "pages/browser/library/LibraryTree.h"

namespace kv5
{

void LibraryTree::showFolders (const std::vector<juce::File>& folders)
{
    setRootItem (nullptr);
    folderTreeRoot_.reset();

    if (folders.empty())
        return;

    folderTreeRoot_ = std::make_unique<FolderTreeItem> (juce::File::getSpecialLocation (juce::File::userApplicationDataDirectory), true);

    for (const auto& folder : folders)
        folderTreeRoot_->addSubItem (new FolderTreeItem (folder, false));

    for (auto* item : folderTreeRoot_->getLoadedItems())
    {
        item->onFolderSelected = [this] (const juce::File& folder) { onFolderSelected (folder); };
        item->onRightClick = [this] (const juce::MouseEvent& event, const juce::File& folder) { onRightClick (event, folder); };
        item->getFolderColour = [this] (const juce::File& folder) { return getFolderColour (folder); };
    }

    setRootItem (folderTreeRoot_.get());
    recolour();
}

void LibraryTree::recolour()
{
    if (folderTreeRoot_ != nullptr)
        for (auto* item : folderTreeRoot_->getLoadedItems())
            item->setCategoryColour (getFolderColour (item->getFolder()));
}

void LibraryTree::recount()
{
    if (folderTreeRoot_ != nullptr)
        for (auto* item : folderTreeRoot_->getLoadedItems())
            item->recount();
}

FolderTreeItem* LibraryTree::findItem (const juce::File& folder) const
{
    if (folderTreeRoot_ != nullptr)
        for (auto* item : folderTreeRoot_->getLoadedItems())
            if (item->getFolder() == folder)
                return item;

    return nullptr;
}

} // namespace kv5
