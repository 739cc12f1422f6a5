#include "pages/browser/SampleBrowserPage.h"
#include "pages/browser/DroppableTreeView.h"

namespace kv5
{

void SampleBrowserPage::setupFolderTreeView()
{
    folderTreeView_ = std::make_unique<DroppableTreeView>();
    folderTreeView_->addMouseListener (this, true);
    addChildComponent (*folderTreeView_);
    loadClassifications();
}

void SampleBrowserPage::enterLibraryMode()
{
    if (! libraryMode_)
        toggleLibraryMode();
}

void SampleBrowserPage::toggleLibraryMode()
{
    libraryMode_ = ! libraryMode_;
    resized();
    repaint();
}

void SampleBrowserPage::rebuildLibraryTree() {}
void SampleBrowserPage::setFolderCategoryColor (const juce::File&, const juce::Colour&) {}
void SampleBrowserPage::addLibraryFolder() {}
bool SampleBrowserPage::addToLibrary (const juce::File&) { return false; }
void SampleBrowserPage::loadLibraryFolder (const juce::File&) {}

} // namespace kv5
