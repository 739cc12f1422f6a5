#pragma once

#include "ui/LookAndFeels.h"
#include "app/BackgroundResults.h"
#include "app/BatchProcessing.h"
#include "app/BatchSeparation.h"
#include "app/TitleBarButtons.h"
#include "core/DebugConsole.h"
#include "core/EventBus.h"
#include "core/Liveness.h"
#include "core/MultiLogger.h"
#include "core/Subscriptions.h"
#include "core/TaggedLog.h"
#include "community/chat/ChatPage.h"
#include "community/CommunityPage.h"
#include "community/NotificationButton.h"
#include "community/UpdateDialog.h"
#include "editor/WaveEditorView.h"
#include "pages/browser/SampleBrowserPage.h"
#include "pages/smode/SModePage.h"
#include "pages/start/InitialPage.h"
#include "pages/processing/ProcessingPage.h"
#include "pages/wavepreview/WavePreviewPage.h"
#include "variations/EngineLabPage.h"

namespace kv5
{

class SModeService;

/** The whole content of the main window: eleven pages, one in view at a time, and the flows that lead from one to the next.

    Pages never switch pages themselves. They call a callback set here or publish on the event bus.
    Each section of its functions names the RootComponent<Theme>.cpp that holds it.
    Message thread only; what arrives on other threads is posted there first.
*/
class RootComponent : public juce::Component,
                      public juce::DragAndDropContainer,
                      public juce::FileDragAndDropTarget,
                      public juce::Timer
{
public:
    RootComponent();
    ~RootComponent() override;

    /** Starts listening to processing and to requests to open the editor. Called once the window has its size. */
    void attachBus();

    //==============================================================================
    /** The pages in the order of their indices. */
    enum Page
    {
        startPage,
        wavePreviewPage,
        processingPage,
        browserPage,
        editorPage,
        engineLabPage,
        secondEditorPage,
        communityPage,
        chatPage,
        sModePage,
        tutorialPage,
        numPages
    };

    /** Shows one page and remembers the one before it. An unknown index hides them all. */
    void switchTo (int page);

    int getCurrentPage() const noexcept { return currentPage_; }
    int getPreviousPage() const noexcept { return previousPage_; }

    /** Opens the first lesson not yet completed of the tutorial for the page in view. */
    void openMentorForCurrentPage();

    //==============================================================================
    void handleUpdateAvailable (const juce::var& payload);

    /** Shows what is new in a newer version, else that this one is up to date or that nothing is known. */
    void showUpdateDialog();

    /** True while songs of a batch are being separated or processed. */
    bool isBatchRunning() const { return batchSeparation_.isActive() || batchProcessing_.isActive(); }

    /** True from the end of a batch until its slices are shown. */
    bool isBatchWaiting() const { return results_.isWaiting (BackgroundResults::slicesOfBatch); }

    //==============================================================================
    bool keyPressed (const juce::KeyPress&) override;
    void focusGained (FocusChangeType) override;
    void resized() override;
    void timerCallback() override;

    bool isInterestedInFileDrag (const juce::StringArray& files) override;
    void fileDragEnter (const juce::StringArray& files, int x, int y) override;
    void fileDragExit (const juce::StringArray& files) override;
    void filesDropped (const juce::StringArray& files, int x, int y) override;
    void dragOperationEnded (const juce::DragAndDropTarget::SourceDetails&) override;

protected:
    /** A box with one button. Doesn't block. */
    virtual void showMessage (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text);

    /** Doesn't block either. Answers with nothing when it is cancelled. */
    virtual void showSongChooser (std::function<void (const juce::Array<juce::File>&)> onAnswer);

private:
    /** The rows of the developer view's navigation list. */
    struct NavModel : juce::ListBoxModel
    {
        explicit NavModel (RootComponent& root) : owner (&root) {}

        int getNumRows() override { return pageNames.size(); }
        void paintListBoxItem (int row, juce::Graphics&, int width, int height, bool selected) override;
        void selectedRowsChanged (int row) override { owner->switchTo (row); }

        RootComponent* owner;
        const juce::StringArray pageNames { "Initial", "Preview", "Processing", "Browser", "Editor", "Engine Lab", "JUCE Editor", "Community", "Chat", "S-Mode", "Mentor" };
    };

    /** What goes on in the background: at most one of each, all three at the same time. */
    enum class Work
    {
        songs,  ///< The drums of one song or of a batch are being separated.
        stems,  ///< A song is being separated for S-Mode.
        slicing ///< The coordinator has a job, of one file or of a batch.
    };

    // Construction and layout (RootComponent.cpp)
    void addPages();
    std::unique_ptr<juce::Component> createMentorPage();
    void addTitleBar();
    void addConsole();
    void scheduleStartUpTasks();
    std::array<juce::Component*, numPages> getPages();
    void layOutTitleBar (juce::Rectangle<int> container);
    void toggleDeveloperView();
    void showWarning (const juce::String& title, const juce::String& text);

    /** Does nothing when the content is gone by then. */
    void callAfterDelay (int milliseconds, std::function<void()> function);

    // Navigation
    void showFirstPage();
    void leaveProcessingPage();

    /** Whether a result may take the user from the page in view. */
    bool userHasNothingToLose() const;

    // Pages: their callbacks, and the ways between the browser, the wave preview and the editors
    void connectPages();
    void connectEditors();
    void openInPreview (const juce::File& file);
    void openBatchInPreview (const std::vector<juce::File>& files);
    void showLoadedPreview();
    void handleEditorRequest (const juce::var& payload);
    void updateBrowserTile (const juce::AudioBuffer<float>& edited, const juce::String& samplePath, int sampleIndex);
    void chooseFile (const juce::String& title, const juce::File& startFolder, const juce::String& patterns, int kind, std::function<void (const juce::File&)> useAnswer);
    void chooseSongs();
    void chooseSamplesFolder();
    void chooseAudioFile (const juce::File& folder);

    // Songs: one file from the start page
    void takeFile (const juce::File& file);
    void separateSong (const juce::File& song);
    void showSeparatedSong (const FullSongService::Result& result);
    void refuseSongs (const juce::String& which, Work running);

    // Processing: a prepared selection becomes a job, and its slices go to the browser
    void resetProcessingPage (Work work, const juce::File& file, ProcessingMode mode);
    void showProgress (Work work, int percent);            ///< On the processing page, as long as that shows this work.
    void showStatus (Work work, const juce::String& text); ///< The same.
    void processSelection (const juce::File& exportedFile);
    void subscribeProcessing();
    void handleJobProgress (const juce::var& payload);
    void handleSlicerEvent (const juce::var& event);
    void handleJobResult (const juce::var& payload);
    void handleJobError (const juce::var& payload);
    void showSlices (const juce::File& folder, double bpm);
    void showJobFailure (const juce::String& reason);
    void showBrowserWhenReady (TaggedLog logLine);

    /** Books a result or an error of the coordinator: true when it answers the job of the batch. */
    bool claimAnswerForBatch();

    // Batch: several files from the start page
    void connectBatches();
    void showBatchPosition (const juce::File& file, int number, int numFiles);
    void takeFiles (const std::vector<juce::File>& files);
    void startBatchSeparation (const std::vector<juce::File>& songs);
    void showSeparatedBatch (const std::vector<juce::File>& drumStems, const BatchFailures& failures);
    void processBatch (const std::vector<WavePreviewPage::BatchExportItem>& exported);
    void showProcessedBatch (const std::optional<BatchFolder>& batch, const BatchFailures& failures);

    // SMode: the beginning and the end of a session
    void startSMode (const juce::File& song);

    /** Listens for the end of one workflow, and for no earlier one any more. */
    void awaitStems (const juce::String& lineWhenReady);
    void showStems (SModeService& session);
    void showFinishedStems (const juce::File& song); ///< Also when another song has taken their session.
    void showSModeFailure (const juce::String& reason);

    /** Inside a host the content can be built anew while a session goes on. False when none does. */
    bool showRunningSMode();
    void reconnectSMode();

    /** False when there is no S-Mode service. */
    bool restoreSMode (const juce::File& song, const std::vector<juce::File>& stems);
    void endSModeSession();
    void leaveSMode();

    // Restore: what outlasts the content inside a plug-in host
    void saveUIState();
    void restoreLastFolder();
    void restoreHostState();

    // Notices: updates, the tutorial and its nudge
    void subscribeNotices();
    void navigate (const juce::String& target);
    void closeUpdateDialog();
    void toggleMentor();
    juce::String getTutorialSection() const;
    void startNudging();
    void showNudge();

    //==============================================================================
    EventBus& bus_;
    NavModel navModel_ { *this };
    juce::ListBox navList_ { "Pages" };
    juce::Component pagesContainer_;

    InitialPage initial_;
    WavePreviewPage preview_;
    ProcessingPage processing_;
    SampleBrowserPage browser_;
    WaveEditorView editorView_;
    WaveEditorView juceEditor_; // opened by the "wave_editor.open" topic
    EngineLabPage engineLab_;
    CommunityPage community_;
    ChatPage chat_;
    std::unique_ptr<juce::Component> mentor_;
    SModePage smodePage_;

    DebugConsole debugConsole_;
    std::unique_ptr<MultiLogger> multiLogger_;
    bool developerView_ = false;
    int gesturePresses_ = 0;
    int gestureWindowMs_ = 2000;

    Kv5LookAndFeel lookAndFeel_;
    ExitButton exitButton_;
    PinButton pinButton_;
    SettingsButton settingsButton_;
    DragButton dragButton_;
    MentorButton mentorButton_;
    MentorNudge mentorNudge_;
    NudgeTimer nudgeTimer_;
    NotificationButton notificationButton_;
    std::unique_ptr<UpdateDialog> updateDialog_;
    std::unique_ptr<juce::FileChooser> chooser_;

    Subscriptions subscriptions_;
    Subscriptions smodeSubscriptions_; // for as long as one workflow runs
    Liveness alive_;

    int previousPage_ = startPage;
    int currentPage_ = startPage;
    int previousPageBeforeTutorial_ = startPage;

    BackgroundResults results_ { [this] { return userHasNothingToLose(); } };
    bool isChoosingSongs_ = false;
    std::optional<int> clicksBeforePreview_; // until HOME led there from work that goes on; empty after another way there

    bool separationDone_ = false;          // for what the start page took last, so that slices of it count as drums too
    bool previewIsDrumStem_ = true;        // else it is a song that is yet to be separated
    Work shownWork_ = Work::slicing;       // the one whose file the processing page names, and whose progress it shows
    std::map<Work, int> percentDone_;      // of each, shown or not
    bool isSingleJobRunning_ = false;      // until its answer has come
    std::optional<Liveness> earlyBrowser_; // from the end of a job's search for hits to the job's own end

    // Last, so that their threads end first.
    SeparationRunner separation_ { bus_ };
    BatchSeparation batchSeparation_ { separation_ };
    BatchProcessing batchProcessing_;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (RootComponent)
};

} // namespace kv5
