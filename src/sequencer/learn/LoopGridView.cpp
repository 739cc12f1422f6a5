#include "sequencer/learn/LoopGridView.h"

#include "core/TaggedLog.h"
#include "sequencer/learn/LearnLook.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[PatternPreviewDialog] " };

static constexpr juce::uint32 bandColours[] = { 0xffff4444, 0xffff6644, 0xffffaa44, 0xffffff44, 0xff44ff44, 0xff44ffff };

static void drawDashedColumn (juce::Graphics& g, juce::Rectangle<int> column, int dashLength, int spacing)
{
    for (auto y = column.getY(); y < column.getBottom(); y += spacing)
        g.fillRect (column.withY (y).withHeight (dashLength));
}

LoopGridView::LoopGridView (const LoopSound& sound, const LoopTranscription& loop) : sound_ (sound), loop_ (loop)
{
    setOpaque (true);

    logLine ("=== UPDATE WAVEFORM THUMBNAIL ===");
    waveformPeaks_ = sound.computeOutline();
    logLine (waveformPeaks_.empty() ? "  No audio data" : "  Generated " + juce::String (waveformPeaks_.size()) + " peaks");
}

int LoopGridView::getStepAtPosition (juce::Point<int> position, juce::Rectangle<int> strip) const noexcept
{
    if (loop_.gridSize <= 0 || ! strip.contains (position))
        return -1;

    return (int) ((juce::int64) loop_.gridSize * (position.x - strip.getX()) / strip.getWidth());
}

void LoopGridView::setViewMode (ViewMode mode)
{
    viewMode_ = mode;
    logLine (mode == ViewMode::Spectral ? "View mode changed to: Spectral" : "View mode changed to: Waveform");

    if (mode == ViewMode::Spectral && spectralSlices_.empty())
        computeSpectralData();

    repaint();
}

void LoopGridView::computeSpectralData()
{
    logLine ("=== COMPUTING SPECTRAL DATA ===");
    spectralSlices_ = sound_.computeSpectralSlices();
    logLine (spectralSlices_.empty() ? "  No audio data!" : "  Computed " + juce::String (spectralSlices_.size()) + " spectral slices");
}

void LoopGridView::fitSize()
{
    const auto geometry = getGeometry();
    setSize (geometry.getStepsWidth() + 95, geometry.getStride() * geometry.numRows + 145);
}

void LoopGridView::setHover (LearnGridGeometry::Cell cell, int hit)
{
    if (cell == hoveredCell_ && hit == hoveredHitMarker_)
        return;

    hoveredCell_ = cell;
    hoveredHitMarker_ = hit;
    repaint();
}

void LoopGridView::mouseDown (const juce::MouseEvent& event)
{
    const auto position = event.getPosition();
    const auto isPlainClick = event.mods.isLeftButtonDown() && ! event.mods.isPopupMenu();

    if (const auto step = getStepAtPosition (position, getStripArea()); step >= 0 && isPlainClick)
        onStepPressed (step);
    else if (const auto row = getGeometry().getRowLabelAtPosition (position); row >= 0 && isPlainClick)
        onRowLabelPressed (row);
    else if (const auto cell = getGeometry().getCellAtPosition (position); cell.exists())
        onCellPressed (cell, event.mods.isPopupMenu());
}

void LoopGridView::mouseMove (const juce::MouseEvent& event)
{
    setHover (getGeometry().getCellAtPosition (event.getPosition()), getMarkers().getHitMarkerAtPosition (event.getPosition(), getStripArea()));
}

//==============================================================================
void LoopGridView::paint (juce::Graphics& g)
{
    g.fillAll (LearnLook::background);
    const auto strip = getStripArea();

    if (viewMode_ == ViewMode::Spectral)
        drawSpectralView (g, strip);
    else
        drawWaveform (g, strip);

    drawGridOverlay (g, strip);
    drawStepColumnHighlight (g, strip);
    drawPatternGrid (g, getGeometry());
}

void LoopGridView::drawWaveform (juce::Graphics& g, juce::Rectangle<int> strip) const
{
    g.setColour (LearnLook::waveformBackground);
    g.fillRoundedRectangle (strip.toFloat(), 4.0f);

    if (waveformPeaks_.empty() || strip.isEmpty())
        return;

    const auto centre = (float) strip.getCentreY(), scale = (float) strip.getHeight() * 0.45f;
    const auto shown = strip.getIntersection (g.getClipBounds());
    g.setColour (LearnLook::waveform);

    for (auto x = shown.getX(); x < shown.getRight(); ++x)
    {
        const auto peak = waveformPeaks_[(size_t) (x - strip.getX()) * waveformPeaks_.size() / (size_t) strip.getWidth()].getIntersectionWith ({ -1.0f, 1.0f });
        g.drawVerticalLine (x, centre - peak.getEnd() * scale, centre - peak.getStart() * scale);
    }

    g.setColour (LearnLook::text.withAlpha (0.2f));
    g.fillRect (strip.withY (strip.getCentreY()).withHeight (1));

    if (loop_.hasStep (playStep_))
    {
        g.setColour (juce::Colours::white.withAlpha (0.7f));
        g.fillRect (strip.withWidth (1).translated ((2 * playStep_ + 1) * getGeometry().getStride() / 2, 0));
    }
}

void LoopGridView::drawSpectralView (juce::Graphics& g, juce::Rectangle<int> strip) const
{
    g.setColour (LearnLook::waveformBackground);
    g.fillRect (strip);

    if (spectralSlices_.empty())
    {
        g.setColour (LearnLook::text.withAlpha (0.5f));
        g.drawText ("Computing spectral data...", strip, juce::Justification::centred);
        return;
    }

    const auto numSlices = (int) spectralSlices_.size();
    const auto bandHeight = strip.getHeight() / SpectralFingerprint::numBands, columnWidth = std::max (strip.getWidth() / numSlices, 1) + 1;
    g.setFont (9.0f);

    for (size_t band = 0; band < std::size (bandColours); ++band)
    {
        const auto lane = strip.withHeight (bandHeight).translated (0, bandHeight * (SpectralFingerprint::numBands - 1 - (int) band));

        for (int slice = 0; slice < numSlices; ++slice)
        {
            g.setColour (juce::Colour (bandColours[band]).withAlpha (std::min (spectralSlices_[(size_t) slice].bands[band] * 1.5f, 1.0f)));
            g.fillRect (lane.withWidth (columnWidth).translated (slice * strip.getWidth() / numSlices, 0));
        }

        g.setColour (LearnLook::text.withAlpha (0.7f));
        g.drawText (ml::SpectralFingerprint::BAND_NAMES[band], lane.withWidth (38).translated (-40, 0), juce::Justification::centredRight);
        g.setColour (juce::Colour (0x40ffffff));
        g.fillRect (lane.withHeight (1));
    }

    getMarkers().drawSpectralMarkers (g, strip);
    getMarkers().drawSpectralLegend (g, strip);
}

void LoopGridView::drawGridOverlay (juce::Graphics& g, juce::Rectangle<int> strip) const
{
    if (strip.isEmpty())
        return;

    const auto geometry = getGeometry();
    const auto steps = geometry.getStepsIn (g.getClipBounds());

    for (auto step = steps.getStart(); step <= steps.getEnd(); ++step)
    {
        const auto line = strip.withWidth (1).translated (step * geometry.getStride(), 0);
        const auto isBar = step > 0 && step % subdivision_ == 0, isBeat = step % getStepsPerBeat() == 0;

        if (isBar || ! isTripletGrid_)
        {
            g.setColour (isBar ? LearnLook::gridLine.brighter (0.3f) : isBeat ? LearnLook::gridLine : LearnLook::gridLine.withAlpha (0.3f));
            g.fillRect (line);
        }
        else
        {
            g.setColour (isBeat ? LearnLook::triplet.withAlpha (0.6f) : LearnLook::gridLine.withAlpha (0.2f));
            drawDashedColumn (g, line, isBeat ? 2 : 1, isBeat ? 4 : 6);
        }
    }
}

void LoopGridView::drawStepColumnHighlight (juce::Graphics& g, juce::Rectangle<int> strip) const
{
    if (! loop_.hasStep (selectedStep_))
        return;

    const auto stride = getGeometry().getStride();
    const auto column = strip.withWidth (stride).translated (selectedStep_ * stride, 0);

    g.setColour (LearnLook::accent.withAlpha (0.2f));
    g.fillRect (column);
    g.setColour (LearnLook::accent.withAlpha (0.8f));
    g.fillRect (column.withWidth (1));
    g.fillRect (column.withWidth (1).translated (stride, 0));
}

//==============================================================================
void LoopGridView::drawPatternGrid (juce::Graphics& g, const LearnGridGeometry& geometry) const
{
    if (loop_.rows.empty())
        return;

    const auto steps = geometry.getStepsIn (g.getClipBounds());
    g.setFont (10.0f);

    for (auto step = steps.getStart(); step < steps.getEnd(); ++step)
        drawStepNumber (g, geometry.getNumberBounds (step), step);

    g.setFont ({ 12.0f, juce::Font::bold });

    for (int rowIndex = 0; rowIndex < loop_.getNumRows(); ++rowIndex)
    {
        const auto& row = loop_.rows[(size_t) rowIndex];
        g.setColour (row.getTextColour());
        g.drawFittedText (row.name, geometry.getLabelBounds (rowIndex), juce::Justification::centredRight, 2);

        for (auto step = steps.getStart(); step < steps.getEnd() && row.hasStep (step); ++step)
            drawCell (g, geometry.getCellBounds (rowIndex, step).toFloat(), { rowIndex, step });
    }

    if (loop_.hasStep (playStep_))
    {
        g.setColour (juce::Colours::white.withAlpha (0.3f));
        g.fillRect (geometry.getCellBounds (0, playStep_).withHeight (geometry.numRows * geometry.getStride()));
    }
}

void LoopGridView::drawStepNumber (juce::Graphics& g, juce::Rectangle<int> area, int step) const
{
    if (step % subdivision_ == 0)
        g.setColour (LearnLook::text.withAlpha (0.9f));
    else if (step % getStepsPerBeat() == 0)
        g.setColour ((isTripletGrid_ ? LearnLook::triplet : LearnLook::text).withAlpha (0.8f));
    else
        g.setColour (LearnLook::text.withAlpha (0.4f));

    g.drawFittedText (juce::String ((getStepsPerBeat() == 3 ? step % 3 : step) + 1), area, juce::Justification::centred, 1, 0.5f);
}

void LoopGridView::drawCell (juce::Graphics& g, juce::Rectangle<float> area, LearnGridGeometry::Cell cell) const
{
    constexpr auto corner = 3.0f;
    const auto& row = loop_.rows[(size_t) cell.row];

    g.setColour (row.isOn (cell.step) ? row.colour : cell == hoveredCell_ ? LearnLook::cellHover : LearnLook::cellOff);
    g.fillRoundedRectangle (area, corner);

    if (cell.step % getStepsPerBeat() == 0)
    {
        g.setColour (isTripletGrid_ ? LearnLook::triplet.withAlpha (0.5f) : LearnLook::panel.brighter (0.2f));
        g.drawRoundedRectangle (area, corner, isTripletGrid_ ? 1.5f : 1.0f);
    }

    if (row.isOn (cell.step))
    {
        g.setColour (juce::Colours::white.withAlpha (0.3f));
        g.fillEllipse (area.reduced (6.0f));
    }
}

} // namespace kv5
