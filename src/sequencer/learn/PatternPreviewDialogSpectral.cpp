#include "sequencer/learn/PatternPreviewDialog.h"

#include "core/Text.h"
#include "classification/dialogs/SpectralSeparateDialog.h"

namespace kv5
{

namespace
{
constexpr int beatsPerBar = 4;
constexpr juce::uint32 bandColours[] = { 0xffff4444, 0xffff6644, 0xffffaa44, 0xffffff44, 0xff44ff44, 0xff44ffff };

/** The extractor's times come before the attacks; this brings the markers to where the bands light up. */
constexpr float markerDelaySeconds = 0.015f;

juce::Colour colourOf (const LoopTranscription::HitMarker& marker)
{
    return marker.colour.isTransparent() ? LoopTranscription::getCategoryColor (marker.category) : marker.colour;
}

const char* codeOf (SuggestedCategory instrument)
{
    constexpr const char* codes[] = { "?", "K", "S", "HH", "OH", "CL", "TM", "RM", "P", "CR", "RD", "GH", "FL" };
    return codes[(size_t) instrument < std::size (codes) ? (size_t) instrument : 0];
}

juce::String describe (const PatternCluster& cluster, const char* separator)
{
    return getSuggestedCategoryName (cluster.suggestedCategory) + (separator + ("(" + juce::String (cluster.hitIndices.size()) + ")"));
}

void drawDot (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour fill, juce::Colour outline = {})
{
    g.setColour (fill);
    g.fillEllipse (area.toFloat());
    g.setColour (outline);
    g.drawEllipse (area.toFloat(), 1.0f);
}

void drawLegendEntry (juce::Graphics& g, juce::Rectangle<int> area, int dotSize, juce::Colour dotColour, const juce::String& text, juce::Colour textColour)
{
    drawDot (g, area.removeFromLeft (dotSize).withSizeKeepingCentre (dotSize, dotSize), dotColour);
    g.setColour (textColour);
    g.drawText (text, area.withTrimmedLeft (2), juce::Justification::centredLeft);
}
} // namespace

void PatternPreviewDialog::setViewMode (ViewMode mode)
{
    viewMode_ = mode;
    showViewMode();
    logLine (mode == ViewMode::Spectral ? "View mode changed to: Spectral" : "View mode changed to: Waveform");

    if (mode == ViewMode::Spectral && spectralSlices_.empty())
        computeSpectralData();

    content_.repaint();
}

void PatternPreviewDialog::computeSpectralData()
{
    logLine ("=== COMPUTING SPECTRAL DATA ===");
    spectralSlices_ = sound_.computeSpectralSlices();
    logLine (spectralSlices_.empty() ? "  No audio data!" : "  Computed " + juce::String (spectralSlices_.size()) + " spectral slices");
}

void PatternPreviewDialog::openBandSplitter()
{
    if (sound_.isEmpty())
        return;

    logLine ("Opening Spectral Separate dialog");
    logLine ("  Bars: " + juce::String (numBars_) + ", BeatsPerBar: " + juce::String (beatsPerBar));

    showSpectralSeparateDialog (this, sound_.audio, sound_.sampleRate, numBars_, beatsPerBar,
                                [self = SafePointer<PatternPreviewDialog> (this)] (const auto& patterns, const auto& names)
                                {
                                    juce::MessageManager::callAsync ([self, patterns, names]
                                                                     {
                                                                         if (self != nullptr)
                                                                             self->applySpectralSeparationResult (patterns, names);
                                                                     });
                                });
}

void PatternPreviewDialog::applySpectralSeparationResult (const std::vector<std::vector<bool>>& patterns, const std::vector<std::string>& names)
{
    logLine ("=== APPLYING SPECTRAL SEPARATION RESULT ===");
    logLine ("Received " + juce::String (patterns.size()) + " band patterns");

    if (! patterns.empty() && (int) patterns.front().size() != grid_.gridSize)
        returnToSixteenths();

    grid_.takeBands (patterns, names, CustomCategoryManager::getInstance().getCategories());
    rebuildSaveToggles (true);
    rebuildHitMarkers();
    updateInfoLabel();

    logLine ("Spectral separation applied successfully!");
    rowsChanged();
}

//==============================================================================
int PatternPreviewDialog::getMarkerX (float seconds, juce::Rectangle<int> area) const noexcept
{
    return area.getX() + (int) ((float) area.getWidth() * std::min (seconds / sound_.durationSeconds, 1.0f));
}

void PatternPreviewDialog::drawSpectralView (juce::Graphics& g, juce::Rectangle<int> area) const
{
    g.setColour (Palette::waveformBackground);
    g.fillRect (area);

    if (spectralSlices_.empty())
    {
        g.setColour (Palette::text.withAlpha (0.5f));
        g.drawText ("Computing spectral data...", area, juce::Justification::centred);
        return;
    }

    const auto numSlices = (int) spectralSlices_.size();
    const auto bandHeight = area.getHeight() / SpectralFingerprint::numBands, columnWidth = std::max (area.getWidth() / numSlices, 1) + 1;
    g.setFont (9.0f);

    for (size_t band = 0; band < std::size (bandColours); ++band)
    {
        const auto lane = area.withHeight (bandHeight).translated (0, bandHeight * (SpectralFingerprint::numBands - 1 - (int) band));

        for (int slice = 0; slice < numSlices; ++slice)
        {
            g.setColour (juce::Colour (bandColours[band]).withAlpha (std::min (spectralSlices_[(size_t) slice].bands[band] * 1.5f, 1.0f)));
            g.fillRect (lane.withWidth (columnWidth).translated (slice * area.getWidth() / numSlices, 0));
        }

        g.setColour (Palette::text.withAlpha (0.7f));
        g.drawText (ml::SpectralFingerprint::BAND_NAMES[band], lane.withWidth (38).translated (-40, 0), juce::Justification::centredRight);
        g.setColour (juce::Colour (0x40ffffff));
        g.fillRect (lane.withHeight (1));
    }

    drawSpectralMarkers (g, area);
    drawSpectralLegend (g, area);
}

void PatternPreviewDialog::drawSpectralMarkers (juce::Graphics& g, juce::Rectangle<int> area) const
{
    for (const auto& marker : grid_.hitMarkers)
    {
        const auto x = getMarkerX (marker.timeSeconds + markerDelaySeconds, area);

        if (! g.clipRegionIntersects (area.withX (x - 6).withWidth (12)))
            continue;

        g.setColour (colourOf (marker).withAlpha (0.6f));
        g.fillRect (area.withX (x - 1).withWidth (3));
        drawDot (g, { x - 5, area.getBottom() - 12, 10, 10 }, colourOf (marker), juce::Colours::white.withAlpha (0.8f));
    }
}

void PatternPreviewDialog::drawSpectralLegend (juce::Graphics& g, juce::Rectangle<int> area) const
{
    const auto& clusters = classification_.clusters;

    if (clusters.empty())
        return;

    g.setColour (Palette::background.withAlpha (0.8f));
    g.fillRoundedRectangle (area.reduced (5).removeFromTop (18).removeFromLeft (85 * (int) clusters.size() + 10).toFloat(), 4.0f);

    g.setFont ({ 10.0f, juce::Font::bold });
    auto x = area.getX() + 10;

    for (auto cluster = clusters.begin(); cluster != clusters.end() && x <= area.getRight() - 70; ++cluster, x += 80)
        drawLegendEntry (g, { x, area.getY() + 7, 80, 12 }, 8, cluster->colour, describe (*cluster, ""), Palette::text);

    g.setColour (Palette::text.withAlpha (0.7f));
    g.drawText (juce::String ((int) (classification_.overallConfidence * 100.0f)) + "%", area.getRight() - 35, area.getY() + 6, 30, 12,
                juce::Justification::centredRight);
}

//==============================================================================
void PatternPreviewDialog::drawHitMarkers (juce::Graphics& g, juce::Rectangle<int> area) const
{
    if (grid_.hitMarkers.empty() || sound_.isEmpty())
        return;

    for (const auto& marker : grid_.hitMarkers)
        drawHitMarker (g, marker, { getMarkerX (marker.timeSeconds, area), area.getBottom() });

    drawMarkerLegend (g, area);
}

void PatternPreviewDialog::drawHitMarker (juce::Graphics& g, const HitMarker& marker, juce::Point<int> foot) const
{
    const auto isDiscarded = (marker.userTags & ml::HitTag::DISCARD) != 0, hasInstrument = marker.suggestedCategory != SuggestedCategory::None;
    const auto colour = isDiscarded                                     ? Palette::discarded
                      : hasInstrument && marker.colour.isTransparent() ? getSuggestedCategoryColour (marker.suggestedCategory)
                                                                        : colourOf (marker);

    const auto box = [foot] (int width, int height, int rise) { return juce::Rectangle<int> (foot.x - width / 2, foot.y - rise, width, height); };

    const auto drawCaption = [&] (const juce::String& text, juce::Colour textColour, int rise, const juce::Font& font = { 10.0f, juce::Font::bold })
    {
        g.setColour (textColour);
        g.setFont (font);
        g.drawText (text, box (60, 12, rise), juce::Justification::centred);
    };

    if (marker.index == selectedHitMarker_)
    {
        drawCaption ("SELECTED", Palette::accent, 31);
        g.drawEllipse (box (16, 22, 20).toFloat(), 2.0f);
        return drawDot (g, box (10, 16, 17), colour.brighter (0.3f), colour.darker (0.3f));
    }

    if (marker.index == hoveredHitMarker_)
    {
        const juce::String name (hasInstrument ? getSuggestedCategoryName (marker.suggestedCategory) : DrumMapping::getCategoryName (marker.category));
        drawCaption (marker.isUserLabelled ? ml::getCompoundTagString (marker.userTags) : name, Palette::text, 32);
        return drawDot (g, box (12, 18, 18), colour.brighter (0.5f), colour.darker (0.3f));
    }

    drawDot (g, box (8, 14, 16), colour, colour.darker (0.3f));

    if (marker.isUserLabelled && isDiscarded)
        drawCaption ("X", juce::Colour (0xffff4444).withAlpha (0.8f), 28);
    else if (marker.isUserLabelled)
        drawCaption (utf8 ("✓"), juce::Colour (0xff44ff44).withAlpha (0.8f), 26, 8.0f);
}

void PatternPreviewDialog::drawMarkerLegend (juce::Graphics& g, juce::Rectangle<int> area) const
{
    auto x = area.getX();

    const auto drawEntry = [&] (juce::Colour colour, const char* code, int width)
    {
        drawLegendEntry (g, { x, area.getBottom() + 1, width, 10 }, 8, colour, code, Palette::text.withAlpha (0.7f));
        x += width;
    };

    g.setFont (9.0f);

    for (const auto& cluster : classification_.clusters)
        if (x <= area.getRight() - 60)
            drawEntry (cluster.colour, codeOf (cluster.suggestedCategory), 32);

    if (classification_.clusters.empty())
        for (const auto& [category, code] : { std::pair { DrumCategory::Kick, "K" }, { DrumCategory::Snare, "S" }, { DrumCategory::HiHat, "H" }, { DrumCategory::Perc, "P" } })
            drawEntry (LoopTranscription::getCategoryColor (category), code, 25);
}

void PatternPreviewDialog::drawClusterHitMarkers (juce::Graphics& g, juce::Rectangle<int> area) const
{
    if (sound_.isEmpty())
        return;

    for (const auto& marker : grid_.hitMarkers)
    {
        const auto isHovered = marker.index == hoveredHitMarker_;
        const auto colour = colourOf (marker).brighter (isHovered ? 0.5f : 0.0f);
        const juce::Rectangle<int> dot (getMarkerX (marker.timeSeconds, area) - 5, area.getBottom() - 12, 10, 10);
        drawDot (g, dot.expanded (isHovered ? 2 : 0), colour, colour.darker (0.3f));
    }
}

void PatternPreviewDialog::drawClusterLegend (juce::Graphics& g, juce::Rectangle<int> area) const
{
    const auto& clusters = classification_.clusters;
    auto x = area.getX();
    g.setFont (10.0f);

    for (auto cluster = clusters.begin(); cluster != clusters.end() && x <= area.getRight() - 80; ++cluster, x += 90)
        drawLegendEntry (g, { x, area.getY(), 92, 14 }, 10, cluster->colour, describe (*cluster, " "), Palette::text.withAlpha (0.8f));

    if (clusters.empty() || x >= area.getRight() - 100)
        return;

    g.setColour (Palette::text.withAlpha (0.6f));
    g.drawText ("Conf: " + juce::String (std::lround (classification_.overallConfidence * 100.0f)) + "%", area.getRight() - 80, area.getY(), 80, 14,
                juce::Justification::centredRight);
}

} // namespace kv5
