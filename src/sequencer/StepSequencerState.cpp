#include "sequencer/StepSequencerComponent.h"

#include "core/DataPaths.h"

namespace kv5
{
namespace
{
    constexpr float smallestStoredDifference = 0.001f;

    bool isWorthStoring (const StepData& detail)
    {
        const auto differs = [] (float value, float plain) { return std::abs (value - plain) >= smallestStoredDifference; };
        return detail.rollCount > 1 || detail.pitchOffset != 0 || differs (detail.velocity, 1.0f) || differs (detail.pan, 0.0f)
               || differs (detail.rollIntensity, 1.0f);
    }

    juce::ValueTree detailToTree (int step, const StepData& detail)
    {
        return { "step",
                 { { "index", step },
                   { "rollCount", (int) detail.rollCount },
                   { "velocity", detail.velocity },
                   { "pitchOffset", detail.pitchOffset },
                   { "pan", detail.pan },
                   { "rollStyle", (int) detail.rollStyle },
                   { "velocityShape", (int) detail.velocityShape },
                   { "rollIntensity", detail.rollIntensity } } };
    }

    void readDetail (const juce::ValueTree& tree, StepData& detail)
    {
        detail.rollCount = (juce::uint8) (int) tree.getProperty ("rollCount", 1);
        detail.velocity = tree.getProperty ("velocity", 1.0);
        detail.pitchOffset = tree.getProperty ("pitchOffset", 0);
        detail.pan = tree.getProperty ("pan", 0.0);
        detail.rollStyle = (RollStyle) (int) tree.getProperty ("rollStyle", 0);
        detail.velocityShape = (VelocityShape) (int) tree.getProperty ("velocityShape", 0);
        detail.rollIntensity = tree.getProperty ("rollIntensity", 1.0);
    }

    juce::ValueTree rowToTree (int index, const SequencerRow& row)
    {
        juce::String cells;
        juce::ValueTree details ("steps");

        for (int step = 0; step < row.getNumSteps(); ++step)
        {
            cells << (row.isOn (step) ? '1' : '0');

            if (isWorthStoring (row.details[(size_t) step]))
                details.appendChild (detailToTree (step, row.details[(size_t) step]), nullptr);
        }

        juce::ValueTree tree { "row",
                               { { "index", index },
                                 { "name", row.name },
                                 { "file", row.file.getFullPathName() },
                                 { "cells", cells },
                                 { "soloed", row.soloed },
                                 { "volumeDb", row.volumeDb } } };

        if (details.getNumChildren() > 0)
            tree.appendChild (details, nullptr);

        return tree;
    }

    void readSteps (const juce::ValueTree& tree, SequencerRow& row)
    {
        const auto cells = tree["cells"].toString();

        for (int step = 0; step < std::min (row.getNumSteps(), cells.length()); ++step)
            row.setCell (step, cells[step] == '1');

        for (const auto& child : tree.getChildWithName ("steps"))
        {
            if (const int step = child.getProperty ("index", -1); row.hasStep (step))
            {
                readDetail (child, row.details[(size_t) step]);

                // The tree doesn't hold the grid that a roll was made in; as one of this grid it fills its step.
                row.details[(size_t) step].sourceStepCount = (juce::uint8) row.getNumSteps();
            }
        }
    }

    /** The "row" children with the rows that they belong to. */
    std::vector<std::pair<int, juce::ValueTree>> findRows (const juce::ValueTree& tree, int numRows)
    {
        std::vector<std::pair<int, juce::ValueTree>> rows;

        for (const auto& child : tree)
            if (const int row = child.getProperty ("index", tree.indexOf (child)); child.hasType ("row") && row >= 0 && row < numRows)
                rows.emplace_back (row, child);

        return rows;
    }

    void logShape (const char* prefix, double tempo, int steps, int bars, int rows)
    {
        juce::Logger::writeToLog (prefix + ("tempo=" + juce::String (tempo, 1)) + " steps=" + juce::String (steps) + " bars=" + juce::String (bars)
                                  + " rows=" + juce::String (rows));
    }
} // namespace

void StepSequencerComponent::writeToTree (juce::ValueTree& tree) const
{
    tree.removeAllChildren (nullptr);
    tree.removeAllProperties (nullptr);
    tree.setProperty ("tempo", getTempo(), nullptr)
        .setProperty ("steps", getNumSteps(), nullptr)
        .setProperty ("bars", getBars(), nullptr)
        .setProperty ("beatsPerBar", grid_.beatsPerBar, nullptr)
        .setProperty ("rows", getNumRows(), nullptr);

    for (int row = 0; row < getNumRows(); ++row)
        tree.appendChild (rowToTree (row, grid_[row]), nullptr);

    logShape ("[StepSeq::writeToTree] ", getTempo(), getNumSteps(), getBars(), getNumRows());
}

void StepSequencerComponent::readFromTree (const juce::ValueTree& tree)
{
    if (! tree.isValid())
        return;

    const double tempo = tree.getProperty ("tempo", 120.0);
    const int steps = tree.getProperty ("steps", 16), bars = tree.getProperty ("bars", 1), numRows = tree.getProperty ("rows", 4);
    const auto rows = findRows (tree, numRows);

    juce::StringArray names;
    names.strings.resize (std::max (numRows, 0));

    for (const auto& [row, child] : rows)
        names.set (row, child["name"].toString());

    {
        const juce::ScopedValueSetter<bool> restoring (isRestoring_, true);
        setBars (bars);
        setSteps (steps);
        setRows (numRows, names);
        setTempo (tempo);

        for (const auto& [row, child] : rows)
            readRow (row, child);
    }

    rowsChanged();
    cellsChanged();
    logShape ("[StepSeq::readFromTree] restored ", tempo, steps, bars, numRows);
}

void StepSequencerComponent::readRow (int index, const juce::ValueTree& tree)
{
    auto& row = grid_[index];
    readSteps (tree, row);

    if (const auto path = tree["file"].toString(); juce::File::isAbsolutePath (path) && juce::File (path).existsAsFile())
    {
        row.file = path;
        updateRowThumbnail (index, row.file);
        juce::NullCheckedInvocation::invoke (onRowSampleChanged, index, row.file);
    }

    const float volumeDb = tree.getProperty ("volumeDb", 0.0);
    row.soloed = tree["soloed"];
    row.volumeDb = juce::jlimit (SequencerRow::minVolumeDb, SequencerRow::maxVolumeDb, volumeDb);
    juce::NullCheckedInvocation::invoke (onRowVolumeChanged, index, juce::Decibels::decibelsToGain (volumeDb));
}

juce::File StepSequencerComponent::stateFile() const
{
    return DataPaths::getUserDataDirectory().getChildFile ("sequencer_state.json");
}

} // namespace kv5
