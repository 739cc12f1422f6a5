#include "app/RootComponent.h"
#include "core/AppAccess.h"
#include "core/TaggedLog.h"
#include "core/WebLink.h"
#include "community/mentor/MentorService.h"
#include "community/UpdateCheckService.h"

namespace kv5
{

namespace
{
constexpr int firstNudgeMs = 60000;
constexpr int nudgeIntervalMs = 180000;
constexpr int nudgeVisibleMs = 8000;

constexpr TaggedLog logLine { "[RootComponent] " };
} // namespace

void RootComponent::subscribeNotices()
{
    subscriptions_.add (bus_, "update.available", [this] (const juce::var& payload)
                        {
                            logLine ("Received update.available event");
                            handleUpdateAvailable (payload);
                        });

    subscriptions_.add (bus_, "ui.navigate", [this] (const juce::var& payload) { navigate (payload.toString()); });
}

void RootComponent::navigate (const juce::String& target)
{
    logLine ("ui.navigate -> " + target);

    if (target == "back")
        switchTo (previousPage_);
    else if (target == "mentor")
        switchTo (tutorialPage);
}

//==============================================================================
void RootComponent::handleUpdateAvailable (const juce::var&)
{
    logLine ("=== handleUpdateAvailable START ===");

    if (AppAccess::isStandalone()) // a host updates its plug-ins itself
    {
        auto* updates = AppAccess::service<UpdateCheckService> ("update_checker");

        if (updates == nullptr)
        {
            logLine ("  ERROR: update_checker service not found");
            return;
        }

        const auto& version = updates->getUpdateInfo().latestVersion;

        if (updates->wasDismissed (version))
        {
            logLine ("v" + juce::String (version) + " was dismissed - keeping button UpToDate");
        }
        else
        {
            logLine ("  Setting NotificationButton to UpdateAvailable, version: " + juce::String (version));
            notificationButton_.setMode (NotificationButton::UpdateAvailable);
            resized();
            logLine ("  Auto-showing UpdateDialog (not dismissed)");
            showUpdateDialog();
        }
    }

    logLine ("=== handleUpdateAvailable END ===");
}

void RootComponent::showUpdateDialog()
{
    logLine ("=== showUpdateDialog START ===");

    if (! AppAccess::isStandalone())
        return;

    auto* updates = AppAccess::service<UpdateCheckService> ("update_checker");

    if (updates == nullptr || ! updates->getUpdateInfo().updateAvailable)
    {
        logLine ("  No update available, showing version info alert");
        const auto isUpToDate = updates != nullptr && updates->getUpdateInfo().wasAnswered;
        showMessage (juce::MessageBoxIconType::InfoIcon, "Korvane 5",
                     "You are running v" + juce::JUCEApplicationBase::getInstance()->getApplicationVersion() + "\n\n"
                         + (isUpToDate ? "You're up to date!" : "Could not check for updates."));
        return;
    }

    const auto info = updates->getUpdateInfo();
    logLine ("  Creating UpdateDialog for version: " + juce::String (info.latestVersion));
    updateDialog_ = std::make_unique<UpdateDialog> (info);

    updateDialog_->onUpdateNow = [this, updates, info]
    {
        if (! info.downloadUrl.empty())
        {
            logLine ("  Opening portal URL: " + juce::String (info.downloadUrl));
            openWebLink (info.downloadUrl);
        }

        updates->dismissVersion (info.latestVersion);
        notificationButton_.setMode (NotificationButton::UpToDate);
        closeUpdateDialog();
    };

    updateDialog_->onLater = [this, updates, info]
    {
        updates->dismissVersion (info.latestVersion);
        closeUpdateDialog();
    };

    addAndMakeVisible (*updateDialog_);
    updateDialog_->setCentrePosition (getWidth() / 2, getHeight() / 2);
    logLine ("=== showUpdateDialog END ===");
}

void RootComponent::closeUpdateDialog()
{
    // One of the dialog's own buttons is calling, so the dialog goes out of view now and is deleted after the call.
    removeChildComponent (updateDialog_.get());
    juce::MessageManager::callAsync ([dialog = std::shared_ptr<UpdateDialog> (std::move (updateDialog_))] {});
}

//==============================================================================
void RootComponent::toggleMentor()
{
    if (currentPage_ != tutorialPage)
    {
        openMentorForCurrentPage();
        return;
    }

    juce::Logger::writeToLog ("[MentorButton] toggle: returning to previousPage=" + juce::String (previousPage_));
    switchTo (previousPage_);
}

juce::String RootComponent::getTutorialSection() const
{
    switch (currentPage_)
    {
        case wavePreviewPage:  return "drumstem";
        case processingPage:   return "fullsong";
        case browserPage:      return browser_.isInLibraryMode() ? "drumlib" : "samplebrowser";
        case editorPage:
        case secondEditorPage: return "waveeditor";
        case sModePage:        return "smode";
        default:               return "getting_started";
    }
}

void RootComponent::openMentorForCurrentPage()
{
    const auto sectionId = getTutorialSection();
    juce::Logger::writeToLog ("[MentorButton] clicked currentPage=" + juce::String (currentPage_) + " -> section=" + sectionId);

    if (const auto* service = AppAccess::service<MentorService> ("mentor"))
        requestSuggestedLesson (*service, bus_, sectionId);

    bus_.publish ("mentor.setContextSection", sectionId);
    switchTo (tutorialPage);

    nudgeTimer_.stopTimer(); // for good, since only a nudge starts it again
    mentorNudge_.setVisible (false);
}

//==============================================================================
void RootComponent::startNudging()
{
    nudgeTimer_.onTick = [this] { showNudge(); };
    nudgeTimer_.startTimer (firstNudgeMs);
}

void RootComponent::showNudge()
{
    juce::Logger::writeToLog ("[MentorNudge] showing periodic nudge");
    mentorNudge_.setVisible (true);
    mentorNudge_.toFront (false);

    callAfterDelay (nudgeVisibleMs, [this] { mentorNudge_.setVisible (false); });
    nudgeTimer_.startTimer (nudgeIntervalMs);
}

} // namespace kv5
