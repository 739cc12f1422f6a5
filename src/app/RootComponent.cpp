#include "app/RootComponent.h"
#include "app/StepLog.h"
#include "core/AppAccess.h"
#include "core/DebugFlags.h"
#include "core/RelayLogger.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "community/mentor/MentorPage.h"
#include "community/mentor/MentorService.h"

namespace kv5
{

namespace
{
const juce::String tag ("[RootComponent]");

// F12 pressed so often within gestureWindowMs_ toggles the developer view.
constexpr int gesturePressesNeeded = 5;

constexpr int preloadDelayMs = 300;
constexpr int reconnectDelayMs = 100;

constexpr int developerStrip = 180; // width of the navigation list and height of the console
constexpr int titleStrip = 28;
constexpr int titleButtonSize = 20;
constexpr int titleButtonSpacing = 26;

EventBus& requireBus()
{
    if (auto* bus = AppAccess::bus())
        return *bus;

    throw std::logic_error ("The window's content needs an event bus");
}

constexpr TaggedLog logLine { "[RootComponent] " };
} // namespace

//==============================================================================
RootComponent::RootComponent()
try : bus_ (requireBus()), smodePage_ (bus_)
{
    setWantsKeyboardFocus (true); // the window hands it over once it shows

    juce::LookAndFeel::setDefaultLookAndFeel (&lookAndFeel_);

    loggedStep (tag, "Adding the pages", [this] { addPages(); });
    loggedStep (tag, "Showing the first page", [this] { showFirstPage(); });
    loggedStep (tag, "Adding the title bar", [this] { addTitleBar(); });
    loggedStep (tag, "Subscribing to notices", [this] { subscribeNotices(); });
    loggedStep (tag, "Connecting the pages", [this] { connectPages(); });

    // After all that can fail: a constructor that fails later on would leave the log with a console that is gone.
    addConsole();
    scheduleStartUpTasks();
}
catch (...)
{
    logConstructorException (tag);
}

void RootComponent::addPages()
{
    addAndMakeVisible (navList_);
    navList_.setModel (&navModel_);
    navList_.setRowHeight (26);
    navList_.setVisible (developerView_);

    addAndMakeVisible (pagesContainer_);
    pagesContainer_.setInterceptsMouseClicks (false, true);

    mentor_ = createMentorPage();
    initial_.setVisible (true);

    // The child index is the page index.
    for (auto* page : getPages())
        pagesContainer_.addChildComponent (page);
}

std::array<juce::Component*, RootComponent::numPages> RootComponent::getPages()
{
    return { &initial_, &preview_, &processing_, &browser_, &editorView_, &engineLab_, &juceEditor_, &community_, &chat_, &smodePage_, mentor_.get() };
}

std::unique_ptr<juce::Component> RootComponent::createMentorPage()
{
    juce::Logger::writeToLog (utf8 ("🎓 [RootComponent] Adding mentor page (index 10)"));

    if (auto* service = AppAccess::service<MentorService> ("mentor"))
        return std::make_unique<MentorPage> (*service, bus_);

    if (AppAccess::registry() != nullptr)
        logLine ("WARNING: MentorService not registered - mentor page will be empty placeholder");

    return std::make_unique<juce::Component>();
}

void RootComponent::addTitleBar()
{
    for (auto* button : std::initializer_list<juce::Button*> { &exitButton_, &pinButton_, &settingsButton_, &dragButton_, &mentorButton_ })
        addAndMakeVisible (button);

    mentorButton_.onClick = [this] { toggleMentor(); };

    addChildComponent (mentorNudge_);
    mentorNudge_.onClick = [] { juce::Logger::writeToLog ("[MentorNudge] dismissed by click"); };
    startNudging();

    addAndMakeVisible (notificationButton_);
    notificationButton_.onClick = [this]
    {
        logLine ("NotificationButton clicked");
        showUpdateDialog();
    };
}

void RootComponent::addConsole()
{
    addChildComponent (debugConsole_);
    debugConsole_.setVisible (developerView_);

    const auto insidePluginHost = ! AppAccess::isStandalone();
    const auto file = MultiLogger::consoleLogFile (insidePluginHost);
    multiLogger_ = std::make_unique<MultiLogger> (debugConsole_, file);
    RelayLogger::shared().setTarget ([logger = multiLogger_.get()] (const juce::String& line) { logger->logMessage (line); });
    juce::Logger::writeToLog ("[MainWindow] MultiLogger set (plugin=" + yesOrNo (insidePluginHost) + "). Log file: " + file.getFullPathName());

    browser_.logMLStatus();
}

void RootComponent::scheduleStartUpTasks()
{
    logLine ("Scheduling deferred GIF preload (300ms)...");
    callAfterDelay (preloadDelayMs, [this]
                    {
                        logLine ("Deferred GIF preload starting...");
                        processing_.preloadResources();
                        logLine ("Deferred GIF preload complete");
                    });

    subscriptions_.add (bus_, "state.restored", [this] (const juce::var&) { restoreHostState(); });
    callAfterDelay (reconnectDelayMs, [this] { reconnectSMode(); });
}

void RootComponent::attachBus()
{
    subscriptions_.add (bus_, "wave_editor.open", [this] (const juce::var& payload) { handleEditorRequest (payload); });
    subscribeProcessing();
    restoreLastFolder();
}

RootComponent::~RootComponent()
{
    juce::Logger::writeToLog (utf8 ("🔧 [RootComponent] === DESTRUCTOR START ==="));

    juce::LookAndFeel::setDefaultLookAndFeel (nullptr);
    setWantsKeyboardFocus (false); // or focusGained() would ask pages that are gone
    giveAwayKeyboardFocus(); // or a field would do so while its page is half gone, which still hears of it
    alive_.expire();
    subscriptions_.clear();
    smodeSubscriptions_.clear();
    saveUIState();
    stopTimer();

    // Waits for lines in flight, so that none reaches the console while it is destroyed.
    RelayLogger::shared().setTarget (nullptr);
    DebugFlags::enabled() = false; // the next window of this process starts without the developer view
    juce::Logger::writeToLog (utf8 ("🔧 [RootComponent] === DESTRUCTOR END ==="));
}

//==============================================================================
void RootComponent::showMessage (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text)
{
    juce::AlertWindow::showMessageBoxAsync (icon, title, text, "OK", this);
}

void RootComponent::showWarning (const juce::String& title, const juce::String& text)
{
    showMessage (juce::MessageBoxIconType::WarningIcon, title, FullSongService::withAdvice (text));
}

void RootComponent::callAfterDelay (int milliseconds, std::function<void()> function)
{
    juce::Timer::callAfterDelay (milliseconds, [alive = alive_.token(), delayed = std::move (function)]
                                 {
                                     if (alive)
                                         delayed();
                                 });
}

//==============================================================================
bool RootComponent::keyPressed (const juce::KeyPress& key)
{
    if (key.getKeyCode() != juce::KeyPress::F12Key)
        return juce::Component::keyPressed (key);

    if (gesturePresses_ == 0)
        startTimer (gestureWindowMs_);

    if (++gesturePresses_ < gesturePressesNeeded)
        return juce::Component::keyPressed (key);

    timerCallback();
    toggleDeveloperView();
    return true;
}

void RootComponent::timerCallback()
{
    gesturePresses_ = 0;
    stopTimer();
}

void RootComponent::toggleDeveloperView()
{
    developerView_ = ! developerView_;
    DebugFlags::enabled() = developerView_;
    navList_.setVisible (developerView_);
    debugConsole_.setVisible (developerView_);
    resized();
}

//==============================================================================
void RootComponent::resized()
{
    const auto bounds = getLocalBounds();
    const auto pagesHeight = developerView_ ? bounds.getHeight() - developerStrip : bounds.getHeight();
    auto pages = bounds.withHeight (pagesHeight);

    // reduced() stops at a size of 0, however small or negative the area is.
    navList_.setBounds (navList_.isVisible() ? pages.removeFromLeft (developerStrip).reduced (4) : juce::Rectangle<int>());
    pagesContainer_.setBounds (pages.reduced (4));
    debugConsole_.setBounds (bounds.withTop (pagesHeight));

    layOutTitleBar (pagesContainer_.getBounds());

    auto pageArea = pagesContainer_.getLocalBounds();

    // In narrow windows the title bar would lie over controls of the pages or touch them, with the button that quits among them.
    if (pageArea.getWidth() < 1080)
        pageArea.removeFromTop (titleStrip);

    for (auto* page : getPages())
        page->setBounds (pageArea);
}

void RootComponent::layOutTitleBar (juce::Rectangle<int> container)
{
    const auto top = container.getY() + std::min (container.getHeight(), titleStrip) / 2 - titleButtonSize / 2;
    auto x = container.getX() + container.getWidth() / 2 - 62;

    for (auto* button : std::initializer_list<juce::Button*> { &pinButton_, &settingsButton_, &dragButton_, &mentorButton_, &exitButton_ })
    {
        button->setBounds (x, top, titleButtonSize, titleButtonSize);
        x += titleButtonSpacing;
    }

    notificationButton_.setBounds (container.getRight() - 28, top, titleButtonSize, titleButtonSize);

    constexpr int nudgeWidth = 210, nudgeHeight = 42, margin = 8;
    const auto nudgeX = std::min (getWidth() - nudgeWidth - margin, mentorButton_.getBounds().getCentreX() - nudgeWidth / 2);
    mentorNudge_.setBounds (std::max (margin, nudgeX), mentorButton_.getBottom() + 6, nudgeWidth, nudgeHeight);
}

//==============================================================================
bool RootComponent::isInterestedInFileDrag (const juce::StringArray& files)
{
    logLine ("=== isInterestedInFileDrag === page=" + juce::String (currentPage_));

    for (int i = 0; i < files.size(); ++i)
        logLine ("  file[" + juce::String (i) + "]: " + files[i]);

    if (currentPage_ != startPage)
    {
        logLine ("  NOT on InitialPage, ignoring drag");
        return false;
    }

    const auto interested = initial_.isInterestedInFileDrag (files);
    logLine ("  InitialPage interested: " + yesOrNo (interested));
    return interested;
}

void RootComponent::fileDragEnter (const juce::StringArray&, int, int)
{
    logLine ("fileDragEnter called - forwarding to InitialPage");

    if (currentPage_ == startPage)
        initial_.setDragHighlight (true);
}

void RootComponent::fileDragExit (const juce::StringArray&)
{
    logLine ("fileDragExit called - forwarding to InitialPage");

    if (currentPage_ == startPage)
        initial_.setDragHighlight (false);
}

void RootComponent::filesDropped (const juce::StringArray& files, int x, int y)
{
    logLine ("filesDropped called - forwarding to InitialPage");

    if (currentPage_ == startPage)
        initial_.filesDropped (files, x, y);
}

/** The picture of a dragged tile takes the keyboard and hands it to nobody. */
void RootComponent::dragOperationEnded (const juce::DragAndDropTarget::SourceDetails&)
{
    if (browser_.isShowing() && ! browser_.isCurrentlyBlockedByAnotherModalComponent())
        browser_.grabKeyboardFocus();
}

} // namespace kv5
