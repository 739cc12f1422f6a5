#include "sequencer/SequencerGeometry.h"

namespace kv5
{

juce::Rectangle<int> SequencerGeometry::cellBounds (int row, int step) const noexcept
{
    const auto pitch = getStepPitch();
    const auto side = juce::jlimit (0, rowHeight - 4, pitch - 2);
    const auto line = step / getStepsPerLine();

    return { labelWidth + step % getStepsPerLine() * pitch + (pitch - side) / 2, getBandTop (row + numRows * line) + (rowHeight - side) / 2, side, side };
}

juce::Rectangle<int> SequencerGeometry::columnBounds (int step) const noexcept
{
    return cellBounds (0, step).getUnion (cellBounds (numRows - 1, step)).expanded (2);
}

juce::Rectangle<int> SequencerGeometry::soloIconBounds (int row) const noexcept
{
    return { markColumnWidth + 2, getBandTop (row) + 3, markColumnWidth - 4, rowHeight - 6 };
}

juce::Rectangle<int> SequencerGeometry::sampleBounds (int row) const noexcept
{
    return knobBounds (row).withX (2 * markColumnWidth).withRight (knobBounds (row).getX() - 1);
}

int SequencerGeometry::rowAt (int y) const noexcept
{
    const auto band = (y - getBandTop (0)) / rowHeight;
    const auto bandsPerLine = std::max (numRows, 1);
    return juce::isPositiveAndBelow (band, getNumLines() * bandsPerLine) ? band % bandsPerLine : -1;
}

SequencerGeometry::DropMark SequencerGeometry::dropMarkAt (int y, float edgeHeight) const noexcept
{
    const auto row = rowAt (y);
    const auto offset = (float) ((y - getBandTop (0)) % rowHeight);

    if (row < 0)
        return {};

    return { row, offset < edgeHeight ? DropMode::InsertAbove : offset > rowHeight - edgeHeight ? DropMode::InsertBelow : DropMode::Replace };
}

SequencerGeometry::LabelPart SequencerGeometry::labelPartAt (int x) const noexcept
{
    if (! juce::isPositiveAndBelow (x, labelWidth))
        return LabelPart::None;

    if (x < markColumnWidth)
        return LabelPart::Lock;

    return x < 2 * markColumnWidth ? LabelPart::Solo : LabelPart::Name;
}

std::optional<SequencerGeometry::Cell> SequencerGeometry::cellAt (juce::Point<int> position) const noexcept
{
    const auto row = rowAt (position.y);

    if (juce::isPositiveAndBelow (row, numRows))
        for (int step = 0; step < numSteps; ++step)
            if (cellBounds (row, step).contains (position))
                return Cell { row, step };

    return {};
}

int SequencerGeometry::barAt (juce::Point<int> position) const noexcept
{
    if (numRows == 0 || position.x < labelWidth || position.x > width)
        return -1;

    const auto line = (position.y - getBandTop (0)) / getLineHeight();

    if (! juce::isPositiveAndBelow (line, getNumLines()))
        return -1;

    const auto barsOnLine = std::min (bars - 2 * line, 2);
    const auto barWidth = (width - labelWidth - panelWidth) / barsOnLine;
    return barWidth > 0 ? 2 * line + std::min ((position.x - labelWidth) / barWidth, barsOnLine - 1) : -1;
}

int SequencerGeometry::beatAt (juce::Point<int> position) const noexcept
{
    const auto bar = barAt (position);

    if (bar < 0 || getStepPitch() == 0)
        return -1;

    const auto stepOnLine = (position.x - labelWidth) / getStepPitch();
    return stepOnLine < getStepsPerLine() ? (bar / 2 * getStepsPerLine() + stepOnLine) / stepsPerBeat : -1;
}

} // namespace kv5
