#pragma once

#include "ui/LookAndFeels.h"
#include "app/TitleBarButtons.h"
#include "core/DebugConsole.h"
#include "core/EventBus.h"
#include "core/Liveness.h"
#include "core/MultiLogger.h"
#include "community/ChatPage.h"
#include "community/CommunityPage.h"
#include "community/NotificationButton.h"
#include "community/UpdateDialog.h"
#include "editor/WaveEditorView.h"
#include "pages/browser/SampleBrowserPage.h"
#include "pages/smode/SModePage.h"
#include "pages/start/InitialPage.h"
#include "pages/start/ProcessingPage.h"
#include "pages/wavepreview/WavePreviewPage.h"
#include "separation/FullSongService.h"
#include "variations/EngineLabPage.h"

namespace kv5
{

class SModeService;

/** The whole content of the main window: eleven pages, one in view at a time, and the flows that lead from one to the next.

    Pages never switch pages themselves. They call a callback set here or publish on the event bus.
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

    /** Shows what is new in a newer version, else that this one is up to date. */
    void showUpdateDialog();

    /** True while songs of a batch are being separated or processed. */
    bool isBatchRunning() const noexcept { return batchSeparationActive_ || batchProcessingActive_; }

    //==============================================================================
    bool keyPressed (const juce::KeyPress&) override;
    void resized() override;
    void timerCallback() override;

    bool isInterestedInFileDrag (const juce::StringArray& files) override;
    void fileDragEnter (const juce::StringArray& files, int x, int y) override;
    void fileDragExit (const juce::StringArray& files) override;
    void filesDropped (const juce::StringArray& files, int x, int y) override;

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

    // Construction and teardown
    void addPages();
    std::unique_ptr<juce::Component> createMentorPage();
    void showFirstPage();
    void addTitleBar();
    void addConsole();
    void connectPages();
    void connectEditors();
    void unsubscribeAll();

    // Layout and navigation
    std::array<juce::Component*, numPages> getPages();
    void layOutTitleBar (juce::Rectangle<int> container);
    void toggleDeveloperView();
    void endSModeSession();
    void leaveSMode();
    void saveUIState();

    // Ways between the browser, the wave preview and the editors
    void openInPreview (const juce::File& file);
    void updateBrowserTile (const juce::AudioBuffer<float>& edited, const juce::String& samplePath, int sampleIndex);
    void chooseSamplesFolder();
    void chooseAudioFile (const juce::File& folder);

    // Update notice, tutorial and its nudge
    void subscribeNotices();
    void navigate (const juce::String& target);
    void closeUpdateDialog();
    void toggleMentor();
    juce::String getTutorialSection() const;
    void startNudging();
    void showNudge();

    //==============================================================================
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
    bool mentorVisited_ = false;
    NotificationButton notificationButton_;
    std::unique_ptr<UpdateDialog> updateDialog_;

    // Subscriptions; 0 means none.
    EventBus::HandlerId processingProgressSubId_ = 0;
    EventBus::HandlerId processingResultSubId_ = 0;
    EventBus::HandlerId processingVizSubId_ = 0;
    EventBus::HandlerId updateAvailableSubId_ = 0;
    EventBus::HandlerId waveEditorOpenSubId_ = 0;
    EventBus::HandlerId smodeReadySubId_ = 0;
    EventBus::HandlerId smodeErrorSubId_ = 0;
    EventBus::HandlerId stateRestoredSubId_ = 0;
    EventBus::HandlerId uiNavigateSubId_ = 0;

    Liveness alive_;

    int processMode_ = InitialPage::DrumStem;
    int previousPage_ = startPage;
    int currentPage_ = startPage;

    // Separation of one song
    std::unique_ptr<FullSongService> fullSongService_;
    std::unique_ptr<std::thread> separationThread_;
    std::atomic<bool> isSeparating_ { false };
    bool separationDone_ = false; // the previewed file is a drum stem that came out of a separation

    SModeService* smodeService_ = nullptr; // set while an S-Mode session is being made or shown

    // Batches
    std::vector<juce::File> batchSongFiles_;
    std::vector<juce::File> batchDrumStems_;
    int batchSeparationIndex_ = 0;
    std::atomic<bool> batchSeparationActive_ { false };
    std::vector<WavePreviewPage::BatchExportItem> batchExportItems_;
    int batchProcessIndex_ = 0;
    std::atomic<bool> batchProcessingActive_ { false };
    std::vector<juce::String> batchOutputDirs_;
    juce::File batchOutputFolder_;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (RootComponent)
};

} // namespace kv5
