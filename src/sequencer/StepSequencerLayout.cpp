#include "sequencer/StepSequencerComponent.h"

#include "patterns/UserPatternDatabase.h"
#include "sequencer/BarGeneratorButton.h"
#include "sequencer/ChannelGenerateButton.h"
#include "sequencer/SequencerControlPanel.h"
#include "sequencer/VolumeKnobButton.h"

namespace kv5
{
namespace
{
    constexpr int minHeightForTransport = 100, transportStripHeight = 24;
    constexpr int barButtonHeight = 14;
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
    config_ = config;
    grid_.numSteps = std::max (config.numSteps, 1);
    grid_.beatsPerBar = std::max (config.beatsPerBar, 1);
    grid_.rows.clear();

    for (int row = 0; row < std::max (config.numRows, 1); ++row)
        grid_.rows.push_back (SequencerRow::fromName (config.rowNames[row], getNumSteps()));

    grid_.nameRows (config.rowNames);
    logLine ("User Pattern Database: " + juce::String (UserPatternDatabase::getInstance().getPatternCount()) + " user patterns");

    rhythmicDbLoaded_ = false;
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

    panel.variationSlider.onValueChange = [this, &panel] { variationAmount_ = (float) panel.variationSlider.getValue(); };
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
    controlsPanel_->showPreviews (getTempo(), selectedGenre_);
    controlsPanel_->patternsButton.setButtonText (selectedGenre_.isEmpty() ? "Patterns" : selectedGenre_);
}

//==============================================================================
void StepSequencerComponent::rebuildChannelButtons()
{
    logLine ("Rebuilding channel buttons for " + juce::String (getNumRows()) + " rows");
    channelButtons_.clear();
    volumeKnobs_.clear();

    for (int row = 0; row < getNumRows(); ++row)
    {
        auto& knob = *volumeKnobs_.emplace_back (std::make_unique<VolumeKnobButton> (grid_[row].volumeDb));
        knob.onValueChange = [this, row] (float dB) { setRowVolumeFromKnob (row, dB); };
        addAndMakeVisible (knob);

        channelButtons_.push_back (std::make_unique<ChannelGenerateButton> (row, grid_[row].category, [this] (int target) { onChannelGenerate (target); }));
        addAndMakeVisible (*channelButtons_.back());
    }

    resized();
}

void StepSequencerComponent::rebuildBarButtons()
{
    const auto numBeats = getNumSteps() / SequencerGeometry::stepsPerBeat;
    logLine ("Rebuilding bar buttons: " + juce::String (numBeats) + " beats (" + juce::String (getNumSteps()) + " steps)");
    barButtons_.clear();

    for (int beat = 0; beat < numBeats; ++beat)
    {
        barButtons_.push_back (std::make_unique<BarGeneratorButton> (beat, [this] (int index, BarPatternGenerator::Mode mode) { onBarGenerate (index, mode); }));
        addAndMakeVisible (*barButtons_.back());
    }

    resized();
}

void StepSequencerComponent::setRowVolumeFromKnob (int row, float dB)
{
    grid_[row].volumeDb = dB;
    invalidateRender();
    logLine ("Row " + juce::String (row) + " volume: " + juce::String (dB, 1) + " dB");
    juce::NullCheckedInvocation::invoke (onVolumeChanged, dB);
    juce::NullCheckedInvocation::invoke (onRowVolumeChanged, row, getRowVolume (row));
}

void StepSequencerComponent::updateBarGeneratorButtonVisibility (int beatIndex)
{
    for (size_t beat = 0; beat < barButtons_.size(); ++beat)
        barButtons_[beat]->setShowActive ((int) beat == beatIndex);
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
    layOutRowControls();
    layOutBarButtons();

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

void StepSequencerComponent::layOutRowControls()
{
    const auto geometry = getGeometry();

    for (size_t row = 0; row < volumeKnobs_.size(); ++row)
    {
        const auto knob = geometry.knobBounds ((int) row);
        volumeKnobs_[row]->setBounds (knob);
        channelButtons_[row]->setBounds (knob.translated (20, 0));
    }
}

void StepSequencerComponent::layOutBarButtons()
{
    const auto geometry = getGeometry();
    const auto beatsPerLine = geometry.getStepsPerLine() / SequencerGeometry::stepsPerBeat;
    const auto beatWidth = (geometry.getGridWidth() - gridRightMargin_) / geometry.getStepsPerLine() * SequencerGeometry::stepsPerBeat;

    for (int beat = 0; beat < (int) barButtons_.size() && beatsPerLine > 0; ++beat)
    {
        // The first of two lines has another below it, so its buttons stand above.
        const auto line = beat / beatsPerLine;
        const auto top = line == 0 && geometry.getNumLines() > 1 ? geometry.getBandTop (0) - barButtonHeight - 2
                                                                 : geometry.getBandTop ((line + 1) * getNumRows()) + 2;
        const juce::Rectangle<int> bounds (labelWidth_ + 2 + beat % beatsPerLine * beatWidth, top, beatWidth - 4, barButtonHeight);
        barButtons_[(size_t) beat]->setBounds (bounds.getIntersection (getLocalBounds()));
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
    layOutRowControls();
    layOutBarButtons();
    repaint();
}

} // namespace kv5
