#pragma once

#include "core/AppState.h"
#include "core/Subscriptions.h"
#include "core/Worker.h"
#include "ui/FallbackTooltipWindow.h"
#include "ui/TextQuestion.h"
#include "classification/DrumCategory.h"
#include "sequencer/OncePerSecond.h"
#include "pages/browser/files/ListingWorker.h"
#include "pages/browser/files/SampleEdits.h"
#include "pages/browser/files/SeenSamples.h"
#include "pages/browser/files/TransferQueue.h"
#include "pages/browser/library/FolderListings.h"
#include "pages/browser/library/LibraryTree.h"
#include "pages/browser/markings/SampleAnalyser.h"
#include "pages/browser/markings/SampleMarkings.h"
#include "pages/browser/markings/SampleSongs.h"
#include "pages/browser/sound/HostTempoToggle.h"
#include "pages/browser/sound/PreviewChain.h"
#include "pages/browser/sound/SamplerModeButtons.h"
#include "pages/browser/sound/SamplerPads.h"
#include "pages/browser/tiles/SamplePages.h"
#include "pages/browser/tiles/TileGrid.h"
#include "pages/browser/tiles/TilePlayback.h"
#include "pages/browser/variations/EngineChoices.h"
#include "pages/browser/variations/OpenVariations.h"

#include <set>
#include <unordered_set>

namespace kv5
{

class EqDividerComponent;
class PatternPreviewDialog;
class StepSequencerComponent;
struct BrowserLayout;
struct JobProgress;
struct StepData;

/** Shows the samples of a folder, or of the drum library, as pages of twenty tiles to play, sort, trim and export.

    The page holds the listing and most of the controls, asks the user and connects its parts. These don't know it, but
    for the tiles, whose buttons and menu call it; their news comes through callbacks. They lie in folders:
    - files/: SampleEdits changes the samples' audio, TransferQueue moves and copies them, ListingWorker and SeenSamples
      look at the disk;
    - library/: LibraryTree shows the remembered folders, FolderListings keeps what lies in them;
    - markings/: SampleMarkings knows the samples' categories and colours, SampleAnalyser finds them, EqDividerComponent
      charts them, SampleSongs knows where they were cut from;
    - sound/: PreviewChain plays them, SamplerPads lets notes and keys do so;
    - tiles/: SamplePages deals them to the pages, TileGrid holds the tiles of one, TilePlayback keeps the preview and
      shows what sounds;
    - variations/: OpenVariations has new samples made from one, by the engine that EngineChoices names.
    No page uses the file browser in standalone/.

    A sample index is a position in files_. It holds only until replaceListing(), so whatever waits for a dialog
    or a worker keeps the file and asks indexOfFile() afterwards. What should outlast a listing is kept by path.

    Each section below names the SampleBrowserPage<Theme>.cpp that holds it. Message thread only: workers are given
    copies and post their results.
*/
class SampleBrowserPage : public juce::Component,
                          public juce::Timer,
                          public SamplePreviewCache::Listener
{
public:
    using Tile = SampleTile;
    using OneShot = kv5::OneShot;
    using AnalysisCacheEntry = SampleAnalysis;
    using MLClassificationData = LearnedCategory;
    using FolderCacheEntry = FolderListings::Entry;

    //==============================================================================
    // The shell: construction, controls, keys and mouse, notices (SampleBrowserPage.cpp)

    SampleBrowserPage();
    ~SampleBrowserPage() override;

    std::function<void()> onBack;

    /** Called once for each loaded folder, when its first page of tiles stands. May clear itself. */
    std::function<void()> onGridReady;

    std::function<void (const juce::File&)> onOpenInPreview;
    std::function<void (const juce::File&)> onOpenInEditor;

    const juce::File& getCurrentFolder() const noexcept { return currentFolder_; }
    const juce::File& getLibraryFolder() const noexcept { return currentLibraryFolder_; }
    bool isInLibraryMode() const noexcept { return libraryMode_; }

    bool keyPressed (const juce::KeyPress& key) override;
    void mouseDown (const juce::MouseEvent& event) override;
    void visibilityChanged() override;

    //==============================================================================
    // Loading: folders, batches of songs, the listing

    /** Returns at once. A fresh folder is read itself, because the platform's search index doesn't know its files yet. */
    void loadFolder (const juce::File& folder, bool fresh);
    void loadBatchResults (const juce::File& combinedDir, const std::map<juce::String, std::vector<juce::File>>& filesBySong);
    void setDetectedBPM (double bpm);

    /** For the samples that a job has just made: forgets what deleted ones of their paths had been given. */
    void forgetPredecessorsOf (const std::vector<juce::File>& samples);

    /** Leaves the library and shows no samples, for the time in which a folder is still being written. */
    void clearListing();

    /** -1 when the file isn't listed. */
    int indexOfFile (const juce::File& file) const;

    /** The edited copy of a sample where there is one, else the sample. */
    juce::File shownFile (int index) const { return shownVersionOf (files_[index]); }

    /** The same for a sample that may not be listed. */
    juce::File shownVersionOf (const juce::File& sample) const { return edits_.shownVersionOf (sample); }

    //==============================================================================
    // Grid: the visible set, its pages and their tiles

    /** Applies all filters and shuffles every page anew. Leaves the tiles as they are. */
    void updateVisible();

    /** A tile on which a trim is being set stays, if its sample is still on the page. */
    void rebuildGrid();
    void updateBatchInfo();
    void updateSelectionInfo();

    /** The four above, as they are due after a change of the listing or of a filter. */
    void refreshGrid();

    /** Builds the tiles a few at a time and then calls onGridReady. */
    void rebuildGridProgressive();
    void preloadVisibleSamples();

    /** The samples of the current page in the order of their tiles. */
    juce::Array<juce::File> getVisibleSampleFiles() const;

    /** Null when the sample isn't on the current page. */
    Tile* findTileForIndex (int index) const { return grid_.find (index); }

    //==============================================================================
    // Layout

    void paint (juce::Graphics& g) override;
    void resized() override;

    //==============================================================================
    // Selection

    void handleTileClick (int index, bool shift);

    /** Never deselects and never leaves the current page. */
    void selectRange (int anchorIndex, int clickedIndex);
    void selectAllOnPage();
    void selectAllSamples();
    void deselectAllOnPage();
    void deselectAll();
    void updateShowSelectedToggle();

    //==============================================================================
    // Songs: which song a sample was cut from, and showing one song alone

    static const std::array<juce::Colour, 8> songColorPalette_;

    /** Registers a name that is new. -1 for the empty name. */
    int getSongIndex (const juce::String& songName);
    juce::Colour getSongColor (const juce::String& songName);

    /** In the order of their registration. */
    std::vector<juce::String> getUniqueSongNames() const { return songs_.getUniqueSongNames(); }
    void showSelectBySongMenu();
    void filterBySongName (const juce::String& songName);
    void clearSongFilter();

    //==============================================================================
    // State: what a plug-in host keeps of the view

    void writeViewState (juce::ValueTree& tree) const;

    /** Tries again for a few seconds, since the folder may be loaded only afterwards. */
    void readViewState (const juce::ValueTree& tree);

    //==============================================================================
    // Audio: previews

    /** Connects the preview chain to the output unless it is. False when there is no output. */
    bool ensureAudioReady();
    void playFileFromCache (const juce::File& file);

    /** Ends the preview that sounds and forgets which tile it belongs to. */
    void stopPreview();

    /** Stops everything the page does on its own while it is out of view. Waits for nothing. */
    void stopBackgroundWork();

    /** Takes the chain off the device, or out of the plug-in host's mixer, and then lets go of its sources. */
    void stopAndReleaseAudioSafely();
    void synchronizeTilePlaybackStates();

    void timerCallback() override;
    void sampleLoaded (const juce::File& file) override;

    //==============================================================================
    // Pads: the tiles as the sampler plays them, by MIDI and by the computer's keys

    void beginMidiLearn (const juce::File& sample);
    void cancelMidiLearn();
    void unlockMidiKey (const juce::File& sample);
    void showMidiLearnOverlay (const juce::String& sampleName);
    void hideMidiLearnOverlay();

    bool keyStateChanged (bool isKeyDown) override;
    void focusLost (FocusChangeType cause) override;
    void focusOfChildComponentChanged (FocusChangeType cause) override;

    //==============================================================================
    // Edits: trimming, and the results of the wave editor. Files are written on the file worker.

    /** False too when the file is no longer as the trim left it. */
    bool hasTrimBackup (int index) const;
    void applyTrim (int index);
    void undoTrim (int index);
    void cleanupTrimBackups() { edits_.cleanupTrimBackups(); }

    /** Keeps an edit as a temporary copy that stands in for the sample; one that changes nothing only ends the edit
        before it. The path decides which sample is meant.
    */
    void updateSampleAudio (int index, const juce::AudioBuffer<float>& edited, const juce::String& samplePath);

    //==============================================================================
    // Library: the remembered folders and their tree

    /** For the way in from the start page: a library that is open stays so. */
    void enterLibraryMode();
    void toggleLibraryMode();
    void setupFolderTreeView();
    void rebuildLibraryTree();
    void applyFolderColorsToTree() { folderTreeView_.recolour(); }
    FolderTreeItem* findFolderTreeItem (const juce::File& folder) { return folderTreeView_.findItem (folder); }

    /** A transparent or grey colour takes the mark away. */
    void setFolderCategoryColor (const juce::File& folder, const juce::Colour& colour);

    /** Asks for a folder and hands it to addToLibrary(). */
    void addLibraryFolder();

    /** Appends the folder, saves the list and rebuilds the tree. False when it was listed already. */
    bool addToLibrary (const juce::File& folder);
    void removeLibraryFolder (const juce::File& folder);
    void onLibraryFolderSelected (const juce::File& folder);
    void loadLibraryFolder (const juce::File& folder);

    //==============================================================================
    // FolderMenu: what a right click on a folder of the tree offers

    void showLibraryContextMenu (const juce::MouseEvent& event, const juce::File& folder);

    //==============================================================================
    // What is kept of library folders between runs

    juce::File getFolderCacheFile() const { return FolderListings::getStore(); }
    void loadFolderCacheFromDisk() { folderListings_.load(); }
    void saveFolderCacheToDisk() { folderListings_.save(); }

    //==============================================================================
    // Moves: samples into other folders, by menu or by a drop on the tree. Like exports, they end later, on the file worker.

    void moveSampleToFolder (int index);
    void moveSelectedSamplesToFolder();
    void moveSamplesToFolder (const std::vector<int>& indices, const juce::File& destination);
    void handleFilesDroppedOnFolder (const juce::StringArray& paths, const juce::File& target, bool move);

    //==============================================================================
    // Analysis: colours, silence and the frequency chart

    void startProgressiveEqDividerLoading();

    /** Returns at once. An analysis that is started meanwhile waits for the cache. */
    void loadAnalysisCacheFromDisk() { analyser_.loadAnalysisCacheFromDisk(); }
    void logMLStatus() { analyser_.logMLStatus(); }

    //==============================================================================
    // Classify: categories given by hand. Other means back to automatic; the colour follows from the category.

    void applyClassificationOverride (int index, DrumCategory category, bool reset);
    void classifySelectedSamples (DrumCategory category, const juce::Colour&);
    void classifySelectedAsCustom (const CustomCategory& category);
    void classifyFolderSamples (const juce::File& folder, DrumCategory category, const juce::Colour&);
    void classifyFolderAsCustom (const juce::File& folder, const CustomCategory& category);

    /** Both carry only what has changed since either was last called: another running program may share the settings. */
    void loadClassifications();
    void saveClassifications();

    /** The manual category, else the confident learned one, else that of the analysis. */
    DrumCategory categoryOf (int index) const;

    /** Empties the manual classifications of every living page, after the settings have lost theirs. */
    static void forgetManualClassifications();

    /** Lets the letters of every living page follow a new model or threshold. */
    static void followClassifier();

    /** Keeps samples and folders in the user's categories that have got new colours, in the settings and in every living page. */
    static void recolourUserCategories (const std::map<juce::uint32, juce::Colour>& newColoursByOldArgb);

    //==============================================================================
    // Export: copies of the selection

    void showExportDialog();
    void exportSelectedSamples (const juce::File& folder, const juce::String& prefix);
    void showExportToLibraryDialog();
    void exportSelectionToLibrary (const juce::String& folderName, const juce::File& baseFolder);

    //==============================================================================
    // Segment: a folder sorted into a sub-folder for each category

    void segmentFolderByCategory (const juce::File& folder);

    //==============================================================================
    // Variations: ten new samples from one, in a grid that lies over the other tiles

    void expandAndGenerateFor (int index);
    void toggleExpandFor (int index);
    void closeVariationExpansion();
    void showVariationOptionsDialog();
    bool isVariationGridOpen() const noexcept { return variations_.isShown(); }

    /** Simple for a key that is unknown. */
    static EngineColorManager::EngineType engineTypeFromName (const juce::String& engineKey) { return EngineColorManager::typeOf (engineKey); }

    //==============================================================================
    // Sequencer: the step sequencer under the grid

    void setSequencerHeight (int height);
    void setSequencerMaximised (bool maximised);

    //==============================================================================
    // Learn: patterns from loops. Both return at once, open the learn dialog and store what is saved there.

    void learnPatternFromAudio (const juce::File& file) { learnFrom (file, false); }
    void learnAndApplyToSequencer (const juce::File& file) { learnFrom (file, true); }

protected:
    friend class SampleTile; // finds its page among its parents, for its buttons and its menu

    //==============================================================================
    // The windows in which the page speaks to the user. None blocks; no answer comes once the page is gone.

    virtual void showMessage (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text);

    /** The answer is the id of an item; a dismissed menu gives none. */
    virtual void showMenu (juce::PopupMenu menu, const juce::PopupMenu::Options& options, std::function<void (int)> onChosen);

    /** The answer is no directory when the user has cancelled. */
    virtual void chooseFolder (const juce::String& title, const juce::File& startFolder, std::function<void (const juce::File&)> onChosen);

    /** Gives no answer when the user cancels. */
    virtual void askForName (const TextQuestion& question, std::function<void (const juce::String&)> onEntered);
    virtual void askToContinue (const juce::String& title, const juce::String& text, std::function<void (bool)> onAnswer);

    /** The window stays until the result is destroyed or the user cancels. */
    virtual std::unique_ptr<juce::Component> showProgress (const juce::String& title, std::shared_ptr<JobProgress> progress);
    virtual void showLearnDialog (std::unique_ptr<PatternPreviewDialog> dialog);

    //==============================================================================
    // Shell
    void connectParts();
    void addModeControls();
    void addLibraryControls();
    void addPreviewControls();
    void addSelectionControls();
    void connectToVariations (EventBus& bus);
    void connectToPatternLearning (EventBus& bus);
    void connectToSampler (EventBus& bus);

    // Loading
    /** The one way to list other files. Ends the analysis and the preview and drops all that goes by sample index:
        tiles, selection, silence, chosen engines, the chart and all filters but the song's. Edits stay with their files.
    */
    void replaceListing (juce::Array<juce::File> files);
    void showLoadedFolder (juce::Array<juce::File> files, int loadId);
    void hideLibrary();

    // Grid
    void turnPage (int step);

    /** updateVisible(), but what the user is working on stays on the current page, and a trim under the mouse. */
    void dealAroundWorkInProgress();
    std::unique_ptr<Tile> createTile (int index);
    void announceGridReady();
    void publishPageChanged();

    // Layout
    BrowserLayout getLayout() const;
    void layOutTopRow (juce::Rectangle<int> row);
    void layOutBottomRow (juce::Rectangle<int> bar);
    void layOutLibraryPanel (const BrowserLayout& layout);
    void layOutGrid (const BrowserLayout& layout);

    // Selection
    void setSamplesSelected (const std::vector<int>& indices, bool selected);
    void handleTileTick (int index, bool selected);
    void toggleShowSelected();
    void clearSelection();

    /** Tells the user the refusal when nothing is selected. */
    bool requireSelection (const juce::String& refusal);

    // Songs
    void setSongFilter (const juce::String& songName);
    void forgetSongs();

    // State
    void bindViewState();
    void restoreView (const std::set<juce::String>& selectedPaths, bool selectedOnly, const juce::String& expandedPath);

    // Audio
    /** Connects the chain. False when nobody would hear it. */
    bool canBeHeard();

    /** From the open variations, else from the cache of the previews. With its rate; null when neither has it. */
    std::pair<SamplePreviewCache::SharedBuffer, double> findDecodedAudio (const juce::File& file);

    /** From the cache; else from the disk, and the cache is asked to load it. The delay is in frames of the output. */
    std::shared_ptr<OneShot> makeVoice (const juce::File& file, float gain = 1.0f, float pan = 0.5f, int startDelay = 0);
    void beginPreview (const juce::File& file);

    // Pads
    const Tile* findTileOfPad (const juce::var& payload) const;
    void handlePadTriggered (const juce::var& payload);
    void handlePadStopped (const juce::var& payload);

    // Edits
    void forgetAudioOf (const juce::File& file);

    /** Refreshes those samples of tiles, rows, locked notes and edits that another program has changed since the last
        call. Their edits end. Those that are back from an absence unchanged are refreshed too, and keep their edits.
    */
    void checkSamplesInUse();

    /** Lets tile, caches and pad follow a change of the sample's audio, whether it is still listed or not. */
    void refreshSample (const juce::File& sample);
    void reloadSampleAudio (const juce::File& sample, const juce::File& shown);

    /** The cache has read a sample from its file, after a move or an eviction: the pad must go on playing its edit. */
    void restoreEditInCache (const juce::File& loadedFile);

    // Library
    void showLibrary();
    void returnToSamples();
    void storeFolder (const juce::File& folder, bool isListed);
    void showLibraryListing (const juce::File& folder, juce::Array<juce::File> files);

    /** Lists the files with no filter on them. Leaves building the grid to the caller. */
    void startOnFirstPage (const juce::File& folder, juce::Array<juce::File> files);

    // FolderMenu
    void handleFolderMenuChoice (int id, const juce::File& folder, const std::vector<CustomCategory>& userCategories);
    void askForNewFolder (const juce::File& parent);
    void createFolder (const juce::File& parent, const juce::String& name);

    // Moves
    /** All that the page keeps by path follows here, as SampleMover has seen to what the disk keeps. Saves nothing and
        leaves the tiles as they are.
    */
    void followMovedFiles (const MovedFiles& moves);

    /** The one way to move samples: what is known of them has followed, and is saved, when onMoved is called. */
    void moveInBackground (std::function<TransferReport()> move, TransferQueue::Handler onMoved);

    /** For copies into that folder. What deleted files of their names had been given is forgotten when onCopied is called. */
    void copyInBackground (const juce::File& folder, std::function<TransferReport()> copy, TransferQueue::Handler onCopied);
    std::vector<juce::File> getFilesAt (const std::vector<int>& indices) const;
    std::vector<juce::File> getSelectedFiles() const;
    void askWhereToMove (const juce::String& title, const std::vector<juce::File>& samples);
    void showDropResult (const TransferReport& report, const juce::File& target, bool moved);

    // Export
    void askWhereToExport (const juce::String& folderName);
    void adoptExportedKit (const TransferReport& report, const juce::File& folder);

    // Segment
    void askToSegment (const juce::File& folder, int numFiles);
    void startSegmentation (const juce::File& folder);
    void showSegmented (const juce::File& folder, const TransferReport& report);

    // Analysis
    void addFrequencyChart();

    /** Empties the chart and lifts its filters. Leaves the grid as it is. */
    void clearChart();

    /** False for a sample that is silent or not analysed. */
    bool showInChart (int index);

    /** Gives the chart its buttons back, unless an analysis is still filling it. */
    void completeChart();

    /** Lets the sample's line and tile show what is known by its path. completeChart() is due afterwards. */
    void showMarkings (int index);
    void applyStoredMarkings (Tile& tile) const;
    void finishAnalysis();

    /** Starts an analysis again that was stopped before its end. After a finished one, model or threshold may have changed. */
    void resumeAnalysis();

    /** Gives the chart what is known of the listed files, without analysing any. */
    void refillChartFromCache();

    // Classify
    void showClassifications (const StoredClassifications::Changes& changes);
    void classifySelected (const ManualCategory& manual);
    void classifyFolder (const juce::File& folder, const ManualCategory& manual);

    /** Lists and analyses under a progress window. The folder, if there is one, takes the category's colour. */
    void classifyInBackground (std::function<juce::Array<juce::File>()> findFiles, const ManualCategory& manual, const juce::File& folder);
    void applyClassifications (const SampleAnalyser::AnalysedFiles& analysed, const ManualCategory& manual, const juce::File& folder);
    void showMarkingsOfPaths (const std::unordered_set<juce::String>& paths);

    // Variations
    void handleEngineChanged (int index, const juce::String& engineKey);

    /** For all samples that were not given an engine by hand. */
    void setDefaultEngine (const juce::String& engineKey);
    void showEngine (Tile& tile);

    /** Leaves the layout as it is. */
    void closeVariations();

    // Sequencer
    void createSequencer();
    void connectSequencerToEngine();
    void connectSequencerToSamples();
    void connectSequencerToDevice();

    /** Hands the editor's grid to the engine. A row whose sample isn't cached is silent until it is. */
    void pushSequencerPattern();
    bool isPlayedBySequencer (const juce::File& file) const;
    void playRowSample (const juce::File& sample, float gain, float pan);
    void previewRoll (const juce::File& sample, const StepData& step);

    /** A one-shot at random. */
    juce::File pickSampleOf (DrumCategory category, const juce::File& except = {}) const;
    void editRowSample (const juce::File& sample);

    // Learn
    struct AnalysedLoop;

    void learnFrom (const juce::File& file, bool appliesToSequencer);
    void offerToLearn (AnalysedLoop& loop, const juce::File& file, bool appliesToSequencer);

    /** A one-shot to play the loop's hits of that category with. The loop may be short enough to pass for one itself. */
    juce::File findStandIn (DrumCategory category, const juce::File& loop) const;

    //==============================================================================
    // Without widgets. Those with a reference to the file worker let it write in the order of their calls.
    SampleMarkings markings_;
    SampleAnalyser analyser_ { markings_ };
    SampleEdits edits_ { fileWorker_ };
    SeenSamples samplesInUse_;
    SamplePages pages_;
    SampleSongs songs_;
    FolderListings folderListings_ { fileWorker_ };
    TransferQueue transfers_ { fileWorker_ };
    PreviewChain sound_;

    // Controls
    juce::Label batchLabel_ { {}, "Batch 1 of 1" }, selectionLabel_ { {}, "0 selected" };
    juce::TextButton prevPageButton_ { "<" }, nextPageButton_ { ">" };
    juce::TextButton showSelectedButton_ { "Show Selected" }, libraryButton_ { "DRUM LIBRARY" };
    SamplerModeButtons samplerModes_;
    juce::ToggleButton previewLoopToggle_ { "LOOP" };
    HostTempoToggle dawSyncToggle_;
    juce::TextButton homeButton_ { "HOME" }, selectAllButton_ { "Select All" }, clearAllButton_ { "Clear All" };
    juce::TextButton exportSelectedButton_ { "Export Selected" }, exportToLibraryButton_ { "Export to Library" };
    juce::TextButton selectBySongButton_ { "Select by Song" };
    FallbackTooltipWindow tooltipWindow_ { 700 };
    juce::Label midiLearnOverlay_;

    // Library
    bool libraryMode_ = false;
    LibraryTree folderTreeView_;
    bool folderTreeCollapsed_ = false;
    juce::TextButton folderTreeToggleButton_, addFolderButton_ { "+ Add Folder" };
    std::vector<juce::File> libraryFolders_;
    juce::File currentLibraryFolder_, lastMoveTargetFolder_;

    /** How far a listing has come. */
    enum class ListingStage
    {
        complete,         ///< Also when nothing is listed.
        readingFolder,    ///< From loadFolder() until its files are shown.
        awaitingAnalysis, ///< From then until it begins.
        analysing         ///< Also while the page is out of view, where the analysis stands still.
    };

    /** The listing that leaving the library returns to. */
    struct
    {
        juce::Array<juce::File> files;
        juce::File folder;
        std::set<int> silentIndices;
        ListingStage stage;
    } beforeLibrary_ {};

    // Segment
    std::shared_ptr<JobProgress> segmentationProgress_;
    std::unique_ptr<juce::Component> segmentationWindow_;

    // Loading
    juce::File currentFolder_;
    juce::Array<juce::File> files_;
    ListingStage listingStage_ = ListingStage::complete;
    int lastClickedIndex_ = -1;

    // Grid
    juce::AudioFormatManager formatManager_;
    juce::AudioThumbnailCache thumbnailCache_ { 64 };
    TileGrid grid_;
    juce::Viewport gridViewport_;
    juce::Label silenceLabel_ { {}, "Nothing to show: all samples here are silent" };

    // Audio
    std::unique_ptr<SamplePreviewCache> previewCache_;
    std::multiset<juce::String> pathsBeingReloaded_;
    SamplerPads pads_; ///< Below the cache, so that the sampler loses it before it is gone.
    OncePerSecond samplesInUseCheck_;
    TilePlayback playback_;

    // Analysis
    std::unique_ptr<EqDividerComponent> eqDivider_;
    std::unique_ptr<juce::Component> classificationWindow_;

    // Variations
    EngineChoices engines_;
    OpenVariations variations_ { *this };

    // Sequencer
    std::unique_ptr<StepSequencerComponent> stepSequencer_;
    int sequencerHeight_ = 120;
    bool sequencerMaximised_ = false;

    inline static std::vector<SampleBrowserPage*> livingPages_;
    std::unique_ptr<ScopedStateBinding> stepSequencerBinding_, sampleBrowserBinding_;
    Subscriptions subscriptions_;
    std::unique_ptr<juce::FileChooser> chooser_;
    Liveness alive_;

    // Last, so that their threads end first.
    ListingWorker listingWorker_;
    Worker learnWorker_ { "PatternLearning" };
    Worker fileWorker_ { "SampleFiles" }; ///< All that writes or moves files, one after another.

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (SampleBrowserPage)
};

} // namespace kv5
