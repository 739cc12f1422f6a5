#pragma once

#include "sequencer/SequencerGrid.h"

namespace kv5
{

/** Where the rows, cells and marks of the step sequencer lie, for painting and for the pointer alike.

    Two bars stand side by side on a line, and every line shows every row again.
*/
struct SequencerGeometry
{
    static constexpr int rowHeight = 22;
    static constexpr int stepsPerBeat = 4;
    static constexpr int markColumnWidth = 18; ///< Of the lock and of the solo mark.
    static constexpr int minTop = 8;

    struct Cell
    {
        int row, step;
    };

    enum class LabelPart
    {
        None,
        Lock,
        Solo,
        Name
    };

    enum class DropMode
    {
        None,
        Replace,
        InsertAbove,
        InsertBelow
    };

    /** Where a dragged sample would land. */
    struct DropMark
    {
        int dropRow_ = -1;
        DropMode dropMode_ = DropMode::None;
    };

    int getNumLines() const noexcept { return (bars + 1) / 2; }
    int getStepsPerLine() const noexcept { return std::max (numSteps / bars * std::min (bars, 2), 1); }
    int getLineHeight() const noexcept { return numRows * rowHeight; }
    int getGridHeight() const noexcept { return getNumLines() * getLineHeight(); }
    int getGridWidth() const noexcept { return std::max (0, width - labelWidth - panelWidth - scrollBarWidth); }
    int getStepPitch() const noexcept { return getGridWidth() / getStepsPerLine(); }
    int getMaxScroll() const noexcept { return std::max (0, minTop + getGridHeight() - height); }

    /** Before scrolling. */
    int rowContentTopY() const noexcept { return std::max (minTop, (height - getNumLines() * rowHeight * std::max (numRows, 1)) / 2); }

    /** Bands count on through the lines. */
    int getBandTop (int band) const noexcept { return rowContentTopY() + band * rowHeight - scrollY; }

    juce::Rectangle<int> cellBounds (int row, int step) const noexcept;

    /** The step's cells in all rows, with room for the frames of the playhead. */
    juce::Rectangle<int> columnBounds (int step) const noexcept;

    juce::Rectangle<int> rowBounds (int row) const noexcept { return { 0, getBandTop (row), width - panelWidth, rowHeight }; }
    juce::Rectangle<int> labelBounds (int row) const noexcept { return rowBounds (row).withWidth (labelWidth); }
    juce::Rectangle<int> lockIconBounds (int row) const noexcept { return { 3, getBandTop (row) + 4, markColumnWidth - 6, rowHeight - 8 }; }
    juce::Rectangle<int> soloIconBounds (int row) const noexcept;
    juce::Rectangle<int> sampleBounds (int row) const noexcept;
    juce::Rectangle<int> knobBounds (int row) const noexcept { return { labelWidth - 40, getBandTop (row) + 2, 18, rowHeight - 4 }; }

    /** Lower where it would take the clicks of the first row's cells. */
    juce::Rectangle<int> topHandleBounds() const noexcept { return { width / 2 - 35, 2, 70, juce::jlimit (10, 16, rowContentTopY() - 1) }; }

    /** -1 above and below the grid. The band just above it still counts as the first row. */
    int rowAt (int y) const noexcept;

    /** Within the edge height of a row's top or bottom a sample is inserted, between them it replaces the row's. */
    DropMark dropMarkAt (int y, float edgeHeight) const noexcept;
    LabelPart labelPartAt (int x) const noexcept;
    std::optional<Cell> cellAt (juce::Point<int> position) const noexcept;

    /** -1 outside the grid. */
    int barAt (juce::Point<int> position) const noexcept;
    int beatAt (juce::Point<int> position) const noexcept;

    int width = 0, height = 0;
    int labelWidth = 0, panelWidth = 0;
    int scrollBarWidth = 0; ///< 0 while hidden.
    int scrollY = 0;
    int numRows = 0, numSteps = 1, bars = 1;
};

} // namespace kv5
