#include "app/RootComponent.h"
#include "core/SafeFiles.h"
#include "ui/DialogWindows.h"

namespace kv5
{

static void log (const juce::String& text)
{
    juce::Logger::writeToLog (text);
}

void RootComponent::connectPages()
{
    initial_.onFileSelected = [this] (const juce::File& file) { takeFile (file); };
    initial_.onMultipleFilesSelected = [this] (const std::vector<juce::File>& files) { takeFiles (files); };
    initial_.onShowProcessing = [this] { switchTo (processingPage); };
    initial_.onGoToBrowser = [this] { switchTo (browserPage); };
    initial_.onChooseFiles = [this] { chooseSongs(); };
    initial_.onOpenFolder = [this] { chooseSamplesFolder(); };
    initial_.onBrowseDrumLibrary = [this]
    {
        browser_.enterLibraryMode();
        switchTo (browserPage);
    };
    initial_.onOpenCommunity = [this]
    {
        log ("[Navigation] Opening Community Hub from Initial page");
        chat_.connectToChat();
        switchTo (chatPage);
    };
    initial_.onCommunityUnavailable = [this]
    {
        showMessage (juce::MessageBoxIconType::InfoIcon, "Korvane Community", "No community server is set up, so there is no page to open.");
    };

    browser_.onBack = [this] { switchTo (startPage); };
    browser_.onOpenInPreview = [this] (const juce::File& file) { openInPreview (file); };
    browser_.onOpenInEditor = [this] (const juce::File& file)
    {
        log ("[MainWindow] Opening file in Wave Editor: " + file.getFileName());
        editorView_.openFileWithSampleInfo (file, browser_.indexOfFile (file));
        switchTo (editorPage);
    };

    preview_.onExportSelection = [this] (const juce::File& file) { processSelection (file); };
    preview_.onBatchExport = [this] (const std::vector<WavePreviewPage::BatchExportItem>& items) { processBatch (items); };
    preview_.onHome = [this] { switchTo (startPage); };
    processing_.onBack = [this] { leaveProcessingPage(); };

    smodePage_.onBack = [this] { leaveSMode(); };

    chat_.onBack = [this]
    {
        log ("[Navigation] Returning from Chat to previous page");
        chat_.disconnectFromChat();
        switchTo (previousPage_);
    };
    community_.onBack = [this]
    {
        log ("[Navigation] Returning from Community Hub to previous page");
        switchTo (previousPage_);
    };

    connectEditors();
    connectBatches();
}

void RootComponent::connectEditors()
{
    editorView_.onBack = [this]
    {
        log ("[Navigation] Wave Editor back button pressed, returning to page " + juce::String (previousPage_));
        switchTo (previousPage_);
    };
    juceEditor_.onBack = [this]
    {
        log ("[Navigation] JUCE Editor back button pressed, returning to page " + juce::String (previousPage_));
        switchTo (previousPage_);
    };

    editorView_.onEditorClosed = [this] (const juce::AudioBuffer<float>& edited, const juce::String& samplePath, int sampleIndex)
    {
        log ("[MainWindow] editorView_ back pressed - NON-DESTRUCTIVE mode");
        log ("[MainWindow] Session saved for: " + samplePath + " (original file unchanged)");
        updateBrowserTile (edited, samplePath, sampleIndex);
        log ("[MainWindow] Returning to previousPage: " + juce::String (previousPage_));
        switchTo (previousPage_);
    };
    juceEditor_.onEditorClosed = [this] (const juce::AudioBuffer<float>& edited, const juce::String& samplePath, int sampleIndex)
    {
        log ("[MainWindow] Wave Editor closed - session saved for: " + samplePath);
        log ("[MainWindow] NON-DESTRUCTIVE: Original file unchanged, edits in session JSON");
        updateBrowserTile (edited, samplePath, sampleIndex);
        switchTo (browserPage);
        log ("[MainWindow] Returned to browser - edits will apply during playback");
    };
}

void RootComponent::openInPreview (const juce::File& file)
{
    preview_.loadFile (file);
    showLoadedPreview();
}

void RootComponent::openBatchInPreview (const std::vector<juce::File>& files)
{
    preview_.loadMultipleFiles (files);
    showLoadedPreview();
}

void RootComponent::showLoadedPreview()
{
    // Noted now: the start page may change its mode and take another song while this file waits for PROCESS.
    previewIsDrumStem_ = separationDone_ || initial_.getProcessMode() == InitialPage::DrumStem;
    clicksBeforePreview_.reset();
    switchTo (wavePreviewPage);
}

void RootComponent::updateBrowserTile (const juce::AudioBuffer<float>& edited, const juce::String& samplePath, int sampleIndex)
{
    if (edited.getNumSamples() == 0 || samplePath.isEmpty())
        return;

    log ("[MainWindow] Updating browser tile waveform (temp file, non-destructive)");
    browser_.updateSampleAudio (sampleIndex, edited, samplePath);
}

void RootComponent::handleEditorRequest (const juce::var& payload)
{
    if (! payload.isObject())
        return;

    const auto file = juce::File::getCurrentWorkingDirectory().getChildFile (payload["file"].toString());

    // Posted, because the page that asks is still handling its click.
    callAsyncWhileAlive (alive_, [this, file, index = (int) payload.getProperty ("index", -1)]
                         {
                             juceEditor_.openFileWithSampleInfo (file, index);
                             switchTo (secondEditorPage);
                         });
}

//==============================================================================
// The window owns the chooser: one that is still open when the framework shuts down crashes it.
void RootComponent::chooseFile (const juce::String& title, const juce::File& startFolder, const juce::String& patterns, int kind, std::function<void (const juce::File&)> useAnswer)
{
    chooser_ = makeFileChooser (title, startFolder, patterns);
    openFileChooser (*chooser_, juce::FileBrowserComponent::openMode | kind,
                     [useAnswer = std::move (useAnswer)] (const juce::FileChooser& chooser) { useAnswer (asListed (chooser.getResult())); });
}

// GNOME's chooser puts colons between the files' paths, and the framework parts names at their own colons, too. What follows such a
// colon is no whole path, so it was taken for a file in the working folder.
static juce::Array<juce::File> getChosenFiles (const juce::FileChooser& chooser)
{
    const auto workingFolder = juce::File::getCurrentWorkingDirectory().getFullPathName();
    juce::Array<juce::File> files;

    for (const auto& file : chooser.getResults())
    {
        if (files.isEmpty() || files.getLast().existsAsFile())
            files.add (file);
        else
            files.getReference (files.size() - 1) = files.getLast().getFullPathName() + ":"
                                                    + file.getFullPathName().substring (workingFolder.length()).trimCharactersAtStart ("/");
    }

    return files;
}

void RootComponent::showSongChooser (std::function<void (const juce::Array<juce::File>&)> onAnswer)
{
    chooser_ = makeFileChooser ("Select Audio Files", juce::File::getSpecialLocation (juce::File::userHomeDirectory),
                                inEitherCase ("*.wav;*.mp3;*.aiff;*.aif;*.flac;*.ogg;*.m4a;*.mp4;*.wma"));
    openFileChooser (*chooser_, juce::FileBrowserComponent::openMode | juce::FileBrowserComponent::canSelectFiles | juce::FileBrowserComponent::canSelectMultipleItems,
                     [alive = alive_.token(), onAnswer = std::move (onAnswer)] (const juce::FileChooser& chooser)
                     {
                         if (alive)
                             onAnswer (getChosenFiles (chooser));
                     });
}

void RootComponent::chooseSongs()
{
    isChoosingSongs_ = true;
    showSongChooser ([this] (const juce::Array<juce::File>& songs)
                     {
                         isChoosingSongs_ = false;
                         initial_.takeChosenFiles (songs);
                         results_.userCameHome ([this] { return currentPage_ == startPage; });
                     });
}

void RootComponent::chooseSamplesFolder()
{
    chooseFile ("Choose a samples folder", {}, {}, juce::FileBrowserComponent::canSelectDirectories, [this, alive = alive_.token()] (const juce::File& folder)
                {
                    if (alive && folder.isDirectory())
                    {
                        browser_.loadFolder (folder, false);
                        chooseAudioFile (folder);
                    }
                });
}

void RootComponent::chooseAudioFile (const juce::File& folder)
{
    chooseFile ("Choose audio file", folder, inEitherCase ("*.wav;*.aif;*.aiff;*.mp3;*.flac;*.ogg"), juce::FileBrowserComponent::canSelectFiles, [this, alive = alive_.token()] (const juce::File& file)
                {
                    if (alive && file.existsAsFile())
                        openInPreview (file);
                });
}

} // namespace kv5
