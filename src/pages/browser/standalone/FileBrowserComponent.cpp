#include "pages/browser/standalone/FileListBox.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "core/ToolRun.h"
#include "classification/SpotlightBrowser.h"
#include "pages/browser/BrowserColours.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[FileBrowser] " };

constexpr int treeWidth = 220, margin = 8, dividerWidth = 2;
constexpr int searchSilenceLimitMs = 10000, resultsPerUpdate = 20, minUpdateIntervalMs = 50;

const juce::Colour cyan (BrowserColours::cyan);

void sortByName (juce::Array<juce::File>& files)
{
    std::stable_sort (files.begin(), files.end(), [] (const juce::File& a, const juce::File& b)
                      { return a.getFileName().compareIgnoreCase (b.getFileName()) < 0; });
}

juce::String shortenPath (const juce::String& path)
{
    auto parts = juce::StringArray::fromTokens (path, "/\\", {});
    parts.removeEmptyStrings (false);
    return parts.size() < 2 ? path : ".../" + parts.joinIntoString ("/", parts.size() - 2);
}

/** All audio files with the text in their names, sorted. Meanwhile onFound gets each few that are new. */
juce::Array<juce::File> searchComputer (const juce::String& text, const std::function<bool()>& shouldStop,
                                        const std::function<void (juce::Array<juce::File>)>& onFound)
{
    const auto run = runTool ("mdfind", { "-name", text }, searchSilenceLimitMs, shouldStop);

    if (run.output.isEmpty())
        logLine (run.outcome == ToolRun::Outcome::notStarted ? "ERROR: Failed to start mdfind process" : "No output from mdfind");

    juce::Array<juce::File> files, newFiles;
    auto nextUpdateMs = 0.0;

    for (const auto& line : juce::StringArray::fromLines (run.output))
    {
        if (shouldStop())
            return {};

        const auto file = juce::File::isAbsolutePath (line.trim()) ? juce::File (line.trim()) : juce::File();

        if (! file.hasFileExtension ("wav;mp3;aif;aiff;flac;ogg") || ! file.existsAsFile())
            continue;

        files.add (file);
        newFiles.add (file);

        if (const auto nowMs = juce::Time::getMillisecondCounterHiRes(); files.size() % resultsPerUpdate == 0 && nowMs >= nextUpdateMs)
        {
            nextUpdateMs = nowMs + minUpdateIntervalMs;
            onFound (std::exchange (newFiles, {}));
        }
    }

    sortByName (files);
    return files;
}

void styleLabel (juce::Label& label, const juce::Font& font, juce::Colour colour, juce::Justification justification)
{
    label.setFont (font);
    label.setColour (juce::Label::textColourId, colour);
    label.setJustificationType (justification);
}
} // namespace

//==============================================================================
FileBrowserComponent::FileBrowserComponent() : fileList_ (std::make_unique<FileListBox> (*this))
{
    addSearchBar();

    addAndMakeVisible (folderTree_);
    folderTree_.setIndentSize (20);
    folderTree_.setColour (juce::TreeView::backgroundColourId, juce::Colour (0xff222222));
    folderTree_.setColour (juce::TreeView::linesColourId, cyan.withAlpha (0.3f));

    addAndMakeVisible (*fileList_);
    player_.onChange = [this] { fileList_->repaint(); };

    addLabels();
    addButtons();
    showSelection();
    logLine ("Constructor complete");
}

FileBrowserComponent::~FileBrowserComponent()
{
    logLine ("Destructor");
    stopPreview();
}

void FileBrowserComponent::addSearchBar()
{
    addAndMakeVisible (searchBox_);
    searchBox_.setTextToShowWhenEmpty ("Search files...", juce::Colours::grey);
    searchBox_.setFont (14.0f);
    searchBox_.setJustification (juce::Justification::centredLeft);
    searchBox_.setScrollbarsShown (false);
    searchBox_.setColour (juce::TextEditor::backgroundColourId, juce::Colour (0xff2a2a2a));
    searchBox_.setColour (juce::TextEditor::textColourId, juce::Colour (0xffe0e0e0));
    searchBox_.setColour (juce::TextEditor::highlightColourId, cyan.withAlpha (0.3f));
    searchBox_.setColour (juce::TextEditor::outlineColourId, cyan.withAlpha (0.5f));
    searchBox_.setColour (juce::TextEditor::focusedOutlineColourId, cyan);
    searchBox_.onTextChange = [this] { filterFiles (searchBox_.getText()); };
    searchBox_.onEscapeKey = [this] { clearSearch(); };

    addAndMakeVisible (clearSearchButton_);
    clearSearchButton_.setButtonText (utf8 ("×"));
    BrowserColours::ButtonColours { 0xff2a2a2a, 0xff808080 }.applyTo (clearSearchButton_);
    clearSearchButton_.onClick = [this] { clearSearch(); };
}

void FileBrowserComponent::addLabels()
{
    for (auto* label : { &selectionLabel_, &statusLabel_, &foldersLabel_, &folderPathLabel_, &filesLabel_ })
        addAndMakeVisible (label);

    for (auto* heading : { &foldersLabel_, &filesLabel_ })
        styleLabel (*heading, { 10.0f, juce::Font::bold }, cyan, juce::Justification::bottomLeft);

    styleLabel (folderPathLabel_, 10.0f, juce::Colour (0xff555555), juce::Justification::centredLeft);
    styleLabel (statusLabel_, 11.0f, cyan, juce::Justification::centredRight);
}

void FileBrowserComponent::addButtons()
{
    for (auto* button : { &selectAllButton_, &clearButton_, &processButton_ })
    {
        addAndMakeVisible (button);
        BrowserColours::ButtonColours { 0xff2a2a2a, 0xff909090 }.applyTo (*button);
    }

    processButton_.setButtonText (utf8 ("▶  PROCESS"));
    BrowserColours::ButtonColours { FileListBox::playColour, 0xff0a2a18 }.applyTo (processButton_);

    selectAllButton_.onClick = [this] { selectAllVisible(); };
    clearButton_.onClick = [this] { clearAllSelections(); };
    processButton_.onClick = [this] { processSelectedFiles(); };
}

//==============================================================================
void FileBrowserComponent::setRootFolder (const juce::File& folder)
{
    folderTree_.setRootItem (nullptr);
    rootItem_ = std::make_unique<FolderTreeItem> (folder, false);
    rootItem_->onFolderSelected = [this] (const juce::File& selected) { onFolderSelected (selected); };
    folderTree_.setRootItem (rootItem_.get());
    loadFolderAsync (folder);
}

void FileBrowserComponent::onFolderSelected (const juce::File& folder)
{
    logLine ("Folder selected: " + folder.getFullPathName());
    loadFolderAsync (folder);
}

void FileBrowserComponent::loadFolderAsync (const juce::File& folder)
{
    logLine ("Loading folder: " + folder.getFullPathName());
    loadWorker_.replace ([this, folder] (const Worker::Job& job)
                         {
                             auto files = SpotlightBrowser::getAudioFiles (folder, SpotlightBrowser::allAudioWildcard, false);
                             sortByName (files);
                             job.post ([this, files, folder] { loadFolderComplete (files, folder); });
                         });
}

void FileBrowserComponent::loadFolderComplete (const juce::Array<juce::File>& files, const juce::File& folder)
{
    logLine ("Loaded " + juce::String (files.size()) + " files from: " + folder.getFullPathName());
    folderPathLabel_.setText (shortenPath (folder.getFullPathName()), juce::dontSendNotification);
    updateFileList (files);
}

void FileBrowserComponent::updateFileList (const juce::Array<juce::File>& files)
{
    allFiles_ = files;
    updateVisibleFiles();
}

void FileBrowserComponent::updateVisibleFiles()
{
    filterFiles (searchText_);
}

const juce::Array<juce::File>& FileBrowserComponent::getVisibleFiles() const
{
    return fileList_->getFiles();
}

//==============================================================================
void FileBrowserComponent::filterFiles (const juce::String& text)
{
    searchText_ = text;

    if (text.length() >= 2)
        return globalSearch (text);

    if (text.isNotEmpty())
        logLine ("  Search term too short - showing current folder");

    cancelGlobalSearch();
    fileList_->setFiles (allFiles_);
}

void FileBrowserComponent::globalSearch (const juce::String& text)
{
    cancelGlobalSearch();
    isSearching_ = true;
    fileList_->setFiles ({});
    statusLabel_.setText ("Searching computer...", juce::dontSendNotification);

    searchWorker_.add ([this, text] (const Worker::Job& job)
                       {
                           const auto showNewFiles = [this, job] (juce::Array<juce::File> files) { job.post ([this, files] { addSearchResults (files); }); };
                           job.post ([this, files = searchComputer (text, job.stopCheck(), showNewFiles)] { globalSearchComplete (files); });
                       });
}

void FileBrowserComponent::addSearchResults (const juce::Array<juce::File>& files)
{
    fileList_->addFiles (files);
    statusLabel_.setText ("Found " + juce::String (getVisibleFiles().size()) + " files...", juce::dontSendNotification);
}

void FileBrowserComponent::globalSearchComplete (const juce::Array<juce::File>& files)
{
    isSearching_ = false;
    fileList_->setFiles (files);
    statusLabel_.setText (files.isEmpty() ? "No files found" : "Found " + juce::String (files.size()) + " files", juce::dontSendNotification);
}

void FileBrowserComponent::cancelGlobalSearch()
{
    if (std::exchange (isSearching_, false))
    {
        searchWorker_.cancel();
        logLine ("Global search cancelled");
    }
}

void FileBrowserComponent::clearSearch()
{
    searchBox_.setText ({}, false);
    statusLabel_.setText ({}, juce::dontSendNotification);
    filterFiles ({});
}

//==============================================================================
void FileBrowserComponent::toggleFileSelection (const juce::String& path)
{
    const auto wasChecked = checkedPaths_.erase (path) > 0;

    if (! wasChecked)
        checkedPaths_.insert (path);

    logLine ((wasChecked ? "Deselected: " : "Selected: ") + path);
    showSelection();
}

void FileBrowserComponent::selectAllVisible()
{
    for (const auto& file : getVisibleFiles())
        checkedPaths_.insert (file.getFullPathName());

    logLine ("Selected all " + juce::String (getVisibleFiles().size()) + " visible files");
    showSelection();
}

void FileBrowserComponent::clearAllSelections()
{
    clearSelection();
    logLine ("Cleared all selections");
}

void FileBrowserComponent::clearSelection()
{
    checkedPaths_.clear();
    showSelection();
}

void FileBrowserComponent::showSelection()
{
    const auto any = hasSelection();
    styleLabel (selectionLabel_, { 11.0f, any ? juce::Font::bold : juce::Font::plain }, juce::Colour (any ? 0xff0a1f1f : 0xff505050),
                juce::Justification::centred);
    selectionLabel_.setColour (juce::Label::backgroundColourId, any ? cyan : juce::Colours::transparentBlack);
    selectionLabel_.setText (juce::String (checkedPaths_.size()) + utf8 (any ? " ✓" : " selected"), juce::dontSendNotification);
    fileList_->repaint();
}

std::vector<juce::File> FileBrowserComponent::getSelectedFiles() const
{
    std::vector<juce::File> files;

    for (const auto& path : checkedPaths_)
    {
        if (juce::File (path).existsAsFile())
            files.emplace_back (path);
        else
            logLine ("Skipping missing file: " + path);
    }

    return files;
}

void FileBrowserComponent::processSelectedFiles()
{
    const auto files = getSelectedFiles();
    logLine ("Process selected: " + juce::String (files.size()) + " files");

    if (files.empty())
        logLine ("No files selected");
    else
        juce::NullCheckedInvocation::invoke (onProcessFiles, files);
}

//==============================================================================
void FileBrowserComponent::previewFile (const juce::File& file)
{
    if (onPreviewRequested)
    {
        onPreviewRequested (file);
    }
    else if (isFilePreviewing (file.getFullPathName()))
    {
        logLine ("Stopping preview (same file toggled)");
        stopPreview();
    }
    else
    {
        const auto started = player_.play (file);
        logLine (started.wasOk() ? utf8 ("✅ Preview started: ") + file.getFileName() : "ERROR: " + started.getErrorMessage());
    }
}

void FileBrowserComponent::stopPreview()
{
    player_.stop();
}

bool FileBrowserComponent::isFilePreviewing (const juce::String& path) const
{
    return player_.isPlaying() && player_.getFile().getFullPathName() == path;
}

//==============================================================================
void FileBrowserComponent::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colour (0xff1a1a1a));

    if (! treeArea_.isEmpty())
    {
        g.setColour (juce::Colour (0xff1e1e1e));
        g.fillRect (treeArea_);
        g.setColour (cyan.withAlpha (0.35f));
        g.fillRect (treeArea_.withWidth (2));
        g.setColour (cyan.withAlpha (0.25f));
        g.fillRect (treeArea_.withX (margin + treeWidth).withWidth (dividerWidth));
    }

    g.setColour (cyan.withAlpha (0.4f));
    g.fillRect (foldersUnderline_);
    g.fillRect (filesUnderline_);

    if (! columnHeaderArea_.isEmpty())
        FileListBox::paintColumnHeader (g, columnHeaderArea_);
}

void FileBrowserComponent::resized()
{
    auto area = getLocalBounds();
    layoutSearchBar (area);
    statusLabel_.setBounds (area.removeFromTop (16).reduced (margin, 0));
    layoutSectionHeaders (area.removeFromTop (28));
    layoutBottomControls (area);
    layoutSplitView (area);
}

void FileBrowserComponent::layoutSearchBar (juce::Rectangle<int>& area)
{
    auto bar = area.removeFromTop (48).reduced (margin);
    clearSearchButton_.setBounds (bar.removeFromRight (32));
    bar.removeFromRight (margin);
    searchBox_.setBounds (bar);
}

void FileBrowserComponent::layoutSectionHeaders (juce::Rectangle<int> area)
{
    area.reduce (margin, 0);
    auto folders = area.removeFromLeft (treeWidth);
    area.removeFromLeft (dividerWidth);

    foldersLabel_.setBounds (folders.removeFromTop (14));
    folderPathLabel_.setBounds (folders);
    filesLabel_.setBounds (area.removeFromTop (14));
    foldersUnderline_ = foldersLabel_.getBounds().removeFromBottom (1);
    filesUnderline_ = filesLabel_.getBounds().removeFromBottom (1);
}

void FileBrowserComponent::layoutBottomControls (juce::Rectangle<int>& area)
{
    auto bar = area.removeFromBottom (56).reduced (margin);
    processButton_.setBounds (bar.removeFromRight (120));

    for (auto* button : { &clearButton_, &selectAllButton_ })
    {
        bar.removeFromRight (margin);
        button->setBounds (bar.removeFromRight (80));
    }

    bar.removeFromRight (16);
    selectionLabel_.setBounds (bar);
}

void FileBrowserComponent::layoutSplitView (juce::Rectangle<int>& area)
{
    area.reduce (margin, 0);
    treeArea_ = area.removeFromLeft (treeWidth);
    folderTree_.setBounds (treeArea_);
    area.removeFromLeft (dividerWidth);
    columnHeaderArea_ = area.removeFromTop (18);
    fileList_->setBounds (area);
}

} // namespace kv5
