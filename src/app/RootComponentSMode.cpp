#include "app/RootComponent.h"
#include "core/AppAccess.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "audio/MidiMappingService.h"
#include "separation/SModeService.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logWindow { "[MainWindow] " };
constexpr TaggedLog logRoot { "[RootComponent] " };
constexpr TaggedLog logNavigation { "[Navigation] " };

SModeService* findService()
{
    return AppAccess::service<SModeService> ("smode");
}

/** The service while it holds the stems of a song, else null. */
SModeService* findSession()
{
    auto* service = findService();
    return service != nullptr && service->stemsReady ? service : nullptr;
}
} // namespace

//==============================================================================
void RootComponent::startSMode (const juce::File& song)
{
    logWindow ("S-Mode - starting 4-stem ONNX separation");
    auto* service = findService();

    if (service == nullptr)
    {
        showSModeFailure ("S-Mode is not available");
        return;
    }

    if (service->isSeparating())
    {
        refuseSongs (song.getFileName(), Work::stems);
        return;
    }

    awaitStems ("[MainWindow] S-Mode workflow ready - switching to SModePage");
    resetProcessingPage (Work::stems, song, ProcessingMode::FullSong);
    switchTo (processingPage);

    smodeSubscriptions_.add (bus_, "smode.separation.progress", [this] (const juce::var& percent) { showProgress (Work::stems, percent); });
    smodeSubscriptions_.add (bus_, "smode.separation.message", [this] (const juce::var& text) { showStatus (Work::stems, text.toString()); });
    service->startWorkflow (song);
}

void RootComponent::awaitStems (const juce::String& lineWhenReady)
{
    smodeSubscriptions_.clear();
    smodeSubscriptions_.add (bus_, "smode.workflow.error", [this] (const juce::var& reason)
                             {
                                 smodeSubscriptions_.clear();
                                 results_.add ({ [this, text = reason.toString()] { showSModeFailure (text); } });
                             });
    smodeSubscriptions_.add (bus_, "smode.workflow.ready", [this, lineWhenReady] (const juce::var&)
                             {
                                 smodeSubscriptions_.clear();

                                 if (lineWhenReady.isNotEmpty())
                                     juce::Logger::writeToLog (lineWhenReady);

                                 if (const auto* service = findService())
                                     results_.add ({ [this, song = service->sourceFile] { showFinishedStems (song); }, BackgroundResults::stems });
                             });
}

void RootComponent::showFinishedStems (const juce::File& song)
{
    if (auto* session = findSession(); session != nullptr && session->sourceFile == song)
        showStems (*session);
    else
        startSMode (song); // another one has taken the session, but the stems are still in the cache
}

void RootComponent::showStems (SModeService& session)
{
    smodePage_.onStemsReady (session);
    switchTo (sModePage);
    smodePage_.resized(); // for the new lanes
    smodePage_.repaint();
}

void RootComponent::showSModeFailure (const juce::String& reason)
{
    juce::Logger::writeToLog (utf8 ("❌ [MainWindow] S-Mode error: ") + reason);
    showWarning ("S-Mode Failed", "Could not separate stems:\n" + reason);
    switchTo (startPage);
}

//==============================================================================
bool RootComponent::showRunningSMode()
{
    auto* session = findSession();

    if (session == nullptr)
        return false;

    juce::Logger::writeToLog (utf8 ("🔄 [RootComponent] S-Mode already active with audio — restoring UI"));
    showStems (*session);
    return true;
}

void RootComponent::reconnectSMode()
{
    // The user may have begun something else by now, and a way home ends the session. A new one has a result of its own.
    results_.add ({ [this]
                    {
                        if (auto* session = findSession(); session != nullptr && ! results_.isWaiting (BackgroundResults::stems))
                        {
                            logRoot ("Reconnecting S-Mode UI to existing session (" + juce::String (session->model.stems.size()) + " stems)");
                            showStems (*session);
                        }
                    } });
}

bool RootComponent::restoreSMode (const juce::File& song, const std::vector<juce::File>& stems)
{
    logRoot ("Restoring S-Mode session...");
    auto* service = findService();

    if (service == nullptr)
        return false;

    switchTo (startPage); // where the stems are shown as soon as they are ready

    if (! stems.empty() && std::all_of (stems.begin(), stems.end(), std::mem_fn (&juce::File::existsAsFile)))
    {
        logRoot ("S-Mode fast restore: " + juce::String (stems.size()) + " stems on disk");
        awaitStems (utf8 ("[RootComponent] S-Mode restore ready — switching to page 9"));
        service->sourceFile = song;
        service->loadStemAudio (stems);
        return true;
    }

    logRoot (utf8 ("S-Mode stems missing — re-separating"));

    if (song.existsAsFile())
    {
        awaitStems ({});
        service->startWorkflow (song);
    }

    return true;
}

//==============================================================================
void RootComponent::endSModeSession()
{
    if (AppAccess::registry() == nullptr || results_.isWaiting (BackgroundResults::stems)) // for this way home, which shows them
        return;

    // The history is still empty when the content was built anew over a running session.
    if (previousPage_ == startPage && currentPage_ == startPage && findSession() != nullptr)
    {
        logNavigation (utf8 ("switchTo(0): SKIPPING S-Mode reset — active session exists (editor reconnect)"));
        return;
    }

    // First, because the sampler plays from the stems that go with the session.
    if (auto* midi = AppAccess::service<MidiMappingService> ("midi_mapping"); midi != nullptr && midi->hasSModeModel())
    {
        midi->setSModeModel (nullptr);
        logNavigation (utf8 ("Returned to InitialPage — MIDI disconnected from S-Mode"));
    }

    if (auto* service = findService())
        service->reset();
}

void RootComponent::leaveSMode()
{
    if (auto* midi = AppAccess::service<MidiMappingService> ("midi_mapping"))
    {
        midi->stopAllVoices();
        midi->setSModeModel (nullptr);
    }

    if (auto* service = findService())
    {
        service->reset();
        logWindow ("S-Mode fully reset on Back");
    }

    switchTo (startPage);
}

} // namespace kv5
