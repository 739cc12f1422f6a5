#include "sequencer/StepSequencerComponent.h"

#include "core/DataPaths.h"
#include "patterns/PatternLibrary.h"
#include "sequencer/GridState.h"

namespace kv5
{

const StepData& StepSequencerComponent::getStepData (int row, int step) const noexcept
{
    static constexpr StepData plainStep;
    return grid_.hasCell (row, step) ? grid_[row].stepData[(size_t) step] : plainStep;
}

StepData& StepSequencerComponent::getStepDataMutable (int row, int step) noexcept
{
    return grid_.hasCell (row, step) ? grid_[row].stepData[(size_t) step] : (scratchDetail_ = {});
}

juce::File StepSequencerComponent::getFileForCategory (DrumCategory category) const
{
    for (const auto& row : grid_.rows)
        if (row.category == category && row.file.existsAsFile())
            return row.file;

    return {};
}

//==============================================================================
void StepSequencerComponent::pushPattern()
{
    // What the player hears differently would also be rendered differently.
    invalidateRender();

    juce::NullCheckedInvocation::invoke (onPatternChanged);
}

void StepSequencerComponent::cellsChanged()
{
    regenerateMidiFile();
    repaint();
    pushPattern();
}

void StepSequencerComponent::rowsChanged()
{
    samples_.forgetUnused (grid_);
    gridButtons_.rebuildChannelButtons (grid_);
    resized();
    invalidateRender();
    repaint();
}

void StepSequencerComponent::shapeChanged()
{
    showShapeInControls();
    gridButtons_.rebuildBarButtons (grid_);
    resized();
    regenerateMidiFile();
    repaint();
}

void StepSequencerComponent::gridReplaced()
{
    updateSectionPreviews();
    rowsChanged();
    shapeChanged();
    pushPattern();
}

//==============================================================================
void StepSequencerComponent::setCell (int row, int step, bool on, bool repaintCell)
{
    if (! grid_.hasCell (row, step))
        return;

    grid_[row].setCell (step, on);

    if (repaintCell)
        repaint (cellBounds (row, step));

    regenerateMidiFile();
    pushPattern();
}

void StepSequencerComponent::applyRollToCell (int row, int step, const StepData& data)
{
    logLine ("applyRollToCell row=" + juce::String (row) + " step=" + juce::String (step) + " rollCount=" + juce::String ((int) data.rollCount)
             + " rollStyle=" + juce::String ((int) data.rollStyle));

    if (! grid_.hasCell (row, step))
        return;

    auto& detail = getStepDataMutable (row, step);
    detail = data;
    detail.sourceStepCount = (juce::uint8) getNumSteps();
    logLine ("  sourceStepCount set to: " + juce::String (getNumSteps()));
    setCell (row, step, true);
}

void StepSequencerComponent::setSteps (int steps)
{
    steps = std::max (steps, 1);

    if (steps == getNumSteps())
        return;

    logLine ("Changing steps from " + juce::String (getNumSteps()) + " to " + juce::String (steps));
    grid_.resample (steps);
    shapeChanged();
    pushPattern();
    logLine ("Step change complete, regenerated MIDI");
}

void StepSequencerComponent::setBars (int bars)
{
    bars = juce::jlimit (1, SequencerGrid::maxBars, bars);

    if (bars == getBars())
        return;

    logLine ("=== setBars START ===");
    logLine ("Changing bars from " + juce::String (getBars()) + " to " + juce::String (bars));
    logLine ("stepsPerBar=" + juce::String (getStepsPerBar()) + " oldTotalSteps=" + juce::String (getNumSteps())
             + " newTotalSteps=" + juce::String (getStepsPerBar() * bars));
    grid_.setBars (bars);
    shapeChanged();
    pushPattern();
    logLine ("=== setBars END ===");
}

void StepSequencerComponent::setTempo (double bpm)
{
    changeTempo (juce::jlimit (SequencerGrid::minTempo, SequencerGrid::maxTempo, bpm));
    showTempo (3);
    logLine ("Tempo set to: " + juce::String (getTempo(), 3) + " BPM");
    pushPattern();
}

void StepSequencerComponent::changeTempo (double bpm)
{
    grid_.setTempo (bpm);
    updateSectionPreviews();
    regenerateMidiFile();
}

//==============================================================================
void StepSequencerComponent::setRows (int count, const juce::StringArray& names)
{
    grid_.emptyRows (count);
    grid_.nameRows (names);
    rowsChanged();
    regenerateMidiFile();
}

void StepSequencerComponent::addTrackRow (const DrumTrack& track)
{
    logLine ("Adding track row: " + track.name);
    grid_.rows.push_back (SequencerRow::fromTrack (track, getNumSteps()));
    rowsChanged();
    logLine ("  Created [G] button for row " + juce::String (getNumRows() - 1));
    cellsChanged();
}

void StepSequencerComponent::removeRow (int row)
{
    if (! grid_.hasRow (row))
        return;

    logLine ("Removing row " + juce::String (row));
    grid_.rows.erase (grid_.rows.begin() + row);
    rowsChanged();
    logLine ("  Removed [G] button, updated " + juce::String (getNumRows() - row) + " button indices");
    cellsChanged();
}

void StepSequencerComponent::swapRows (int first, int second)
{
    if (! grid_.hasRow (first) || ! grid_.hasRow (second))
        return;

    std::swap (grid_[first], grid_[second]);
    rowsChanged();
    pushPattern();
}

void StepSequencerComponent::setRowPatternRole (int row, PatternRole role)
{
    if (! grid_.hasRow (row))
        return;

    grid_[row].role = role;
    grid_[row].setCategory (PatternLibrary::roleToCategory (role));
    logLine ("Row " + juce::String (row) + " pattern role set to: " + PatternLibrary::getRoleName (role));
}

void StepSequencerComponent::toggleRowLock (int row)
{
    if (! grid_.hasRow (row))
        return;

    grid_[row].locked = ! grid_[row].locked;
    logLine ("Row " + juce::String (row) + (grid_[row].locked ? " LOCKED" : " UNLOCKED"));
    repaint();
}

void StepSequencerComponent::toggleRowSolo (int row)
{
    if (! grid_.hasRow (row))
        return;

    grid_[row].soloed = ! grid_[row].soloed;
    logLine ("Row " + juce::String (row) + (grid_[row].soloed ? " SOLOED" : " UN-SOLOED"));
    pushPattern();
    repaint();
}

void StepSequencerComponent::highlightRows (const std::vector<int>& rows)
{
    logLine ("=== HIGHLIGHT ROWS ===");
    logLine ("  Highlighting " + juce::String (rows.size()) + " rows");

    for (const auto row : rows)
    {
        if (grid_.hasRow (row))
        {
            grid_[row].highlight = 1.0f;
            logLine ("  Row " + juce::String (row) + " highlighted");
        }
    }

    repaint();
}

//==============================================================================
void StepSequencerComponent::writeToTree (juce::ValueTree& tree) const
{
    gridState::write (grid_, tree);
}

void StepSequencerComponent::readFromTree (const juce::ValueTree& tree)
{
    if (! tree.isValid())
        return;

    grid_ = gridState::read (tree, std::move (grid_));
    samples_.forgetUnused ({}); // all: also the edited versions that their waveforms showed

    for (int row = 0; row < getNumRows(); ++row)
    {
        if (const auto file = getFileForRow (row); file != juce::File())
        {
            updateRowThumbnail (row, file);
            juce::NullCheckedInvocation::invoke (onRowSampleChanged, row, file);
        }

        juce::NullCheckedInvocation::invoke (onRowVolumeChanged, row, getRowVolume (row));
    }

    showTempo (3);
    gridReplaced();
}

juce::File StepSequencerComponent::stateFile() const
{
    return DataPaths::getUserDataDirectory().getChildFile ("sequencer_state.json");
}

} // namespace kv5
