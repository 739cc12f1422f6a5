#include "sequencer/SequencerPainter.h"

namespace kv5
{
namespace
{
    constexpr float cornerSize = 3.0f;

    void paintLockMark (juce::Graphics& g, juce::Rectangle<float> area, bool locked)
    {
        const auto diameter = 0.8f * std::min (area.getWidth(), area.getHeight());
        const auto circle = area.withSizeKeepingCentre (diameter, diameter);
        g.setColour (locked ? juce::Colours::cyan : juce::Colours::grey.withAlpha (0.5f));

        if (locked)
            g.fillEllipse (circle);
        else
            g.drawEllipse (circle, 1.5f);
    }

    void paintSoloMark (juce::Graphics& g, juce::Rectangle<float> box, bool soloed)
    {
        g.setColour (soloed ? juce::Colour (0xffffd700) : juce::Colours::grey.withAlpha (0.5f));

        if (soloed)
            g.fillRoundedRectangle (box, cornerSize);
        else
            g.drawRoundedRectangle (box, cornerSize, 1.0f);

        g.setColour (soloed ? juce::Colours::black : juce::Colours::grey.withAlpha (0.6f));
        g.setFont (juce::Font (10.0f, juce::Font::bold));
        g.drawText ("S", box, juce::Justification::centred);
    }

    void paintWaveform (juce::Graphics& g, juce::Rectangle<int> area, juce::AudioThumbnail& waveform, juce::Colour colour)
    {
        g.setColour (juce::Colour (0xff1a1a1a));
        g.fillRoundedRectangle (area.toFloat(), cornerSize);
        g.setColour (colour);
        waveform.drawChannel (g, area.reduced (2, 3), 0.0, waveform.getTotalLength(), 0, 1.0f);
        g.setColour (colour.withAlpha (0.4f));
        g.drawRoundedRectangle (area.toFloat(), cornerSize, 1.0f);
    }

    void paintName (juce::Graphics& g, juce::Rectangle<int> area, const juce::String& name)
    {
        g.setColour (juce::Colours::grey.withAlpha (0.3f));
        g.fillRoundedRectangle (area.toFloat(), cornerSize);
        g.setColour (juce::Colours::whitesmoke.withAlpha (0.5f));
        g.setFont (juce::Font (10.0f));
        g.drawFittedText (name, area.reduced (3, 0), juce::Justification::centredLeft, 1);
    }

    void paintTopHandle (juce::Graphics& g, juce::Rectangle<float> handle)
    {
        g.setColour (juce::Colours::darkgrey.withAlpha (0.9f));
        g.fillRoundedRectangle (handle, cornerSize);
        g.setColour (juce::Colours::lightgrey.withAlpha (0.9f));
        g.drawRoundedRectangle (handle, cornerSize, 1.0f);
        g.setColour (juce::Colours::whitesmoke.withAlpha (0.9f));
        g.setFont (juce::Font (12.0f));
        g.drawText ("^", handle, juce::Justification::centred);
    }

    void paintHighlights (juce::Graphics& g, const SequencerGeometry& geometry, const SequencerGrid& grid)
    {
        for (int row = 0; row < grid.getNumRows(); ++row)
        {
            if (const auto level = grid[row].highlight; level > 0.01f)
            {
                g.setColour (juce::Colours::cyan.withAlpha (level * 0.4f));
                g.fillRect (geometry.rowBounds (row));
            }
        }
    }

    void paintLabel (juce::Graphics& g, const SequencerGeometry& geometry, int index, const SequencerRow& row, const RowSamples& samples)
    {
        paintLockMark (g, geometry.lockIconBounds (index).toFloat(), row.locked);
        paintSoloMark (g, geometry.soloIconBounds (index).toFloat(), row.soloed);

        if (auto* waveform = samples.getWaveform (row.file))
            paintWaveform (g, geometry.sampleBounds (index), *waveform, row.colour);
        else
            paintName (g, geometry.sampleBounds (index), row.name);
    }
} // namespace

void SequencerPainter::paint (juce::Graphics& g, const SequencerGeometry& geometry, const SequencerGrid& grid, const RowSamples& samples,
                              const Playhead& playhead, const SequencerGeometry::DropMark& dropMark)
{
    g.fillAll (juce::Colours::black);

    if (grid.rows.empty())
        return;

    if (grid.hasRow (dropMark.dropRow_))
        paintDropMark (g, geometry, dropMark);

    paintHighlights (g, geometry, grid);

    for (int row = 0; row < grid.getNumRows(); ++row)
        if (g.clipRegionIntersects (geometry.labelBounds (row)))
            paintLabel (g, geometry, row, grid[row], samples);

    paintBeatLines (g, geometry);
    paintCells (g, geometry, grid, samples, playhead);

    g.setColour (juce::Colours::grey.withAlpha (0.8f));
    g.drawRoundedRectangle (juce::Rectangle<int> (geometry.width, geometry.height).toFloat().reduced (0.5f), 8.0f, 1.0f);
    paintTopHandle (g, geometry.topHandleBounds().toFloat());
}

void SequencerPainter::paintDropMark (juce::Graphics& g, const SequencerGeometry& geometry, const SequencerGeometry::DropMark& mark) const
{
    using DropMode = SequencerGeometry::DropMode;
    const auto band = geometry.rowBounds (mark.dropRow_);
    const auto edge = mark.dropMode_ == DropMode::InsertBelow ? band.getBottom() : band.getY();
    const auto replaces = mark.dropMode_ == DropMode::Replace;

    g.setColour (colours.line.withAlpha (replaces ? 0.25f : 0.9f));
    g.fillRect (replaces ? band : band.withY (edge - 1).withHeight (2));
}

void SequencerPainter::paintBeatLines (juce::Graphics& g, const SequencerGeometry& geometry) const
{
    g.setColour (colours.line.withAlpha (0.6f));

    for (int step = 0; step <= geometry.getStepsPerLine(); step += SequencerGeometry::stepsPerBeat)
        g.fillRect (geometry.labelWidth + geometry.getStepPitch() * step, geometry.getBandTop (0), 1, geometry.getGridHeight());
}

void SequencerPainter::paintCells (juce::Graphics& g, const SequencerGeometry& geometry, const SequencerGrid& grid, const RowSamples& samples,
                                   const Playhead& playhead)
{
    const auto outline = colours.line.withAlpha (0.65f);
    std::vector<juce::Colour> onColours;

    for (const auto& row : grid.rows)
        onColours.push_back (samples.exists (row.file) ? row.colour : colours.cellOn);

    for (int step = 0; step < grid.numSteps; ++step)
    {
        if (! g.clipRegionIntersects (geometry.columnBounds (step)))
            continue;

        for (int row = 0; row < grid.getNumRows(); ++row)
        {
            const auto isOn = grid[row].isOn (step);
            const auto colour = isOn ? onColours[(size_t) row] : colours.cellOff;
            const auto* detail = isOn ? &grid[row].stepData[(size_t) step] : nullptr;

            if (playhead.isPlaying_ && step == playhead.currentStep_)
                CellPainter::paintPlaying (g, geometry.cellBounds (row, step), colour, detail, (float) playhead.playheadFraction_);
            else
                cellPainter_.paint (g, geometry.cellBounds (row, step), colour, detail, outline);
        }
    }
}

} // namespace kv5
