#pragma once

#include "core/Worker.h"
#include "pages/browser/library/DroppableTreeView.h"
#include "pages/browser/standalone/FilePreviewPlayer.h"

#include <set>

namespace kv5
{

/** A panel for finding audio files: a folder tree, a list with check boxes and previews, a search of the whole computer
    and a button that hands the checked files to its owner. Checks outlast changes of the folder and searches.
*/
class FileBrowserComponent : public juce::Component,
                             public juce::DragAndDropContainer
{
public:
    class FileListBox;

    FileBrowserComponent();
    ~FileBrowserComponent() override;

    std::function<void (const juce::File&)> onFileDoubleClicked;
    std::function<void (const std::vector<juce::File>&)> onProcessFiles;

    /** When set, it takes the place of the panel's own player. */
    std::function<void (const juce::File&)> onPreviewRequested;

    void setRootFolder (const juce::File& folder);
    void onFolderSelected (const juce::File& folder);
    void loadFolderAsync (const juce::File& folder);
    void updateFileList (const juce::Array<juce::File>& files);
    void updateVisibleFiles();
    const juce::Array<juce::File>& getVisibleFiles() const;

    /** From two characters on the whole computer is searched; less shows the folder. */
    void filterFiles (const juce::String& text);
    void globalSearch (const juce::String& text);
    void cancelGlobalSearch();
    void clearSearch();

    void toggleFileSelection (const juce::String& path);
    bool isFileSelected (const juce::String& path) const { return checkedPaths_.count (path) > 0; }
    bool hasSelection() const noexcept { return ! checkedPaths_.empty(); }
    void selectAllVisible();
    void clearAllSelections();
    void clearSelection();

    /** The checked files that still exist, by path. */
    std::vector<juce::File> getSelectedFiles() const;
    void processSelectedFiles();

    /** Stops the file if it is playing. */
    void previewFile (const juce::File& file);
    void stopPreview();
    bool isFilePreviewing (const juce::String& path) const;

    void paint (juce::Graphics& g) override;
    void resized() override;

private:
    void addSearchBar();
    void addLabels();
    void addButtons();
    void loadFolderComplete (const juce::Array<juce::File>& files, const juce::File& folder);
    void addSearchResults (const juce::Array<juce::File>& files);
    void globalSearchComplete (const juce::Array<juce::File>& files);
    void showSelection();

    void layoutSearchBar (juce::Rectangle<int>& area);
    void layoutSectionHeaders (juce::Rectangle<int> area);
    void layoutBottomControls (juce::Rectangle<int>& area);
    void layoutSplitView (juce::Rectangle<int>& area);

    juce::TextEditor searchBox_;
    juce::TextButton clearSearchButton_;
    std::unique_ptr<FolderTreeItem> rootItem_; // before the view, which uses it to the last
    DroppableTreeView folderTree_;
    std::unique_ptr<FileListBox> fileList_;
    juce::Label selectionLabel_, statusLabel_;
    juce::TextButton selectAllButton_ { "SELECT ALL" }, clearButton_ { "CLEAR" }, processButton_;
    juce::Label foldersLabel_ { {}, "FOLDERS" }, folderPathLabel_, filesLabel_ { {}, "FILES" };
    juce::Rectangle<int> treeArea_, columnHeaderArea_, foldersUnderline_, filesUnderline_;

    FilePreviewPlayer player_;
    juce::Array<juce::File> allFiles_;
    std::set<juce::String> checkedPaths_;
    juce::String searchText_;
    bool isSearching_ = false;

    Worker loadWorker_ { "FileBrowserLoad" }, searchWorker_ { "FileBrowserSearch" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (FileBrowserComponent)
};

} // namespace kv5
