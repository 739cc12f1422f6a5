#include "app/RootComponent.h"
#include "core/AppAccess.h"
#include "core/Text.h"
#include "audio/MidiMappingService.h"
#include "separation/SModeService.h"

namespace kv5
{

namespace
{
void log (const juce::String& text)
{
    juce::Logger::writeToLog ("[Navigation] " + text);
}

/** The S-Mode service while it holds the stems of a song, else null. */
SModeService* findSModeSession()
{
    auto* service = AppAccess::service<SModeService> ("smode");
    return service != nullptr && service->stemsReady && ! service->model.stems.empty() ? service : nullptr;
}

bool hasAudio (const SModeSegmentModel& model)
{
    return std::any_of (model.stems.begin(), model.stems.end(), [] (const auto& stem) { return stem.audio->getNumSamples() > 0; });
}
} // namespace

//==============================================================================
void RootComponent::NavModel::paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool selected)
{
    g.fillAll (selected ? juce::Colours::darkgrey : juce::Colours::transparentBlack);
    g.setColour (juce::Colours::white);
    g.drawText (pageNames[row], 6, 0, width - 12, height, juce::Justification::centredLeft, true);
}

void RootComponent::showFirstPage()
{
    // Inside a host the content can be built anew while a session goes on.
    if (auto* session = findSModeSession(); session != nullptr && hasAudio (session->model))
    {
        juce::Logger::writeToLog (utf8 ("🔄 [RootComponent] S-Mode already active with audio — restoring UI"));
        smodeService_ = session;
        smodePage_.onStemsReady (*session);
        switchTo (sModePage);
        return;
    }

    juce::Logger::writeToLog (utf8 ("🔄 [RootComponent] Switching to initial page"));
    switchTo (startPage);
}

void RootComponent::switchTo (int page)
{
    log ("switchTo(" + juce::String (page) + ") called, from page " + juce::String (currentPage_));

    if (page != currentPage_)
    {
        previousPage_ = currentPage_;
        currentPage_ = page;
        log ("Updated history: previousPage=" + juce::String (previousPage_) + ", currentPage=" + juce::String (currentPage_));
    }

    const auto browserVisible = browser_.isVisible();
    log ("browserVisible=" + yesOrNo (browserVisible) + " targetNotBrowser=" + yesOrNo (page != browserPage));

    if (browserVisible && page != browserPage)
    {
        log ("Leaving Sample Browser - stopping background work");
        browser_.stopBackgroundWork();
    }

    if (page == startPage)
        endSModeSession();

    for (int i = 0; i < pagesContainer_.getNumChildComponents(); ++i)
        pagesContainer_.getChildComponent (i)->setVisible (i == page);

    // Selecting another row calls back into this function once, which then finds the page already current.
    if (juce::isPositiveAndBelow (page, navModel_.getNumRows()))
        navList_.selectRow (page, false, true);

    auto& state = ServiceLocator::uiState_;
    state.currentPage = currentPage_;
    state.previousPage = previousPage_;
    state.browserFolder = browser_.getCurrentFolder().getFullPathName();
    state.libraryMode = browser_.isInLibraryMode();
    state.lastFolder = browser_.getLibraryFolder().getFullPathName();
    state.hasState = true;

    log ("switchTo(" + juce::String (page) + ") completed");
}

void RootComponent::endSModeSession()
{
    if (AppAccess::registry() == nullptr)
        return;

    // The history is still empty when the content was built anew over a running session.
    if (previousPage_ == startPage && currentPage_ == startPage && findSModeSession() != nullptr)
    {
        log (utf8 ("switchTo(0): SKIPPING S-Mode reset — active session exists (editor reconnect)"));
        return;
    }

    // First, because the sampler plays from the stems that go with the session.
    if (auto* midi = AppAccess::service<MidiMappingService> ("midi_mapping"); midi != nullptr && midi->hasSModeModel())
    {
        midi->setSModeModel (nullptr);
        log (utf8 ("Returned to InitialPage — MIDI disconnected from S-Mode"));
    }

    if (auto* service = AppAccess::service<SModeService> ("smode"))
        service->reset();

    smodeService_ = nullptr;
}

void RootComponent::leaveSMode()
{
    if (auto* midi = AppAccess::service<MidiMappingService> ("midi_mapping"))
    {
        midi->stopAllVoices();
        midi->setSModeModel (nullptr);
    }

    if (auto* service = AppAccess::service<SModeService> ("smode"))
    {
        service->reset();
        juce::Logger::writeToLog ("[MainWindow] S-Mode fully reset on Back");
    }

    smodeService_ = nullptr;
    switchTo (startPage);
}

void RootComponent::saveUIState()
{
    auto& state = ServiceLocator::uiState_;
    state.libraryMode = browser_.isInLibraryMode();
    state.lastFolder = (state.libraryMode ? browser_.getLibraryFolder() : browser_.getCurrentFolder()).getFullPathName();
    state.lastPage = currentPage_;

    juce::Logger::writeToLog (utf8 ("🔧 [RootComponent] Saved UIState: libraryMode=") + (state.libraryMode ? "true" : "false") + " folder=" + state.lastFolder);
}

} // namespace kv5
