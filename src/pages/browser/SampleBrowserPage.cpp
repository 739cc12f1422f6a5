#include "pages/browser/SampleBrowserPage.h"
#include "core/AppAccess.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "audio/AudioFormats.h"
#include "audio/MidiMappingService.h"
#include "ui/DialogWindows.h"
#include "ui/ProgressWindow.h"
#include "variations/VariationSettings.h"
#include "sequencer/StepSequencerComponent.h"
#include "pages/browser/markings/EqDividerComponent.h"
#include "pages/browser/tiles/SampleTile.h"
#include "pages/browser/BrowserColours.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };
static constexpr TaggedLog logEngine { "[TARGET] [SampleBrowserPage] " };
static constexpr TaggedLog logTeardown { "[DESTRUCTOR] " };

static constexpr SamplePreviewCache::Config previewCacheConfig { 512 * 1024 * 1024, 60000, 2 };

SampleBrowserPage::SampleBrowserPage() : Component ("Sample Browser"), eqDivider_ (std::make_unique<EqDividerComponent>())
{
    setOpaque (true);
    setWantsKeyboardFocus (true);
    registerAudioFormats (formatManager_);

    previewCache_ = std::make_unique<SamplePreviewCache> (formatManager_, previewCacheConfig);
    previewCache_->addListener (this);
    logLine ("Sample preview cache initialized");

    connectParts();
    addModeControls();
    addLibraryControls();
    setupFolderTreeView();

    addAndMakeVisible (homeButton_);
    homeButton_.onClick = [this] { juce::NullCheckedInvocation::invoke (onBack); };

    addAndMakeVisible (gridViewport_);
    gridViewport_.setViewedComponent (&grid_, false);
    gridViewport_.setScrollBarsShown (false, false);
    addChildComponent (silenceLabel_);
    silenceLabel_.setJustificationType (juce::Justification::centred);

    ensureAudioReady();
    createSequencer();
    addFrequencyChart();
    loadAnalysisCacheFromDisk();
    loadFolderCacheFromDisk();
    bindViewState();

    if (auto* bus = AppAccess::bus())
    {
        connectToVariations (*bus);
        connectToPatternLearning (*bus);
        connectToSampler (*bus);
    }

    addPreviewControls();
    addSelectionControls();
    updateBatchInfo();
    livingPages_.push_back (this);
}

SampleBrowserPage::~SampleBrowserPage()
{
    logTeardown ("=== SampleBrowserPage DESTRUCTOR START ===");
    alive_.expire();
    livingPages_.erase (std::find (livingPages_.begin(), livingPages_.end(), this));

    if (segmentationProgress_ != nullptr)
        segmentationProgress_->cancelled = true;

    transfers_.finishPendingTransfers();

    previewCache_->removeListener (this);
    cleanupTrimBackups();
    edits_.deleteEditedCopies();
    stopTimer();

    if (analyser_.isAnalysisRunning())
        logTeardown ("Stopping EQ processor thread");

    analyser_.stopAnalysis();
    subscriptions_.clear();

    stopAndReleaseAudioSafely();
    logTeardown ("=== SampleBrowserPage DESTRUCTOR COMPLETE ===");
}

//==============================================================================
void SampleBrowserPage::connectParts()
{
    edits_.onChanged = [this] (const juce::File& sample) { refreshSample (sample); };
    edits_.onFailed = [this] (const juce::String& title, const juce::String& reason) { showMessage (juce::MessageBoxIconType::WarningIcon, title, reason); };
    edits_.onCopyDeleted = [&cache = *previewCache_] (const juce::File& copy) { cache.invalidateFile (copy); };

    grid_.createTile = [this] (int index) { return createTile (index); };
    grid_.onTilesAdded = [this] { resized(); };

    variations_.onPlay = [this] (const juce::File& variation) { playFileFromCache (variation); };
    variations_.onReplace = [this] (const juce::File& variation) { edits_.replaceSample (files_[variations_.getSampleIndex()], variation); };

    variations_.onFailed = [this] (const juce::String& reason)
    {
        const auto name = files_[variations_.getSampleIndex()].getFileName();
        closeVariationExpansion();
        showMessage (juce::MessageBoxIconType::WarningIcon, "Variations Failed", name + ": " + reason);
    };

    analyser_.onAnalysed = [this] (int index, const SampleAnalysis& analysis, const LearnedCategory& learned)
    {
        const auto& path = files_.getReference (index).getFullPathName();
        markings_.rememberAnalysis (path, analysis);
        markings_.rememberLearned (path, learned);

        if (analysis.silent)
            pages_.silentIndices_.insert (index);
        else
            pages_.silentIndices_.erase (index);

        showMarkings (index);
    };

    analyser_.onListingDone = [this] { finishAnalysis(); };
    analyser_.onMarked = [this] (const std::unordered_set<juce::String>& paths) { showMarkingsOfPaths (paths); };
    analyser_.onCorrectionsForgotten = [this] { analyser_.refreshLearnedCategories (files_); };

    folderTreeView_.getFolderColour = [this] (const juce::File& folder) { return markings_.getFolderColour (folder); };
    folderTreeView_.onFolderSelected = [this] (const juce::File& folder) { onLibraryFolderSelected (folder); };
    folderTreeView_.onRightClick = [this] (const juce::MouseEvent& event, const juce::File& folder) { showLibraryContextMenu (event, folder); };
    folderTreeView_.onFilesDroppedOnFolder = [this] (const auto& paths, const auto& target, bool move) { handleFilesDroppedOnFolder (paths, target, move); };
}

void SampleBrowserPage::addModeControls()
{
    for (auto* label : { &batchLabel_, &selectionLabel_ })
    {
        addAndMakeVisible (label);
        label->setColour (juce::Label::textColourId, juce::Colours::whitesmoke.withAlpha (0.75f));
    }

    batchLabel_.setJustificationType (juce::Justification::centred);
    selectionLabel_.setJustificationType (juce::Justification::centredRight);

    for (auto* button : { &prevPageButton_, &nextPageButton_, &showSelectedButton_ })
        addAndMakeVisible (button);

    prevPageButton_.onClick = [this] { turnPage (-1); };
    nextPageButton_.onClick = [this] { turnPage (1); };
    showSelectedButton_.onClick = [this] { toggleShowSelected(); };

    addChildComponent (selectBySongButton_);
    BrowserColours::songButton.applyTo (selectBySongButton_);
    selectBySongButton_.onClick = [this] { showSelectBySongMenu(); };

    addAndMakeVisible (libraryButton_);
    BrowserColours::libraryButton.applyTo (libraryButton_);
    libraryButton_.onClick = [this] { toggleLibraryMode(); };
}

void SampleBrowserPage::addLibraryControls()
{
    addChildComponent (folderTreeView_, 0); // behind the maximised sequencer
    folderTreeView_.addMouseListener (this, true);

    for (auto* button : { &folderTreeToggleButton_, &addFolderButton_ })
    {
        addChildComponent (button);
        BrowserColours::libraryButton.applyTo (*button);
    }

    folderTreeToggleButton_.setButtonText (utf8 ("«"));
    folderTreeToggleButton_.onClick = [this]
    {
        folderTreeCollapsed_ = ! folderTreeCollapsed_;
        folderTreeToggleButton_.setButtonText (utf8 (folderTreeCollapsed_ ? "»" : "«"));
        resized();
        repaint();
    };

    addFolderButton_.onClick = [this]
    {
        logLine ("+ Add Folder clicked");
        addLibraryFolder();
    };
}

void SampleBrowserPage::addPreviewControls()
{
    for (auto* control : std::initializer_list<Component*> { &samplerModes_, &previewLoopToggle_, &dawSyncToggle_ })
        addAndMakeVisible (control);

    previewLoopToggle_.setTooltip ("Preview Loop: when ON, clicking a sound tile loops the sample continuously");
    previewLoopToggle_.onClick = [this] { playback_.setLooping (previewLoopToggle_.getToggleState()); };
    previewLoopToggle_.setColour (juce::ToggleButton::tickColourId, juce::Colours::cyan);
    dawSyncToggle_.onTempo = [this] (double bpm) { setDetectedBPM (bpm); };

    addChildComponent (midiLearnOverlay_);
    midiLearnOverlay_.setJustificationType (juce::Justification::centred);
    midiLearnOverlay_.setColour (juce::Label::backgroundColourId, juce::Colour (0xdd1a1a2a));
    midiLearnOverlay_.setColour (juce::Label::textColourId, juce::Colours::white);
    midiLearnOverlay_.setColour (juce::Label::outlineColourId, juce::Colour (0xff1e6feb));
}

void SampleBrowserPage::addSelectionControls()
{
    for (auto* button : { &selectAllButton_, &clearAllButton_, &exportSelectedButton_, &exportToLibraryButton_ })
        addAndMakeVisible (button);

    selectAllButton_.onClick = [this] { selectAllSamples(); };
    clearAllButton_.onClick = [this] { clearSelection(); };

    exportSelectedButton_.onClick = [this]
    {
        if (requireSelection ("Please select samples to export first."))
            showExportDialog();
    };

    exportToLibraryButton_.onClick = [this]
    {
        if (requireSelection ("Please select samples to export to library first."))
            showExportToLibraryDialog();
    };
}

//==============================================================================
void SampleBrowserPage::connectToVariations (EventBus& bus)
{
    subscriptions_.add (bus, "kv5.variation.engine.changed.ui", [this] (const juce::var& payload)
                        {
                            if (payload.hasProperty ("sampleIndex"))
                                handleEngineChanged (payload["sampleIndex"], payload["engine"].toString());
                        });

    subscriptions_.add (bus, "kv5.variation.settings.changed", [this] (const juce::var& payload)
                        {
                            if (! payload.hasProperty ("defaultEngine"))
                                return;

                            const auto key = payload["defaultEngine"].toString();
                            setDefaultEngine (key);
                            logEngine ("Default engine updated to: " + key);
                        });

    const auto key = VariationSettings::load().defaultEngine;
    setDefaultEngine (key);
    logEngine ("Initial default engine loaded: " + key);
}

void SampleBrowserPage::connectToPatternLearning (EventBus& bus)
{
    const auto withItsFile = [this] (void (SampleBrowserPage::*learn) (const juce::File&))
    {
        return [this, learn] (const juce::var& payload)
        {
            const auto path = payload["file"].toString();

            if (juce::File::isAbsolutePath (path) && juce::File (path).existsAsFile())
                (this->*learn) (juce::File (path));
        };
    };

    subscriptions_.add (bus, "sample_browser.learn_pattern_from_audio", withItsFile (&SampleBrowserPage::learnPatternFromAudio));
    subscriptions_.add (bus, "sample_browser.learn_and_apply_to_sequencer", withItsFile (&SampleBrowserPage::learnAndApplyToSequencer));
}

void SampleBrowserPage::connectToSampler (EventBus& bus)
{
    auto* sampler = AppAccess::service<MidiMappingService> ("midi_mapping");
    pads_.connect (sampler, *previewCache_);
    samplerModes_.setSampler (sampler);
    logLine (sampler != nullptr ? "MidiMappingService: found cache connected: yes" : "MidiMappingService: not found cache connected: no");

    subscriptions_.add (bus, "midi.learn.locked", [this] (const juce::var&)
                        {
                            hideMidiLearnOverlay();
                            repaint();
                        });
    subscriptions_.add (bus, "midi.pad.triggered", [this] (const juce::var& payload) { handlePadTriggered (payload); });
    subscriptions_.add (bus, "midi.pad.stopped", [this] (const juce::var& payload) { handlePadStopped (payload); });
}

//==============================================================================
bool SampleBrowserPage::keyPressed (const juce::KeyPress& key)
{
    if (key.isKeyCode (juce::KeyPress::upKey) && isVariationGridOpen())
    {
        logLine (utf8 ("keyPressed: Up arrow — closing variation grid"));
        closeVariationExpansion();
        return true;
    }

    const auto isShortcut = key.getModifiers().isCommandDown() || key.getModifiers().isCtrlDown();
    return ! isShortcut && pads_.press (key);
}

void SampleBrowserPage::mouseDown (const juce::MouseEvent& event)
{
    logLine ("mouseDown: libraryMode=" + yesOrNo (libraryMode_) + " isPopup=" + yesOrNo (event.mods.isPopupMenu())
             + " isRightButton=" + yesOrNo (event.mods.isRightButtonDown()));

    if (! event.mods.isPopupMenu() || ! libraryMode_ || ! folderTreeView_.isVisible())
        return;

    const auto position = event.getEventRelativeTo (&folderTreeView_).getPosition();

    if (! folderTreeView_.getLocalBounds().contains (position))
        return;

    if (folderTreeView_.getItemAt (position.y) != nullptr)
    {
        logLine ("Right-click on tree item - letting FolderTreeItem handle it");
        return;
    }

    logLine ("Right-click on tree view EMPTY background");
    juce::PopupMenu menu;
    menu.addItem (1, "Add Folder...");
    showMenu (std::move (menu),
              juce::PopupMenu::Options().withTargetScreenArea ({ event.getScreenX(), event.getScreenY(), 1, 1 }),
              [this] (int) { addLibraryFolder(); });
}

void SampleBrowserPage::visibilityChanged()
{
    if (! isVisible())
    {
        pads_.releaseKeys();
        return;
    }

    ensureAudioReady();
    samplerModes_.showModes();
    resumeAnalysis();
}

//==============================================================================
void SampleBrowserPage::showMessage (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text)
{
    juce::AlertWindow::showMessageBoxAsync (icon, title, text, "OK");
}

void SampleBrowserPage::showMenu (juce::PopupMenu menu, const juce::PopupMenu::Options& options, std::function<void (int)> onChosen)
{
    menu.showMenuAsync (options, [alive = alive_.token(), answer = std::move (onChosen)] (int id)
                        {
                            if (alive && id != 0)
                                answer (id);
                        });
}

void SampleBrowserPage::chooseFolder (const juce::String& title, const juce::File& startFolder, std::function<void (const juce::File&)> onChosen)
{
    chooser_ = makeFileChooser (title, startFolder);
    openFileChooser (*chooser_, juce::FileBrowserComponent::openMode | juce::FileBrowserComponent::canSelectDirectories,
                     [alive = alive_.token(), answer = std::move (onChosen)] (const juce::FileChooser& chooser)
                     {
                         if (alive)
                             answer (asListed (chooser.getResult()));
                     });
}

void SampleBrowserPage::askForName (const TextQuestion& question, std::function<void (const juce::String&)> onEntered)
{
    askForText (question, [alive = alive_.token(), answer = std::move (onEntered)] (const juce::String& name)
                {
                    if (alive)
                        answer (name);
                });
}

void SampleBrowserPage::askToContinue (const juce::String& title, const juce::String& text, std::function<void (bool)> onAnswer)
{
    juce::AlertWindow::showOkCancelBox (juce::MessageBoxIconType::QuestionIcon, title, text, "Continue", "Cancel", nullptr,
                                        juce::ModalCallbackFunction::create ([alive = alive_.token(), answer = std::move (onAnswer)] (int button)
                                                                             {
                                                                                 if (alive)
                                                                                     answer (button == 1);
                                                                             }));
}

std::unique_ptr<juce::Component> SampleBrowserPage::showProgress (const juce::String& title, std::shared_ptr<JobProgress> progress)
{
    return std::make_unique<ProgressWindow> (title, std::move (progress), this);
}

} // namespace kv5
