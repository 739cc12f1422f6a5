#include "sequencer/GridState.h"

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

            if (isWorthStoring (row.stepData[(size_t) step]))
                details.appendChild (detailToTree (step, row.stepData[(size_t) step]), nullptr);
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
                readDetail (child, row.stepData[(size_t) step]);

                // The tree doesn't hold the grid that a roll was made in; as one of this grid it fills its step.
                row.stepData[(size_t) step].sourceStepCount = (juce::uint8) row.getNumSteps();
            }
        }
    }

    void readRow (const juce::ValueTree& tree, SequencerRow& row)
    {
        readSteps (tree, row);

        if (const auto path = tree["file"].toString(); juce::File::isAbsolutePath (path) && juce::File (path).existsAsFile())
            row.file = path;

        row.soloed = tree["soloed"];
        row.volumeDb = juce::jlimit (SequencerRow::minVolumeDb, SequencerRow::maxVolumeDb, (float) tree.getProperty ("volumeDb", 0.0));
    }

    void logShape (const char* prefix, const SequencerGrid& grid)
    {
        juce::Logger::writeToLog (prefix + ("tempo=" + juce::String (grid.tempo, 1)) + " steps=" + juce::String (grid.numSteps) + " bars=" + juce::String (grid.bars)
                                  + " rows=" + juce::String (grid.getNumRows()));
    }
} // namespace

void gridState::write (const SequencerGrid& grid, juce::ValueTree& tree)
{
    tree.removeAllChildren (nullptr);
    tree.removeAllProperties (nullptr);
    tree.setProperty ("tempo", grid.tempo, nullptr)
        .setProperty ("steps", grid.numSteps, nullptr)
        .setProperty ("bars", grid.bars, nullptr)
        .setProperty ("beatsPerBar", grid.beatsPerBar, nullptr)
        .setProperty ("rows", grid.getNumRows(), nullptr);

    for (int row = 0; row < grid.getNumRows(); ++row)
        tree.appendChild (rowToTree (row, grid[row]), nullptr);

    logShape ("[StepSeq::writeToTree] ", grid);
}

SequencerGrid gridState::read (const juce::ValueTree& tree, SequencerGrid grid)
{
    grid.setBars (juce::jlimit (1, SequencerGrid::maxBars, (int) tree.getProperty ("bars", 1)));
    grid.resample (std::max ((int) tree.getProperty ("steps", 16), 1));
    grid.setTempo (juce::jlimit (SequencerGrid::minTempo, SequencerGrid::maxTempo, (double) tree.getProperty ("tempo", 120.0)));

    juce::StringArray names;
    names.strings.resize (std::max ((int) tree.getProperty ("rows", 4), 0));
    grid.emptyRows (names.size());

    for (const auto& child : tree)
    {
        if (const int row = child.getProperty ("index", tree.indexOf (child)); child.hasType ("row") && juce::isPositiveAndBelow (row, names.size()))
        {
            names.set (row, child["name"].toString());
            readRow (child, grid[row]);
        }
    }

    grid.nameRows (names);
    logShape ("[StepSeq::readFromTree] restored ", grid);
    return grid;
}

} // namespace kv5
