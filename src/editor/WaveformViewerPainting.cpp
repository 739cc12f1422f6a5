#include "editor/Colors.h"
#include "editor/Trace.h"
#include "editor/WaveformViewer.h"

namespace kv4juce
{

namespace
{
const juce::Colour backgroundColour (0xff1a1e26);

struct HandleLook
{
    const char* label;
    juce::uint32 rgb, markerRgb;
    juce::uint8 zoneAlpha;

    juce::Colour withAlpha (juce::uint8 alpha) const { return juce::Colour (rgb).withAlpha (alpha); }
};

const HandleLook& lookOf (WaveformViewer::Zone handle)
{
    static constexpr HandleLook looks[] { { "FADE IN", 0x00ff00, 0x00ff00, 40 },
                                          { "FADE OUT", 0xff0000, 0x00ff00, 40 },
                                          { "TRIM START", 0xffc107, 0xffc107, 50 },
                                          { "TRIM END", 0xffc107, 0xffc107, 50 } };

    return looks[(int) handle - (int) WaveformViewer::Zone::FadeIn];
}

juce::ColourGradient playGradient (juce::Line<float> axis, std::array<float, 4> alphas)
{
    juce::ColourGradient gradient (Colors::accent.withAlpha (alphas[0]), axis.getStart(), Colors::accent.withAlpha (alphas[3]), axis.getEnd(), false);
    gradient.addColour (0.35, Colors::accent.withAlpha (alphas[1]));
    gradient.addColour (0.8, Colors::accent.withAlpha (alphas[2]));
    return gradient;
}

/** The envelope along the axis: above it for a positive height, below it for a negative one. */
std::vector<juce::Point<float>> outline (const std::vector<float>& peaks, juce::Line<float> axis, float height)
{
    constexpr auto maxPeak = 4.0f; // far outside the view; the renderer's integers overflow on more
    std::vector<juce::Point<float>> points;

    for (size_t i = 0; i < peaks.size(); ++i)
        points.push_back (axis.getPointAlongLineProportionally ((float) i / (float) peaks.size()).translated (0.0f, -height * std::min (peaks[i], maxPeak)));

    return points;
}
} // namespace

void WaveformViewer::paint (juce::Graphics& g)
{
    const auto bounds = getLocalBounds();

    g.fillAll (backgroundColour);
    drawWaveform (g, bounds);
    drawHandleMarkers (g, bounds);
    drawHandleLines (g, bounds);
    drawZoneOverlays (g, bounds);
}

void WaveformViewer::drawWaveform (juce::Graphics& g, const juce::Rectangle<int>& bounds) const
{
    if (displayPoints.empty())
        return;

    const auto inner = bounds.reduced (margin);
    const auto axis = juce::Line (inner.getX(), inner.getCentreY(), inner.getRight(), inner.getCentreY()).toFloat();
    const auto height = (float) (inner.getHeight() / 2 - margin);
    const auto upper = outline (displayPoints, axis, height), lower = outline (displayPoints, axis, -height);
    const auto showsPlaying = isPlaying && playPosition > 0.0f;

    juce::Path edges, body;
    body.startNewSubPath (axis.getStart());
    std::for_each (upper.begin(), upper.end(), [&] (auto point) { body.lineTo (point); });
    std::for_each (lower.rbegin(), lower.rend(), [&] (auto point) { body.lineTo (point); });
    body.closeSubPath();

    for (const auto* points : { &upper, &lower })
    {
        edges.startNewSubPath (points->front());
        std::for_each (points->begin() + 1, points->end(), [&] (auto point) { edges.lineTo (point); });
    }

    if (showsPlaying)
        trace ("[WaveformViewer] Drawing gradient: playbackPosition=" + juce::String (playPosition));

    g.setColour (Colors::accent.withAlpha (0.3f));
    g.drawLine (axis);
    g.setFillType (showsPlaying ? juce::FillType (playGradient (axis, { 0.9f, 0.7f, 0.5f, 0.3f })) : Colors::accent);
    g.strokePath (edges, juce::PathStrokeType (1.5f));
    g.setFillType (showsPlaying ? juce::FillType (playGradient (axis, { 0.4f, 0.3f, 0.2f, 0.15f })) : Colors::accent.withAlpha (0.2f));
    g.fillPath (body);
}

void WaveformViewer::drawHandleMarkers (juce::Graphics& g, const juce::Rectangle<int>& bounds) const
{
    const auto inner = bounds.reduced (margin);

    for (const auto handle : handles)
    {
        if (! isSet (handle))
            continue;

        const auto x = (float) positionToPixel (getHandlePosition (handle), inner), top = (float) inner.getY();
        juce::Path marker;
        marker.addTriangle (x - 6.0f, top, x + 6.0f, top, x, top + 10.0f);

        g.setColour (juce::Colour (lookOf (handle).markerRgb).withAlpha (0.7f));
        g.fillPath (marker);
        g.setColour (juce::Colours::white.withAlpha (0.5f));
        g.strokePath (marker, juce::PathStrokeType (1.0f));
    }
}

void WaveformViewer::drawHandleLines (juce::Graphics& g, const juce::Rectangle<int>& bounds) const
{
    constexpr juce::uint8 draggedAlpha = 180, hoveredAlpha = 153;
    const auto inner = bounds.reduced (margin);

    for (const auto handle : handles)
    {
        if (! isSet (handle) || (handle != dragZone && handle != hoverZone))
            continue;

        const auto x = positionToPixel (getHandlePosition (handle), inner);
        g.setColour (lookOf (handle).withAlpha (handle == dragZone ? draggedAlpha : hoveredAlpha));
        g.drawLine (juce::Line (x, inner.getY(), x, inner.getBottom()).toFloat(), 3.0f);
    }
}

void WaveformViewer::drawZoneOverlays (juce::Graphics& g, const juce::Rectangle<int>& bounds) const
{
    if (! mouseInside || hoverZone == Zone::None || hoverZone == Zone::PlayArea || isSet (hoverZone))
        return;

    const auto& look = lookOf (hoverZone);
    const auto area = getZoneRect (hoverZone, bounds);

    g.setColour (look.withAlpha (look.zoneAlpha));
    g.fillRect (area);
    g.setColour (look.withAlpha (150));
    g.drawRect (area, 2);

    // A trim strip is narrower than a single letter, so its label stands beside it.
    const auto isTrim = hoverZone == Zone::TrimStart || hoverZone == Zone::TrimEnd;
    g.setColour (look.withAlpha (200));
    g.setFont (12.0f);
    g.drawText (look.label, (isTrim ? getZoneRect (Zone::PlayArea, bounds) : area).reduced (5),
                hoverZone == Zone::TrimEnd ? juce::Justification::topRight : juce::Justification::topLeft, true);
}

} // namespace kv4juce
