#include "sequencer/StepSequencerComponent.h"

#include "patterns/UserPatternDatabase.h"
#include "sequencer/SequencerControlPanel.h"

namespace kv5
{
namespace
{
    constexpr int minHeightForTransport = 100, transportStripHeight = 24;
    constexpr double tempoOfEmptyField = 120.0;
} // namespace

StepSequencerComponent::StepSequencerComponent() : controlsPanel_ (std::make_unique<SequencerControlPanel>())
{
    setOpaque (true);
    setWantsKeyboardFocus (true);
    addAndMakeVisible (*controlsPanel_);

    scrollBar_.setAlpha (0.0f);
    scrollBar_.setAutoHide (false);
    scrollBar_.addListener (this);
    scrollBar_.addMouseListener (this, false);
    addChildComponent (scrollBar_);

    createButtons();
    connectTempoField();
    connectControls();
    connectWaveDragArea();
    initialise ({});
}

StepSequencerComponent::~StepSequencerComponent()
{
    stopTimer();
    controlsPanel_->tempoEditor.onTempoTyped = nullptr; // the field loses the focus as the panel comes apart
}

void StepSequencerComponent::initialise (const Config& config)
{
    painter_.colours = { config.palette[1], config.palette[2], config.cellOnColour };
    grid_.numSteps = std::max (config.numSteps, 1);
    grid_.beatsPerBar = std::max (config.beatsPerBar, 1);
    grid_.rows.clear();

    for (int row = 0; row < std::max (config.numRows, 1); ++row)
        grid_.rows.push_back (SequencerRow::fromName (config.rowNames[row], getNumSteps()));

    grid_.nameRows (config.rowNames);
    logLine ("User Pattern Database: " + juce::String (UserPatternDatabase::getInstance().getPatternCount()) + " user patterns");

    updateSectionPreviews();
    rowsChanged();
    shapeChanged();

    if (getHeight() > 0)
        panelHeight_ = getHeight();

    startTimerHz (engineTimerHz);
}

//==============================================================================
void StepSequencerComponent::createButtons()
{
    for (auto* button : { &playButton_, &stopButton_ })
    {
        button->setColour (juce::TextButton::buttonColourId, juce::Colour (0xff21262d));
        button->setColour (juce::TextButton::buttonOnColourId, juce::Colour (0xff21262d));
        addChildComponent (button);
    }

    playButton_.setTooltip ("Play sequencer");
    playButton_.onClick = [this]
    {
        logLine ("Play button clicked");
        juce::NullCheckedInvocation::invoke (onStartPlayback);
    };

    stopButton_.setTooltip ("Stop sequencer");
    stopButton_.onClick = [this]
    {
        logLine ("Stop button clicked");
        juce::NullCheckedInvocation::invoke (onStopPlayback);
    };

    populateButton_.setTooltip ("Auto-fill tracks with samples from library (respects locks)");
    populateButton_.onClick = [this] { populateTracks(); };
    addChildComponent (populateButton_);
}

void StepSequencerComponent::connectTempoField()
{
    auto& field = controlsPanel_->tempoEditor;
    field.showTempo (getTempo());
    field.onSpaceKey = [this] { handleKeyPress (juce::KeyPress (juce::KeyPress::spaceKey)); };

    field.onTempoTyped = [this, &field] (double bpm)
    {
        changeTempo (bpm > 0.0 ? bpm : tempoOfEmptyField);
        field.showTempo (getTempo());
        pushPattern();
    };
}

void StepSequencerComponent::connectControls()
{
    gridButtons_.onVolume = [this] (int row, float dB) { setRowVolumeFromKnob (row, dB); };
    gridButtons_.onGenerateRow = [this] (int row) { onChannelGenerate (row); };
    gridButtons_.onGenerateBeat = [this] (int beat, GridButtons::Mode mode)
    { loadPatternDatabaseAsync ([this, beat, mode] { onBarGenerate (beat, mode); }); };

    auto& panel = *controlsPanel_;

    // Not with every new sample: each takes one of the sampler's notes for good, and Populate tries dozens.
    panel.midiDragArea.onPress = [this] { regenerateMidiFile(); };

    panel.barsBox.onChange = [this, &panel]
    {
        if (const auto bars = panel.barsBox.getSelectedId(); bars > 0)
            setBars (bars);
    };

    panel.gridBox.onChange = [this, &panel]
    {
        if (const auto stepsPerBar = panel.gridBox.getSelectedId(); stepsPerBar > 0)
            setSteps (stepsPerBar * getBars());
    };

    panel.bufferBox.onChange = [this, &panel]
    {
        if (const auto size = panel.bufferBox.getSelectedId(); size > 0 && onBufferSizeChanged)
        {
            logLine ("Buffer size changed to: " + juce::String (size));
            onBufferSizeChanged (size);
        }
    };

    panel.swingSlider.onValueChange = [this, &panel]
    {
        grid_.swing = panel.swingSlider.getValue();
        pushPattern();
    };

    panel.variationSlider.onValueChange = [this, &panel] { generator_.variationAmount_ = (float) panel.variationSlider.getValue(); };
    panel.patternsButton.onClick = [this] { openPatternLibraryDialog(); };
    panel.generateButton.onClick = [this] { loadPatternDatabaseAsync ([this] { generatePattern(); }); };
    panel.clearButton.onClick = [this] { clearUnlockedRows(); };
    panel.learnButton.onClick = [this] { learnCurrentRowPattern(); };
}

void StepSequencerComponent::showShapeInControls()
{
    if (auto& barsBox = controlsPanel_->barsBox; barsBox.indexOfItemId (getBars()) >= 0)
        barsBox.setSelectedId (getBars(), juce::dontSendNotification);

    // A learned beat may bring a grid that is not on offer. Then no item is selected, and each can be chosen.
    controlsPanel_->gridBox.setText (juce::String (getStepsPerBar()), juce::dontSendNotification);
}

void StepSequencerComponent::showTempo (int numDecimals)
{
    controlsPanel_->tempoEditor.showTempo (getTempo(), numDecimals);
}

void StepSequencerComponent::updateSectionPreviews()
{
    controlsPanel_->showPreviews (getTempo(), generator_.selectedGenre_);
    controlsPanel_->patternsButton.setButtonText (generator_.selectedGenre_.isEmpty() ? "Patterns" : generator_.selectedGenre_);
}

//==============================================================================
void StepSequencerComponent::setRowVolumeFromKnob (int row, float dB)
{
    grid_[row].volumeDb = dB;
    invalidateRender();
    logLine ("Row " + juce::String (row) + " volume: " + juce::String (dB, 1) + " dB");
    juce::NullCheckedInvocation::invoke (onVolumeChanged, dB);
    juce::NullCheckedInvocation::invoke (onRowVolumeChanged, row, getRowVolume (row));
}

//==============================================================================
SequencerGeometry StepSequencerComponent::getGeometry() const noexcept
{
    return { getWidth(), getHeight(), labelWidth_, rightPanelWidth_, scrollBar_.isVisible() ? scrollBarThickness_ : 0,
             scrollY_, getNumRows(), getNumSteps(), getBars() };
}

void StepSequencerComponent::resized()
{
    layOutScrollBar();
    layOutTransportAndPanel();
    gridButtons_.layOut (getGeometry(), gridRightMargin_);

    populateButton_.setVisible (getHeight() >= getGeometry().getGridHeight() + 38);
    populateButton_.setBounds (4, getHeight() - 26, labelWidth_ - 8, 22);
}

void StepSequencerComponent::layOutScrollBar()
{
    const auto maxScroll = getGeometry().getMaxScroll();
    scrollY_ = juce::jlimit (0, maxScroll, scrollY_);

    scrollBar_.setVisible (maxScroll > 0);
    scrollBar_.setRangeLimits (0.0, getHeight() + maxScroll);
    scrollBar_.setCurrentRange (scrollY_, getHeight());
    scrollBar_.setBounds (std::max (0, getWidth() - rightPanelWidth_ - scrollBarThickness_ - gridRightMargin_), 0, scrollBarThickness_, getHeight());
}

void StepSequencerComponent::layOutTransportAndPanel()
{
    const auto hasTransport = getHeight() >= minHeightForTransport;
    auto panel = getLocalBounds().removeFromRight (rightPanelWidth_);
    juce::Point<int> transport (36, getGeometry().rowContentTopY() - transportStripHeight);

    // Where the rows leave no room above them, Play and Stop go to the foot of the panel.
    if (hasTransport && transport.y < 0)
        transport = panel.removeFromBottom (transportStripHeight).getPosition().translated (30, -2);

    controlsPanel_->setBounds (panel);

    for (auto* button : { &playButton_, &stopButton_ })
    {
        button->setVisible (hasTransport);
        button->setBounds (transport.x, transport.y, 28, 22);
        transport.x += 32;
    }
}

void StepSequencerComponent::scrollBarMoved (juce::ScrollBar* bar, double newRangeStart)
{
    if (bar == &scrollBar_)
        scrollTo ((int) newRangeStart);
}

void StepSequencerComponent::scrollTo (int y)
{
    scrollY_ = juce::jlimit (0, getGeometry().getMaxScroll(), y);
    gridButtons_.layOut (getGeometry(), gridRightMargin_);
    repaint();
}

//==============================================================================
void StepSequencerComponent::paint (juce::Graphics& g)
{
    painter_.paint (g, getGeometry(), grid_, samples_, playhead_, dropMark_);
}

void StepSequencerComponent::paintOverChildren (juce::Graphics& g)
{
    if (! playButton_.isVisible())
        return;

    const auto play = playButton_.getBounds().reduced (6).toFloat();
    juce::Path triangle;
    triangle.addTriangle (play.getTopLeft(), play.getBottomLeft(), { play.getRight(), play.getCentreY() });
    g.setColour (juce::Colour (0xff00ff88));
    g.fillPath (triangle);

    g.setColour (juce::Colour (0xffff4444));
    g.fillRoundedRectangle (stopButton_.getBounds().toFloat().reduced (7.5f), 1.5f);
}

} // namespace kv5
