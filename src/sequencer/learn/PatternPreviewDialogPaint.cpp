#include "sequencer/learn/PatternPreviewDialog.h"

namespace kv5
{

static void drawDashedColumn (juce::Graphics& g, juce::Rectangle<int> column, int dashLength, int spacing)
{
    for (auto y = column.getY(); y < column.getBottom(); y += spacing)
        g.fillRect (column.withY (y).withHeight (dashLength));
}

void PatternPreviewDialog::paint (juce::Graphics& g)
{
    g.fillAll (Palette::background);
    g.setColour (Palette::outline);
    g.drawRect (getLocalBounds(), 2);

    if (g.clipRegionIntersects (stepAnalysisArea_))
        drawStepAnalysisPanel (g);
}

void PatternPreviewDialog::paintContent (juce::Graphics& g) const
{
    g.fillAll (Palette::background);
    const auto strip = getWaveformArea();

    if (viewMode_ == ViewMode::Spectral)
        drawSpectralView (g, strip);
    else
        drawWaveform (g, strip);

    drawGridOverlay (g, strip);
    drawStepColumnHighlight (g, strip);
    drawPatternGrid (g, getGeometry());
}

void PatternPreviewDialog::drawWaveform (juce::Graphics& g, juce::Rectangle<int> area) const
{
    g.setColour (Palette::waveformBackground);
    g.fillRoundedRectangle (area.toFloat(), 4.0f);

    if (waveformPeaks_.empty() || area.isEmpty())
        return;

    const auto centre = (float) area.getCentreY(), scale = (float) area.getHeight() * 0.45f;
    const auto shown = area.getIntersection (g.getClipBounds());
    g.setColour (Palette::waveform);

    for (auto x = shown.getX(); x < shown.getRight(); ++x)
    {
        const auto peak = waveformPeaks_[(size_t) (x - area.getX()) * waveformPeaks_.size() / (size_t) area.getWidth()].getIntersectionWith ({ -1.0f, 1.0f });
        g.drawVerticalLine (x, centre - peak.getEnd() * scale, centre - peak.getStart() * scale);
    }

    g.setColour (Palette::text.withAlpha (0.2f));
    g.fillRect (area.withY (area.getCentreY()).withHeight (1));

    if (showsPlayhead())
    {
        g.setColour (juce::Colours::white.withAlpha (0.7f));
        g.fillRect (area.withWidth (1).translated ((2 * playStep_ + 1) * getGeometry().getStride() / 2, 0));
    }
}

void PatternPreviewDialog::drawGridOverlay (juce::Graphics& g, juce::Rectangle<int> area) const
{
    if (area.isEmpty())
        return;

    const auto geometry = getGeometry();
    const auto steps = geometry.getStepsIn (g.getClipBounds());

    for (auto step = steps.getStart(); step <= steps.getEnd(); ++step)
    {
        const auto line = area.withWidth (1).translated (step * geometry.getStride(), 0);
        const auto isBar = step > 0 && step % subdivision_ == 0, isBeat = step % getStepsPerBeat() == 0;

        if (isBar || ! isTripletGrid_)
        {
            g.setColour (isBar ? Palette::gridLine.brighter (0.3f) : isBeat ? Palette::gridLine : Palette::gridLine.withAlpha (0.3f));
            g.fillRect (line);
        }
        else
        {
            g.setColour (isBeat ? Palette::triplet.withAlpha (0.6f) : Palette::gridLine.withAlpha (0.2f));
            drawDashedColumn (g, line, isBeat ? 2 : 1, isBeat ? 4 : 6);
        }
    }
}

void PatternPreviewDialog::drawStepColumnHighlight (juce::Graphics& g, juce::Rectangle<int> area) const
{
    if (! grid_.hasStep (selectedStep_))
        return;

    const auto stride = getGeometry().getStride();
    const auto column = area.withWidth (stride).translated (selectedStep_ * stride, 0);

    g.setColour (Palette::accent.withAlpha (0.2f));
    g.fillRect (column);
    g.setColour (Palette::accent.withAlpha (0.8f));
    g.fillRect (column.withWidth (1));
    g.fillRect (column.withWidth (1).translated (stride, 0));
}

//==============================================================================
void PatternPreviewDialog::drawPatternGrid (juce::Graphics& g, const LearnGridGeometry& geometry) const
{
    if (grid_.rows.empty())
        return;

    const auto steps = geometry.getStepsIn (g.getClipBounds());
    g.setFont (10.0f);

    for (auto step = steps.getStart(); step < steps.getEnd(); ++step)
        drawStepNumber (g, geometry.getNumberBounds (step), step);

    g.setFont ({ 12.0f, juce::Font::bold });

    for (int rowIndex = 0; rowIndex < grid_.getNumRows(); ++rowIndex)
    {
        const auto& row = grid_.rows[(size_t) rowIndex];
        g.setColour (row.getTextColour());
        g.drawFittedText (row.name, geometry.getLabelBounds (rowIndex), juce::Justification::centredRight, 2);

        for (auto step = steps.getStart(); step < steps.getEnd() && row.hasStep (step); ++step)
            drawCell (g, geometry.getCellBounds (rowIndex, step).toFloat(), { rowIndex, step });
    }

    if (showsPlayhead())
    {
        g.setColour (juce::Colours::white.withAlpha (0.3f));
        g.fillRect (geometry.getCellBounds (0, playStep_).withHeight (geometry.numRows * geometry.getStride()));
    }
}

void PatternPreviewDialog::drawStepNumber (juce::Graphics& g, juce::Rectangle<int> area, int step) const
{
    if (step % subdivision_ == 0)
        g.setColour (Palette::text.withAlpha (0.9f));
    else if (step % getStepsPerBeat() == 0)
        g.setColour ((isTripletGrid_ ? Palette::triplet : Palette::text).withAlpha (0.8f));
    else
        g.setColour (Palette::text.withAlpha (0.4f));

    g.drawFittedText (juce::String ((getStepsPerBeat() == 3 ? step % 3 : step) + 1), area, juce::Justification::centred, 1, 0.5f);
}

void PatternPreviewDialog::drawCell (juce::Graphics& g, juce::Rectangle<float> area, LearnGridGeometry::Cell cell) const
{
    constexpr auto corner = 3.0f;
    const auto& row = grid_.rows[(size_t) cell.row];

    g.setColour (row.isOn (cell.step) ? row.colour : cell == hoveredCell_ ? Palette::cellHover : Palette::cellOff);
    g.fillRoundedRectangle (area, corner);

    if (cell.step % getStepsPerBeat() == 0)
    {
        g.setColour (isTripletGrid_ ? Palette::triplet.withAlpha (0.5f) : Palette::panel.brighter (0.2f));
        g.drawRoundedRectangle (area, corner, isTripletGrid_ ? 1.5f : 1.0f);
    }

    if (row.isOn (cell.step))
    {
        g.setColour (juce::Colours::white.withAlpha (0.3f));
        g.fillEllipse (area.reduced (6.0f));
    }
}

} // namespace kv5
