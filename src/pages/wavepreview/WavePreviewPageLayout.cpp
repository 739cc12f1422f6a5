#include "pages/wavepreview/WavePreviewPage.h"

#include "ui/Artwork.h"

namespace kv5
{

namespace
{
using Look = WavePreviewLook;

constexpr int margin = 12;

// The window draws its own buttons over the middle and the right end of the top row.
constexpr int windowButtonsHalfWidth = 76, notificationWidth = 26;

void styleLabel (juce::Label& label, float height, juce::Colour colour, juce::Justification justification)
{
    label.setFont (juce::Font (height, juce::Font::bold));
    label.setColour (juce::Label::textColourId, colour);
    label.setJustificationType (justification);
    label.setMinimumHorizontalScale (1.0f);
}

juce::Image drawBackdrop (int width, int height)
{
    juce::Image image (juce::Image::RGB, std::max (1, width), std::max (1, height), false);
    juce::Graphics g (image);

    g.fillAll (Look::night);
    g.drawImage (loadEmbeddedImage ("backdrop_png"), image.getBounds().toFloat(), juce::RectanglePlacement::fillDestination);
    g.fillAll (Look::night.withAlpha (0.45f));
    return image;
}
} // namespace

void WavePreviewPage::addHeader()
{
    homeButton_.onClick = [this] { goHome(); };
    guideButton_.onClick = [this] { guide_.show (step_); };
    previousButton_.onClick = [this] { showFile (shownIndex_ - 1); };
    nextButton_.onClick = [this] { showFile (shownIndex_ + 1); };

    guideButton_.setTitle ("Step guide");
    previousButton_.setTitle ("Previous file");
    nextButton_.setTitle ("Next file");

    styleLabel (fileLabel_, 15.0f, Look::text, juce::Justification::centredLeft);
    styleLabel (batchLabel_, 13.0f, Look::text, juce::Justification::centred);
    styleLabel (analysisLabel_, 12.0f, Look::dimText, juce::Justification::centredRight);

    for (auto* child : std::initializer_list<Component*> { &homeButton_, &fileLabel_, &analysisLabel_, &previousButton_, &batchLabel_, &nextButton_, &guideButton_ })
        addAndMakeVisible (child);

    for (const auto* name : { "1 LENGTH", "2 TEMPO", "2.5 PROCESS", "3 SLICE" })
    {
        const auto step = (PreparationStep) stepButtons_.size();
        auto* button = stepButtons_.add (new juce::TextButton (name));
        button->onClick = [this, step] { goToStep (step); };
        addAndMakeVisible (button);
    }
}

void WavePreviewPage::addTransport()
{
    playButton_.setButtonText ("PLAY");
    playButton_.onClick = [this] { togglePlayback(); };
    addAndMakeVisible (playButton_);

    const auto addSlider = [this] (juce::Slider& slider, juce::Label& label, const char* unit, double SoundSettings::*setting)
    {
        styleLabel (label, 11.0f, Look::dimText, juce::Justification::centredRight);
        slider.setTitle (label.getText());
        slider.setTextValueSuffix (unit);
        slider.setTextBoxStyle (juce::Slider::TextBoxRight, false, 62, 20);
        slider.setDoubleClickReturnValue (true, SoundSettings().*setting);
        slider.setValue (SoundSettings().*setting, juce::dontSendNotification);

        slider.onValueChange = [this, &slider, setting]
        {
            shown().sound.*setting = slider.getValue();
            applySound();
            refresh();
        };

        addAndMakeVisible (label);
        addAndMakeVisible (slider);
    };

    // The hand-off takes a speed within 0.01 of 1 for 1, so the steps must be wider than that.
    tempoSlider_.setRange (0.5, 2.0, 0.05);
    tempoSlider_.setSkewFactorFromMidPoint (1.0);
    pitchSlider_.setRange (-12.0, 12.0, 1.0);
    addSlider (tempoSlider_, speedLabel_, "x", &SoundSettings::speed);
    addSlider (pitchSlider_, pitchLabel_, " st", &SoundSettings::pitchSemitones);

    styleLabel (statusLabel_, 15.0f, Look::gold, juce::Justification::centredRight);
    addAndMakeVisible (statusLabel_);
}

//==============================================================================
void WavePreviewPage::paint (juce::Graphics& g)
{
    if (backdrop_.getBounds() != getLocalBounds())
        backdrop_ = drawBackdrop (getWidth(), getHeight());

    g.drawImageAt (backdrop_, 0, 0);

    Look::drawCard (g, waveformCard_, Look::night);
    Look::drawCard (g, transportCard_);
    Look::drawCard (g, panelCard_);
}

void WavePreviewPage::resized()
{
    const auto page = getLocalBounds().reduced (margin, 0);

    layOutHeader (page.withY (4).withHeight (24));
    Look::layOutSegments (stepButtons_, page.withY (36).withHeight (30));

    waveformCard_ = page.withTop (74).withTrimmedBottom (200);
    waveform_.setBounds (waveformCard_.reduced (8, 4));
    overlay_.setBounds (waveform_.getBounds());
    scrollBar_.setBounds (page.withY (waveformCard_.getBottom() + 6).withHeight (14));

    auto bottom = page.withTrimmedBottom (margin);
    panelCard_ = bottom.removeFromBottom (110);
    transportCard_ = bottom.withTrimmedBottom (margin).removeFromBottom (40);
    layOutTransport (transportCard_.reduced (6));

    auto controls = panelCard_.reduced (16, 8);
    continueButton_.setBounds (controls.removeFromRight (160).withSizeKeepingCentre (160, 56));
    processButton_.setBounds (continueButton_.getBounds());

    for (auto* panel : getPanels())
        panel->setBounds (controls.withTrimmedRight (28));

    // Its arrow passes between the pitch and the status.
    guide_.setBounds (juce::Rectangle<int> (TooltipOverlay::preferredWidth, TooltipOverlay::preferredHeight)
                          .withPosition (statusLabel_.getX() + 24 - TooltipOverlay::preferredWidth / 2, panelCard_.getY() + 4 - TooltipOverlay::preferredHeight)
                          .constrainedWithin (getLocalBounds()));
}

void WavePreviewPage::layOutHeader (juce::Rectangle<int> row)
{
    auto left = row.withRight (getWidth() / 2 - windowButtonsHalfWidth);
    homeButton_.setBounds (left.removeFromLeft (72));
    fileLabel_.setBounds (left.withTrimmedLeft (6));

    auto right = row.withLeft (getWidth() / 2 + windowButtonsHalfWidth).withTrimmedRight (notificationWidth);
    guideButton_.setBounds (right.removeFromRight (28));
    right.removeFromRight (margin);
    nextButton_.setBounds (right.removeFromRight (28));
    batchLabel_.setBounds (right.removeFromRight (110));
    previousButton_.setBounds (right.removeFromRight (28));
    analysisLabel_.setBounds (right.withTrimmedRight (6));
}

void WavePreviewPage::layOutTransport (juce::Rectangle<int> row)
{
    playButton_.setBounds (row.removeFromLeft (96));
    const auto sliderWidth = row.getWidth() / 4;

    speedLabel_.setBounds (row.removeFromLeft (70));
    tempoSlider_.setBounds (row.removeFromLeft (sliderWidth));
    pitchLabel_.setBounds (row.removeFromLeft (70));
    pitchSlider_.setBounds (row.removeFromLeft (sliderWidth));
    statusLabel_.setBounds (row.withTrimmedRight (6));
}

//==============================================================================
void WavePreviewPage::refresh()
{
    const auto& state = shown();
    const auto canEdit = audio_ != nullptr && ! isExporting();
    const auto isLastStep = step_ == PreparationStep::slice;

    refreshHeader();
    refreshWaveform();

    for (auto* control : std::initializer_list<Component*> { &overlay_, &playButton_, &tempoSlider_, &pitchSlider_ })
        control->setEnabled (canEdit);

    statusLabel_.setText (describeStatus(), juce::dontSendNotification);
    lengthPanel_.show (state.plan);
    tempoPanel_.show (state, showsGrid_, zoomed_);
    slicePanel_.show (state.plan, audio_.get(), state.sound.speed, zoomed_);

    for (auto* panel : getPanels())
    {
        panel->setVisible (panel == getPanels()[(size_t) step_]);
        panel->setEnabled (canEdit);
    }

    // One unreadable file must not hold up a batch.
    continueButton_.setEnabled (canEdit || (batchMode_ && ! isExporting()));
    continueButton_.setVisible (! isLastStep);
    processButton_.setButtonText (batchMode_ ? "PROCESS ALL" : "PROCESS");
    processButton_.setEnabled (canExport());
    processButton_.setVisible (isLastStep);
}

void WavePreviewPage::refreshHeader()
{
    const auto total = " of " + juce::String (states_.size());
    const auto numWaiting = batchMode_ ? countWaitingFiles() : 0;

    fileLabel_.setText (shown().file.getFileName(), juce::dontSendNotification);
    batchLabel_.setText ("File " + juce::String (shownIndex_ + 1) + total, juce::dontSendNotification);
    analysisLabel_.setText (numWaiting > 0 ? "Analysing " + juce::String (states_.size() - numWaiting + 1) + total + "..." : juce::String(),
                            juce::dontSendNotification);

    for (auto* control : std::initializer_list<Component*> { &previousButton_, &batchLabel_, &nextButton_ })
        control->setVisible (batchMode_);

    previousButton_.setEnabled (shownIndex_ > 0 && ! isExporting());
    nextButton_.setEnabled (shownIndex_ + 1 < states_.size() && ! isExporting());

    for (int i = 0; i < stepButtons_.size(); ++i)
    {
        stepButtons_[i]->setToggleState (i == (int) step_, juce::dontSendNotification);
        stepButtons_[i]->setEnabled (i <= (int) step_ && ! isExporting());
    }
}

void WavePreviewPage::refreshWaveform()
{
    const auto view = getShownSpan();

    waveform_.show (audio_, view, describeStatus() + " " + shown().file.getFileName());
    overlay_.show (shown().plan, step_, view, showsGrid_);

    scrollBar_.setVisible (showsZoom());
    scrollBar_.setRangeLimits (shown().plan.getSelection(), juce::dontSendNotification);
    scrollBar_.setCurrentRange (view, juce::dontSendNotification);
    scrollBar_.setSingleStepSize (view.getLength() / 16.0);
}

juce::String WavePreviewPage::describeStatus() const
{
    const auto& state = shown();

    if (isExporting())
        return exportStatus_;

    if (state.file == juce::File())
        return "No audio loaded";

    if (state.status == BatchState::Status::unreadable)
        return "Could not open";

    if (audio_ == nullptr)
        return "Loading";

    if (state.status == BatchState::Status::waiting)
        return "Detecting tempo...";

    const auto& grid = state.plan.getGrid();
    return juce::String (grid.bpmResult.bpm, 1) + " BPM, " + countOf (grid.loops.size(), "loop");
}

bool WavePreviewPage::showsZoom() const
{
    return zoomed_ && audio_ != nullptr && (step_ == PreparationStep::tempo || step_ == PreparationStep::slice);
}

/** The whole file while its length is chosen, the selection after that. */
WavePreviewPage::Span WavePreviewPage::getShownSpan() const
{
    if (audio_ == nullptr)
        return {};

    if (step_ == PreparationStep::length)
        return { 0.0, audio_->getSeconds() };

    const auto selection = shown().plan.getSelection();
    return showsZoom() ? selection.constrainRange (Span::withStartAndLength (zoomStart_, zoomSeconds_)) : selection;
}

} // namespace kv5
