#include "sequencer/learn/HitMarkerPainter.h"

#include "core/Text.h"
#include "sequencer/learn/LearnLook.h"

namespace kv5
{

namespace
{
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

int HitMarkerPainter::getMarkerX (float seconds, juce::Rectangle<int> strip) const noexcept
{
    return strip.getX() + (int) ((float) strip.getWidth() * std::min (seconds / loop.durationSeconds, 1.0f));
}

int HitMarkerPainter::getHitMarkerAtPosition (juce::Point<int> position, juce::Rectangle<int> strip) const noexcept
{
    if (loop.durationSeconds <= 0.0f || std::abs (position.y - (strip.getBottom() - 8)) > 14)
        return -1;

    for (const auto& marker : loop.hitMarkers)
        if (std::abs (position.x - getMarkerX (marker.timeSeconds, strip)) < 9)
            return marker.index;

    return -1;
}

//==============================================================================
void HitMarkerPainter::drawSpectralMarkers (juce::Graphics& g, juce::Rectangle<int> strip) const
{
    for (const auto& marker : loop.hitMarkers)
    {
        const auto x = getMarkerX (marker.timeSeconds + markerDelaySeconds, strip);

        if (! g.clipRegionIntersects (strip.withX (x - 6).withWidth (12)))
            continue;

        g.setColour (colourOf (marker).withAlpha (0.6f));
        g.fillRect (strip.withX (x - 1).withWidth (3));
        drawDot (g, { x - 5, strip.getBottom() - 12, 10, 10 }, colourOf (marker), juce::Colours::white.withAlpha (0.8f));
    }
}

void HitMarkerPainter::drawSpectralLegend (juce::Graphics& g, juce::Rectangle<int> strip) const
{
    const auto& clusters = loop.classification_.clusters;

    if (clusters.empty())
        return;

    g.setColour (LearnLook::background.withAlpha (0.8f));
    g.fillRoundedRectangle (strip.reduced (5).removeFromTop (18).removeFromLeft (85 * (int) clusters.size() + 10).toFloat(), 4.0f);

    g.setFont ({ 10.0f, juce::Font::bold });
    auto x = strip.getX() + 10;

    for (auto cluster = clusters.begin(); cluster != clusters.end() && x <= strip.getRight() - 70; ++cluster, x += 80)
        drawLegendEntry (g, { x, strip.getY() + 7, 80, 12 }, 8, cluster->colour, describe (*cluster, ""), LearnLook::text);

    g.setColour (LearnLook::text.withAlpha (0.7f));
    g.drawText (juce::String ((int) (loop.classification_.overallConfidence * 100.0f)) + "%", strip.getRight() - 35, strip.getY() + 6, 30, 12,
                juce::Justification::centredRight);
}

void HitMarkerPainter::drawHitMarkers (juce::Graphics& g, juce::Rectangle<int> strip) const
{
    if (loop.hitMarkers.empty() || loop.durationSeconds <= 0.0f)
        return;

    for (const auto& marker : loop.hitMarkers)
        drawHitMarker (g, marker, { getMarkerX (marker.timeSeconds, strip), strip.getBottom() });

    drawMarkerLegend (g, strip);
}

void HitMarkerPainter::drawHitMarker (juce::Graphics& g, const LoopTranscription::HitMarker& marker, juce::Point<int> foot) const
{
    const auto isDiscarded = (marker.userTags & ml::HitTag::DISCARD) != 0, hasInstrument = marker.suggestedCategory != SuggestedCategory::None;
    const auto colour = isDiscarded                                     ? LearnLook::discarded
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
        drawCaption ("SELECTED", LearnLook::accent, 31);
        g.drawEllipse (box (16, 22, 20).toFloat(), 2.0f);
        return drawDot (g, box (10, 16, 17), colour.brighter (0.3f), colour.darker (0.3f));
    }

    if (marker.index == hoveredHitMarker_)
    {
        const juce::String name (hasInstrument ? getSuggestedCategoryName (marker.suggestedCategory) : DrumMapping::getCategoryName (marker.category));
        drawCaption (marker.isUserLabelled ? ml::getCompoundTagString (marker.userTags) : name, LearnLook::text, 32);
        return drawDot (g, box (12, 18, 18), colour.brighter (0.5f), colour.darker (0.3f));
    }

    drawDot (g, box (8, 14, 16), colour, colour.darker (0.3f));

    if (marker.isUserLabelled && isDiscarded)
        drawCaption ("X", juce::Colour (0xffff4444).withAlpha (0.8f), 28);
    else if (marker.isUserLabelled)
        drawCaption (utf8 ("✓"), juce::Colour (0xff44ff44).withAlpha (0.8f), 26, 8.0f);
}

void HitMarkerPainter::drawMarkerLegend (juce::Graphics& g, juce::Rectangle<int> strip) const
{
    auto x = strip.getX();

    const auto drawEntry = [&] (juce::Colour colour, const char* code, int width)
    {
        drawLegendEntry (g, { x, strip.getBottom() + 1, width, 10 }, 8, colour, code, LearnLook::text.withAlpha (0.7f));
        x += width;
    };

    g.setFont (9.0f);

    for (const auto& cluster : loop.classification_.clusters)
        if (x <= strip.getRight() - 60)
            drawEntry (cluster.colour, codeOf (cluster.suggestedCategory), 32);

    if (loop.classification_.clusters.empty())
        for (const auto& [category, code] : { std::pair { DrumCategory::Kick, "K" }, { DrumCategory::Snare, "S" }, { DrumCategory::HiHat, "H" }, { DrumCategory::Perc, "P" } })
            drawEntry (LoopTranscription::getCategoryColor (category), code, 25);
}

void HitMarkerPainter::drawClusterHitMarkers (juce::Graphics& g, juce::Rectangle<int> strip) const
{
    if (loop.durationSeconds <= 0.0f)
        return;

    for (const auto& marker : loop.hitMarkers)
    {
        const auto isHovered = marker.index == hoveredHitMarker_;
        const auto colour = colourOf (marker).brighter (isHovered ? 0.5f : 0.0f);
        const juce::Rectangle<int> dot (getMarkerX (marker.timeSeconds, strip) - 5, strip.getBottom() - 12, 10, 10);
        drawDot (g, dot.expanded (isHovered ? 2 : 0), colour, colour.darker (0.3f));
    }
}

void HitMarkerPainter::drawClusterLegend (juce::Graphics& g, juce::Rectangle<int> area) const
{
    const auto& clusters = loop.classification_.clusters;
    auto x = area.getX();
    g.setFont (10.0f);

    for (auto cluster = clusters.begin(); cluster != clusters.end() && x <= area.getRight() - 80; ++cluster, x += 90)
        drawLegendEntry (g, { x, area.getY(), 92, 14 }, 10, cluster->colour, describe (*cluster, " "), LearnLook::text.withAlpha (0.8f));

    if (clusters.empty() || x >= area.getRight() - 100)
        return;

    g.setColour (LearnLook::text.withAlpha (0.6f));
    g.drawText ("Conf: " + juce::String (std::lround (loop.classification_.overallConfidence * 100.0f)) + "%", area.getRight() - 80, area.getY(), 80, 14,
                juce::Justification::centredRight);
}

} // namespace kv5
