#include "sequencer/GridButtons.h"

#include "core/TaggedLog.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[StepSequencer] " };
static constexpr int barButtonHeight = 14;

void GridButtons::rebuildChannelButtons (const SequencerGrid& grid)
{
    logLine ("Rebuilding channel buttons for " + juce::String (grid.getNumRows()) + " rows");
    channelButtons_.clear();
    volumeKnobs_.clear();

    for (int row = 0; row < grid.getNumRows(); ++row)
    {
        auto& knob = *volumeKnobs_.emplace_back (std::make_unique<VolumeKnobButton> (grid[row].volumeDb));
        knob.onValueChange = [this, row] (float dB) { onVolume (row, dB); };
        parent_.addAndMakeVisible (knob);

        channelButtons_.push_back (std::make_unique<ChannelGenerateButton> (row, grid[row].category, onGenerateRow));
        parent_.addAndMakeVisible (*channelButtons_.back());
    }
}

void GridButtons::rebuildBarButtons (const SequencerGrid& grid)
{
    const auto numBeats = grid.numSteps / SequencerGeometry::stepsPerBeat;
    logLine ("Rebuilding bar buttons: " + juce::String (numBeats) + " beats (" + juce::String (grid.numSteps) + " steps)");
    barButtons_.clear();

    for (int beat = 0; beat < numBeats; ++beat)
    {
        barButtons_.push_back (std::make_unique<BarGeneratorButton> (beat, onGenerateBeat));
        parent_.addAndMakeVisible (*barButtons_.back());
    }
}

void GridButtons::layOut (const SequencerGeometry& geometry, int rightMargin)
{
    for (size_t row = 0; row < volumeKnobs_.size(); ++row)
    {
        const auto knob = geometry.knobBounds ((int) row);
        volumeKnobs_[row]->setBounds (knob);
        channelButtons_[row]->setBounds (knob.translated (20, 0));
    }

    const auto beatsPerLine = geometry.getStepsPerLine() / SequencerGeometry::stepsPerBeat;
    const auto beatWidth = (geometry.getGridWidth() - rightMargin) / geometry.getStepsPerLine() * SequencerGeometry::stepsPerBeat;

    for (int beat = 0; beat < (int) barButtons_.size() && beatsPerLine > 0; ++beat)
    {
        // The first of two lines has another below it, so its buttons stand above.
        const auto line = beat / beatsPerLine;
        const auto top = line == 0 && geometry.getNumLines() > 1 ? geometry.getBandTop (0) - barButtonHeight - 2
                                                                 : geometry.getBandTop ((line + 1) * geometry.numRows) + 2;
        const juce::Rectangle<int> bounds (geometry.labelWidth + 2 + beat % beatsPerLine * beatWidth, top, beatWidth - 4, barButtonHeight);
        barButtons_[(size_t) beat]->setBounds (bounds.getIntersection (parent_.getLocalBounds()));
    }
}

void GridButtons::updateBarGeneratorButtonVisibility (int beatIndex)
{
    for (size_t beat = 0; beat < barButtons_.size(); ++beat)
        barButtons_[beat]->setShowActive ((int) beat == beatIndex);
}

} // namespace kv5
