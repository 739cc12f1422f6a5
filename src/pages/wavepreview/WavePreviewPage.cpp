#include "pages/wavepreview/WavePreviewPage.h"

#include "ui/FocusOutline.h"
#include "ui/SecondClick.h"

namespace kv5
{

static constexpr int playheadIntervalMs = 16;
static constexpr int loopSearchDelayMs = 300; // lets a drag come to rest
static constexpr double zoomedBars = 2.0;

WavePreviewPage::WavePreviewPage()
{
    setOpaque (true);
    setWantsKeyboardFocus (true); // or it would fall to the first button, and Return would go HOME
    addHeader();

    addAndMakeVisible (waveform_);
    addAndMakeVisible (overlay_);
    addChildComponent (scrollBar_);
    scrollBar_.setAutoHide (false);
    scrollBar_.addListener (this);
    connectOverlay();

    addTransport();
    connectPanels();
    addChildComponent (guide_);

    for (auto* child : getChildren())
        if (dynamic_cast<juce::Button*> (child) != nullptr)
            outlineKeyboardFocus (*child);

    setLookAndFeel (&look_);
    refresh();
}

WavePreviewPage::~WavePreviewPage()
{
    // All are told before the first is waited for.
    for (auto* worker : { &loader_, &gridFitter_, &batchAnalyser_, &exporter_ })
        worker->cancel();

    setLookAndFeel (nullptr);
}

void WavePreviewPage::connectPanels()
{
    lengthPanel_.onSelectAll = [this] { shown().plan.selectAll(); selectionEdited(); };

    tempoPanel_.onTempo = [this] (double bpm) { shown().plan.setTempo (bpm); gridEdited(); };
    tempoPanel_.onTappedTempo = [this] (double bpm) { shown().plan.tapTempo (bpm); gridEdited(); };
    tempoPanel_.onDetectedTempo = [this] (double bpm) { shown().plan.chooseTempo (bpm); gridEdited(); };
    tempoPanel_.onScaleTempo = [this] (double factor) { shown().plan.scaleTempo (factor); gridEdited(); };
    tempoPanel_.onMeasure = [this] (int beats) { shown().plan.setBeatsPerBar (beats); gridEdited(); };
    tempoPanel_.onToggleGrid = [this] { showsGrid_ = ! showsGrid_; refresh(); };
    tempoPanel_.onToggleLock = [this] { shown().plan.setLocked (! shown().plan.isLocked()); refresh(); };
    tempoPanel_.onToggleZoom = slicePanel_.onToggleZoom = [this] { toggleZoom(); };

    dynamicsPanel_.onChange = [this] (const ProcessingParams& params) { shown().sound.dynamics = params; applySound(); };
    dynamicsPanel_.onWarning = [this] (const juce::String& title, const juce::String& text) { showWarning (title, text); };

    slicePanel_.onMode = [this] (bool isAuto) { shown().plan.setAutoMode (isAuto); refresh(); };
    slicePanel_.onGranularity = [this] (SlicePlan::Granularity granularity) { shown().plan.setGranularity (granularity); refresh(); };

    for (auto* panel : getPanels())
        addChildComponent (panel);

    continueButton_.onClick = [this] { goOn(); };
    processButton_.onClick = [this] { startExport(); };

    for (auto* button : { &continueButton_, &processButton_ })
    {
        WavePreviewLook::makePrimary (*button);
        addChildComponent (button);
    }

    processButton_.setColour (juce::TextButton::buttonColourId, WavePreviewLook::gold);
}

void WavePreviewPage::connectOverlay()
{
    overlay_.onSelect = [this] (Span span) { cancelLoopSearch(); shown().plan.select (span); refresh(); };
    overlay_.onSelectionEnded = [this] { selectionEdited(); };
    overlay_.onDownbeatMoved = [this] (double seconds) { shown().plan.setDownbeat (seconds); gridEdited(); };
    overlay_.onSliceClicked = [this] (Span slice) { play (slice, false); };
    overlay_.onErase = [this] (Span span) { shown().plan.erase (span); refresh(); };

    overlay_.onBoundaryMoved = [this] (double from, double to)
    {
        const auto reached = shown().plan.moveBoundary (from, to);
        refresh();
        return reached;
    };
}

void WavePreviewPage::showWarning (const juce::String& title, const juce::String& text)
{
    juce::AlertWindow::showMessageBoxAsync (juce::MessageBoxIconType::WarningIcon, title, text, "OK");
}

void WavePreviewPage::visibilityChanged()
{
    if (! isVisible())
    {
        player_.detach();
        followPlayback();
    }
    else if (std::exchange (batchPaused_, false))
    {
        analyseBatch();
    }
}

//==============================================================================
void WavePreviewPage::goToStep (PreparationStep step)
{
    step_ = step;
    guide_.showIfUnseen (step);
    applySound();
    refresh();
}

void WavePreviewPage::goOn()
{
    if (step_ == PreparationStep::length)
        findLoops();

    if (step_ != PreparationStep::slice)
        goToStep ((PreparationStep) ((int) step_ + 1));

    ignoreSecondClick (*this);
}

void WavePreviewPage::goHome()
{
    exporter_.cancel();
    exportStatus_.clear();
    batchAnalyser_.cancel();
    batchPaused_ = batchMode_;
    cancelLoopSearch();

    player_.detach();
    followPlayback();

    shown().plan.selectAll();
    zoomed_ = false;
    goToStep (PreparationStep::length);

    if (onHome)
        onHome();
}

void WavePreviewPage::gridEdited()
{
    cancelLoopSearch();
    startTimer (loopSearchTimer, loopSearchDelayMs);
    refresh();
}

void WavePreviewPage::selectionEdited()
{
    cancelLoopSearch();

    if (player_.isLooping())
        play (shown().plan.getSelection(), true);

    refresh();
}

void WavePreviewPage::toggleZoom()
{
    const auto& plan = shown().plan;

    // Fixed here, so that the waveform stands still while the tempo is changed.
    zoomSeconds_ = std::min (zoomedBars * getBarSeconds (plan.getGrid()), plan.getSelection().getLength() / 2.0);
    zoomStart_ = playhead_.value_or (plan.getSelection().getStart());
    zoomed_ = ! zoomed_;
    refresh();
}

void WavePreviewPage::scrollBarMoved (juce::ScrollBar*, double newStart)
{
    zoomStart_ = newStart;
    refreshWaveform();
}

void WavePreviewPage::timerCallback (int timerId)
{
    if (timerId == playheadTimer)
        followPlayback();
    else
        findLoops();
}

//==============================================================================
void WavePreviewPage::applySound()
{
    player_.setSound (shown().sound, step_ >= PreparationStep::process);
}

void WavePreviewPage::play (Span span, bool shouldLoop)
{
    player_.play (span, shouldLoop);
    startTimer (playheadTimer, playheadIntervalMs);
    followPlayback();
}

void WavePreviewPage::togglePlayback()
{
    if (! player_.isPlaying())
        return play (shown().plan.getSelection(), true);

    player_.stop();
    followPlayback();
}

void WavePreviewPage::followPlayback()
{
    const auto before = std::exchange (playhead_, player_.getPosition());
    const auto view = getShownSpan();

    // The view turns the page with the playhead, but isn't fetched back from where the user has scrolled it.
    if (showsZoom() && player_.isLooping() && before && playhead_ && view.contains (*before) && ! view.contains (*playhead_) && ! overlay_.isMouseButtonDown())
    {
        zoomStart_ = *playhead_;
        refreshWaveform();
    }

    overlay_.setPlayhead (playhead_);
    playButton_.setButtonText (playhead_ ? "STOP" : "PLAY");
    playButton_.setToggleState (playhead_.has_value(), juce::dontSendNotification);

    if (! playhead_)
        stopTimer (playheadTimer);
}

} // namespace kv5
