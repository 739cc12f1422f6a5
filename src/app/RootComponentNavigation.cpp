#include "app/RootComponent.h"
#include "core/ServiceLocator.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "ui/SecondClick.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[Navigation] " };

int countClicks()
{
    const auto& desktop = juce::Desktop::getInstance();
    return desktop.getMouseButtonClickCounter() + desktop.getMouseWheelMoveCounter();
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
    // A switch notes the browser's folder, but that of the content before this one is yet to be restored.
    auto& state = ServiceLocator::uiState_;
    const juce::ScopedValueSetter<juce::String> keepFolder (state.lastFolder, state.lastFolder);
    const juce::ScopedValueSetter<bool> keepMode (state.libraryMode, state.libraryMode);

    if (showRunningSMode())
        return;

    juce::Logger::writeToLog (utf8 ("🔄 [RootComponent] Switching to initial page"));
    switchTo (startPage);
}

void RootComponent::switchTo (int page)
{
    logLine ("switchTo(" + juce::String (page) + ") called, from page " + juce::String (currentPage_));
    const auto isBackFromTutorial = currentPage_ == tutorialPage && page == previousPage_;
    const auto isWayHome = isBackFromTutorial || (page == startPage && currentPage_ != startPage);

    if (page != currentPage_)
    {
        // A page that returns to the one before it must not lead into the tutorials, whose only way out leads back to it.
        if (page == tutorialPage)
            previousPageBeforeTutorial_ = previousPage_;

        previousPage_ = isBackFromTutorial ? previousPageBeforeTutorial_ : currentPage_;
        currentPage_ = page;
        logLine ("Updated history: previousPage=" + juce::String (previousPage_) + ", currentPage=" + juce::String (currentPage_));
        ignoreSecondClick (*this);
    }

    const auto browserVisible = browser_.isVisible();
    logLine ("browserVisible=" + yesOrNo (browserVisible) + " targetNotBrowser=" + yesOrNo (page != browserPage));

    if (browserVisible && page != browserPage)
    {
        logLine ("Leaving Sample Browser - stopping background work");
        browser_.stopBackgroundWork();
    }

    if (page == startPage)
        endSModeSession();

    for (int i = 0; i < pagesContainer_.getNumChildComponents(); ++i)
        pagesContainer_.getChildComponent (i)->setVisible (i == page);

    if (hasKeyboardFocus (false)) // left here by the page before
        focusGained (focusChangedDirectly);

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

    logLine ("switchTo(" + juce::String (page) + ") completed");

    if (isWayHome)
        results_.userCameHome ([this, page] { return currentPage_ == page; });
}

/** The computer's keys play what the page in view holds, whichever way led there. */
void RootComponent::focusGained (FocusChangeType cause)
{
    if (cause == focusChangedByTabKey)
        return; // or Shift+Tab would never get past the page

    for (auto* page : std::initializer_list<juce::Component*> { &browser_, &smodePage_ })
        if (page->isShowing())
            page->grabKeyboardFocus();
}

void RootComponent::leaveProcessingPage()
{
    switchTo (preview_.isEmpty() ? startPage : wavePreviewPage); // back to the file that is being cut

    // A separation that fails turns to another page. A job doesn't, and its file may now be prepared anew.
    if (shownWork_ != Work::slicing || isSingleJobRunning_ || batchProcessing_.isActive())
        clicksBeforePreview_ = countClicks();
}

bool RootComponent::userHasNothingToLose() const
{
    switch (currentPage_)
    {
        case startPage:       return ! isChoosingSongs_; // the chosen ones would take the result's place
        case processingPage:  return browser_.onGridReady == nullptr; // else it is about to give way to slices
        case browserPage:     return browser_.getCurrentFolder() == juce::File() && ! browser_.isInLibraryMode(); // it only waits for a job's slices
        case wavePreviewPage: return preview_.isEmpty() || clicksBeforePreview_ == countClicks();
        default:              return false;
    }
}

} // namespace kv5
