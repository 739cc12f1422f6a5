#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Where the step numbers, row labels and cells of the learn dialog's grid lie. */
struct LearnGridGeometry
{
    struct Cell
    {
        int row = -1, step = -1;

        bool exists() const noexcept { return row >= 0; }
        bool operator== (Cell other) const noexcept { return row == other.row && step == other.step; }
    };

    static constexpr int labelWidth = 70, cellsLeft = 75, cellsTop = 25, gap = 2;

    juce::Point<int> origin; ///< The left of the labels and the top of the step numbers.
    int cellSize = 24, numRows = 0, numSteps = 0;

    int getStride() const noexcept { return cellSize + gap; }
    int getStepsWidth() const noexcept { return getStride() * numSteps; }

    juce::Rectangle<int> getCellBounds (int row, int step) const noexcept
    {
        return juce::Rectangle<int> (cellsLeft + step * getStride(), cellsTop + row * getStride(), cellSize, cellSize) + origin;
    }

    juce::Rectangle<int> getNumberBounds (int step) const noexcept { return getCellBounds (0, step).withY (origin.y).withHeight (20); }
    juce::Rectangle<int> getLabelBounds (int row) const noexcept { return getCellBounds (row, 0).withX (origin.x).withWidth (labelWidth); }

    /** None in the gaps between cells. */
    Cell getCellAtPosition (juce::Point<int> position) const noexcept
    {
        const auto cell = toGrid (position);
        const auto isInside = juce::isPositiveAndBelow (cell.row, numRows) && juce::isPositiveAndBelow (cell.step, numSteps);
        return isInside && getCellBounds (cell.row, cell.step).contains (position) ? cell : Cell();
    }

    /** -1 for none. */
    int getRowLabelAtPosition (juce::Point<int> position) const noexcept
    {
        const auto row = toGrid (position).row;
        return juce::isPositiveAndBelow (row, numRows) && getLabelBounds (row).contains (position) ? row : -1;
    }

    /** The steps that reach into the area, and one more on either side: a whole song has thousands. */
    juce::Range<int> getStepsIn (juce::Rectangle<int> area) const noexcept
    {
        return juce::Range<int> (toGrid (area.getTopLeft()).step - 1, toGrid (area.getTopRight()).step + 2).getIntersectionWith ({ 0, numSteps });
    }

private:
    Cell toGrid (juce::Point<int> position) const noexcept
    {
        const auto offset = position - getCellBounds (0, 0).getPosition();
        return { offset.y / getStride(), offset.x / getStride() };
    }
};

} // namespace kv5
