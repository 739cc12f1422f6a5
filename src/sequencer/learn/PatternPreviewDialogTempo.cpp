#include "sequencer/learn/PatternPreviewDialog.h"

#include "sequencer/learn/LearnLook.h"

namespace kv5
{

static constexpr int binaryTypeId = 1, tripletTypeId = 2;
static constexpr float shiftStepSeconds = 0.01f;

static int cellSizeFor (int numSteps)
{
    return numSteps <= 16 ? 32 : numSteps <= 32 ? 24 : numSteps <= 64 ? 18 : 14;
}

void PatternPreviewDialog::onBpmEntered()
{
    if (isClosing_)
        return;

    // The field shows the tempo rounded, and merely leaving it must not count as a change.
    const auto text = bpmEditor_.getText();
    reanalyzeWithNewBpm (text == juce::String (bpm_, 1) ? bpm_ : text.getFloatValue());
}

void PatternPreviewDialog::reanalyzeWithNewBpm (float newBpm)
{
    if (pendingBpm_ == newBpm)
        return;

    logLine ("=== REANALYZE WITH NEW BPM ===");
    logLine ("  Old BPM: " + juce::String (bpm_, 1));
    logLine ("  New BPM: " + juce::String (newBpm, 1));

    if (! timing::isUsableBpm (newBpm))
        return keepTempo ("BPM out of range (50-300), reverting");

    if (std::abs (newBpm - bpm_) < 0.01f)
        return keepTempo ("BPM unchanged, skipping re-analysis");

    if (sound_.isEmpty())
        return keepTempo ("ERROR: No audio data for re-analysis");

    logLine ("Running extraction with forced BPM: " + juce::String (newBpm, 1));
    pendingBpm_ = newBpm;

    tempoWorker_.replace ([this, newBpm] (const Worker::Job& job)
                          {
                              MultiBandPatternExtractor::Config config;
                              config.leadInWithSilence = true;
                              config.knownBPM = newBpm;
                              config.shouldStop = job.stopCheck();
                              job.post ([this, found = MultiBandPatternExtractor().extract (sound_.audio, sound_.sampleRate, config)] { takeExtraction (found); });
                          });
}

void PatternPreviewDialog::keepTempo (const juce::String& reason)
{
    logLine (reason);
    tempoWorker_.cancel();
    pendingBpm_.reset();
    showTempoAndGrid();
}

void PatternPreviewDialog::takeExtraction (const Extraction& extraction)
{
    if (! extraction.success)
        return keepTempo ("Re-analysis failed: " + extraction.errorMessage);

    worker_.cancel();
    pendingBpm_.reset();
    extractedHits_ = extraction.hits;
    bpm_ = extraction.bpm;
    numBars_ = extraction.numBars;
    grid_.gridSize = extraction.totalSteps;
    gridShiftSeconds_ = 0.0f;

    logLine ("New analysis result:");
    logLine ("  BPM: " + juce::String (bpm_, 1));
    logLine ("  Bars: " + juce::String (numBars_));
    logLine ("  Grid size: " + juce::String (grid_.gridSize));

    logLine ("Recreating all 9 drum category rows:");
    saveControls_.removeToggles();
    grid_.createStandardRows();

    for (const auto& row : grid_.rows)
        logLine ("  " + row.name + " (empty)");

    showNearestSteps();
    updateInfoLabel();
    rebuildHitMarkers();
    updateStepAnalysisPanel();
    logLine ("Re-analysis with new BPM complete!");
    rowsChanged();
}

//==============================================================================
void PatternPreviewDialog::onStepsChanged()
{
    const auto numSteps = stepsCombo_.getSelectedId();

    if (numSteps <= 0)
        return;

    logLine ("Steps changed: " + juce::String (grid_.gridSize) + " -> " + juce::String (numSteps));
    grid_.gridSize = numSteps;
    numBars_ = std::max (numSteps / MultiBandPatternExtractor::stepsPerBar, 1);
    gridSizeChanged();
}

void PatternPreviewDialog::onSubdivisionChanged()
{
    const auto stepsPerBar = subdivisionCombo_.getSelectedId();

    if (stepsPerBar <= 0)
        return;

    logLine ("=== SUBDIVISION CHANGED ===");
    logLine ("  Old: 1/" + juce::String (content_.subdivision_) + " -> New: 1/" + juce::String (stepsPerBar));

    content_.subdivision_ = stepsPerBar;
    grid_.gridSize = numBars_ * stepsPerBar;
    content_.cellSize_ = cellSizeFor (grid_.gridSize);

    logLine ("  Bars: " + juce::String (numBars_) + " x Subdivision: " + juce::String (stepsPerBar) + " = Grid size: " + juce::String (grid_.gridSize));
    logLine ("  Effective cell size: " + juce::String (content_.cellSize_));

    if (stepsCombo_.indexOfItemId (grid_.gridSize) >= 0)
        showNearestSteps();

    gridSizeChanged();
    logLine ("=== SUBDIVISION CHANGE COMPLETE ===");
}

void PatternPreviewDialog::onGridTypeChanged()
{
    content_.isTripletGrid_ = gridTypeCombo_.getSelectedId() == tripletTypeId;
    logLine ("=== GRID TYPE CHANGED ===");
    logLine (content_.isTripletGrid_ ? "  Type: Triplet" : "  Type: Binary");

    subdivisionCombo_.setSelectedId (content_.isTripletGrid_ ? 12 : 16); // its change follows, if it is one
    swingValueLabel_.setColour (juce::Label::textColourId, content_.isTripletGrid_ ? LearnLook::triplet : LearnLook::accent);
    content_.repaint();
    logLine ("=== GRID TYPE CHANGE COMPLETE ===");
}

void PatternPreviewDialog::returnToSixteenths()
{
    // The subdivision first: else the type's change would announce it later, and that would fill the rows anew.
    subdivisionCombo_.setSelectedId (MultiBandPatternExtractor::stepsPerBar, juce::dontSendNotification);
    gridTypeCombo_.setSelectedId (binaryTypeId, juce::sendNotificationSync);
    onSubdivisionChanged();
}

void PatternPreviewDialog::gridSizeChanged()
{
    requantizePatterns();
    updateInfoLabel();
    updateStepAnalysisPanel();

    // The window follows its content, and grows to the right: Save must stay on the screen.
    setSize (juce::jlimit (465, 1265, getGeometry().getStepsWidth()) + 135, getHeight());

    if (auto* window = findParentComponentOfClass<juce::DialogWindow>())
        window->setBounds (window->getBounds().constrainedWithin (window->getParentMonitorArea()));

    rowsChanged();
}

void PatternPreviewDialog::requantizePatterns()
{
    logLine ("=== REQUANTIZE START ===");
    logLine ("  Total steps: " + juce::String (grid_.gridSize));
    logLine ("  Duration: " + juce::String (sound_.durationSeconds, 3) + "s");
    logLine ("  Hits to quantize: " + juce::String (extractedHits_.size()));

    grid_.requantize (timing::movedToAttacks (extractedHits_, sound_.sampleRate));
    content_.repaint();

    for (const auto& row : grid_.rows)
        logLine ("  " + row.name + ": " + juce::String (countHits (row.steps)) + " hits after requantize");

    logLine ("=== REQUANTIZE END ===");
}

//==============================================================================
void PatternPreviewDialog::showTempoAndGrid()
{
    bpmEditor_.setText (juce::String (pendingBpm_.value_or (bpm_), 1), false);
    gridInfoLabel_.setText ("|  " + juce::String (numBars_) + " bar(s)  |  " + juce::String (grid_.gridSize) + " steps", juce::dontSendNotification);
}

void PatternPreviewDialog::showNearestSteps()
{
    stepsCombo_.setSelectedId (grid_.gridSize < 32 ? 16 : grid_.gridSize < 64 ? 32 : 64, juce::dontSendNotification);
}

timing::Alignment PatternPreviewDialog::getAlignment() const
{
    return sound_.isEmpty() ? timing::Alignment() : timing::Alignment::of (timing::movedToAttacks (extractedHits_, sound_.sampleRate), bpm_);
}

void PatternPreviewDialog::updateInfoLabel()
{
    using Feel = timing::Alignment::Feel;

    showTempoAndGrid();

    const auto alignment = getAlignment();
    const auto feel = alignment.getFeel();
    swingValueLabel_.setText (juce::String ((int) alignment.getSwingPercent()) + "%", juce::dontSendNotification);

    if (feel != Feel::Triplet)
        swingValueLabel_.setColour (juce::Label::textColourId, feel == Feel::Straight ? LearnLook::accent : LearnLook::text.withAlpha (0.8f));
    else if (content_.isTripletGrid_)
        swingValueLabel_.setColour (juce::Label::textColourId, LearnLook::triplet);

    logLine ("Swing analysis: Binary=" + juce::String (alignment.binary, 1) + "%, Triplet=" + juce::String (alignment.triplet, 1)
             + "%, Swing=" + juce::String (alignment.getSwingPercent()) + "%");
}

//==============================================================================
void PatternPreviewDialog::onShiftGridLeft()
{
    gridShiftSeconds_ = std::max (gridShiftSeconds_ - shiftStepSeconds, 0.0f);
    logLine ("Grid shift left: " + juce::String (gridShiftSeconds_, 3) + "s");
}

void PatternPreviewDialog::onShiftGridRight()
{
    gridShiftSeconds_ = std::min (gridShiftSeconds_ + shiftStepSeconds, sound_.durationSeconds / 4.0f);
    logLine ("Grid shift right: " + juce::String (gridShiftSeconds_, 3) + "s");
}

void PatternPreviewDialog::onBarsChanged() const
{
    logLine ("Bars auto-detected: " + juce::String (numBars_));
}

void PatternPreviewDialog::recalculateBpmFromGrid() const
{
    if (! sound_.isEmpty() && numBars_ > 0)
        logLine ("Loop fits: " + juce::String (numBars_) + " bar(s) at " + juce::String ((float) numBars_ * 240.0f / sound_.durationSeconds, 1) + " BPM");
}

} // namespace kv5
