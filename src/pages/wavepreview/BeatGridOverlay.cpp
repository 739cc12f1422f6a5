#include "pages/wavepreview/BeatGridOverlay.h"

#include "pages/wavepreview/WavePreviewLook.h"
#include "ui/TextWidth.h"

namespace kv5
{

namespace
{
using Look = WavePreviewLook;

constexpr float grabPixels = 6.0f;
constexpr float clickPixels = 3.0f;     // the mouse may slip this far within a click
constexpr double leastLinePixels = 6.0; // between lines that would else hide the waveform
constexpr double leastNumberPixels = 34.0;
constexpr auto laneHeight = (float) Timeline::laneHeight;

juce::Colour getSliceColour (size_t index)
{
    return index % 2 == 0 ? Look::accent : Look::violet;
}

/** 1, 2, 4 ...: every how-manieth of things this far apart can be drawn. */
int chooseStride (double pixelsApart, double leastPixels)
{
    return juce::nextPowerOfTwo ((int) std::ceil (juce::jlimit (1.0, 65536.0, leastPixels / pixelsApart)));
}

void drawUpright (juce::Graphics& g, float x, juce::Rectangle<float> area, float thickness)
{
    g.fillRect (std::round (x - thickness / 2.0f), area.getY(), thickness, area.getHeight());
}

void drawHandle (juce::Graphics& g, float x, juce::Rectangle<float> area, juce::Colour colour)
{
    const auto grip = juce::Rectangle<float> (9.0f, 30.0f).withCentre ({ x, area.getY() + laneHeight + 24.0f }).constrainedWithin (area);

    g.setColour (colour);
    drawUpright (g, x, area, 2.0f);
    g.fillRoundedRectangle (grip, 3.0f);
    g.setColour (Look::night);
    g.fillRect (grip.withSizeKeepingCentre (1.0f, 16.0f));
}

/** A label in the lane above the waveform, with the longest of the texts that fits. */
void drawTab (juce::Graphics& g, juce::Rectangle<float> area, juce::Colour colour, const juce::StringArray& texts)
{
    const juce::Font font (12.0f, juce::Font::bold);
    const auto tab = area.withHeight (laneHeight).reduced (std::min (1.5f, area.getWidth() / 4.0f), 3.0f);

    g.setColour (colour.withAlpha (0.24f));
    g.fillRoundedRectangle (tab, 3.0f);
    g.setColour (colour.brighter (0.3f));
    g.setFont (font);

    for (const auto& text : texts)
        if (tab.getWidth() > 12.0f && (float) getTextWidth (font, text) + 4.0f <= tab.getWidth())
            return g.drawText (text, tab, juce::Justification::centred, false);
}
} // namespace

void BeatGridOverlay::show (const SlicePlan& newPlan, PreparationStep newStep, Span visibleSeconds, bool shouldShowGrid)
{
    plan = newPlan;
    slices = plan.getSlices();
    step = newStep;
    seconds = visibleSeconds;
    showsGrid = shouldShowGrid;

    if (hovered && std::find (slices.begin(), slices.end(), *hovered) == slices.end())
        hovered.reset();

    repaint();
}

void BeatGridOverlay::setPlayhead (std::optional<double> position)
{
    for (const auto& time : { std::exchange (playhead, position), position })
        if (time && ! getTimeline().isEmpty())
            repaint (juce::roundToInt (getTimeline().toX (*time)) - 2, 0, 5, getHeight());
}

//==============================================================================
juce::Rectangle<float> BeatGridOverlay::getAreaOf (Span span) const
{
    const auto timeline = getTimeline();
    const auto visible = span.getIntersectionWith (seconds);

    return juce::Rectangle<float>::leftTopRightBottom (timeline.toX (visible.getStart()), 0.0f, timeline.toX (visible.getEnd()),
                                                       (float) (getHeight() - Timeline::rulerHeight));
}

void BeatGridOverlay::paint (juce::Graphics& g)
{
    if (getTimeline().isEmpty())
        return;

    if (step == PreparationStep::length)
        paintSelection (g);
    else if (showsGrid)
        paintGrid (g);

    if (step == PreparationStep::slice)
        paintSlices (g);

    if (step == PreparationStep::tempo || step == PreparationStep::process || (step == PreparationStep::slice && plan.isAutoMode()))
        paintLoopLane (g);

    if (eraser)
    {
        g.setColour (Look::red.withAlpha (0.35f));
        g.fillRect (getAreaOf (*eraser).expanded (1.0f, 0.0f));
    }

    if (playhead)
    {
        g.setColour (juce::Colours::white);
        drawUpright (g, getTimeline().toX (*playhead), getAreaOf (seconds), 2.0f);
    }
}

void BeatGridOverlay::paintSelection (juce::Graphics& g) const
{
    const auto whole = getAreaOf (seconds), selected = getAreaOf (plan.getSelection());
    const auto length = juce::String (plan.getSelection().getLength(), 2) + " s";

    g.setColour (Look::night.withAlpha (0.72f));
    g.fillRect (whole.withRight (selected.getX()));
    g.fillRect (whole.withLeft (selected.getRight()));

    drawTab (g, selected, Look::accent, { (plan.selectsAll() ? "WHOLE FILE   " : "SELECTION   ") + length, length });

    if (plan.selectsAll())
        return;

    g.setColour (Look::accent.withAlpha (0.06f));
    g.fillRect (selected);
    drawHandle (g, selected.getX(), whole, Look::accent);
    drawHandle (g, selected.getRight(), whole, Look::accent);
}

void BeatGridOverlay::paintGrid (juce::Graphics& g) const
{
    const auto timeline = getTimeline();
    const auto area = getAreaOf (seconds).withTrimmedTop (laneHeight);
    const auto& grid = plan.getGrid();
    const auto opacity = step == PreparationStep::tempo ? 1.0f : 0.35f;

    const auto barPixels = getBarSeconds (grid) * timeline.getPixelsPerSecond();
    const auto showsBeats = barPixels / grid.beatsPerBar >= leastLinePixels;
    const auto barsPerLine = chooseStride (barPixels, 3.0 * leastLinePixels), barsPerNumber = chooseStride (barPixels, leastNumberPixels);

    g.setFont (juce::Font (12.0f, juce::Font::bold));

    for (const auto& beat : grid.beats)
    {
        const auto x = timeline.toX (beat.time);

        if (! g.clipRegionIntersects ({ (int) x - 2, 0, (int) leastNumberPixels + 8, getHeight() }))
            continue;

        if (beat.isDownbeat && beat.barNumber % barsPerLine == 0)
        {
            g.setColour (Look::gold.withAlpha (0.9f * opacity));
            drawUpright (g, x, area, showsBeats ? 2.0f : 1.0f);

            if (step != PreparationStep::slice && beat.barNumber % barsPerNumber == 0)
                g.drawText (juce::String (beat.barNumber + 1), juce::Rectangle<float> (x + 5.0f, area.getY() + 2.0f, 32.0f, 14.0f), juce::Justification::centredLeft);
        }
        else if (showsBeats)
        {
            g.setColour (Look::text.withAlpha ((barPixels > 120.0 ? 0.75f : 0.35f) * opacity));
            drawUpright (g, x, area, 1.0f);
        }
    }
}

void BeatGridOverlay::paintLoopLane (juce::Graphics& g) const
{
    const auto& loops = plan.getGrid().loops;

    for (size_t i = 0; i < loops.size(); ++i)
    {
        const auto area = getAreaOf ({ loops[i].startTime, loops[i].endTime });
        const juce::String number (i + 1);

        if (! area.isEmpty() && g.clipRegionIntersects (area.getSmallestIntegerContainer()))
            drawTab (g, area, getSliceColour (i), { "LOOP " + number + "   " + countOf ((size_t) loops[i].numBars, "bar"), "LOOP " + number, number });
    }
}

void BeatGridOverlay::paintSlices (juce::Graphics& g) const
{
    const auto timeline = getTimeline();
    const auto whole = getAreaOf (seconds);

    for (size_t i = 0; i < slices.size(); ++i)
    {
        const auto area = getAreaOf (slices[i]);

        if (area.isEmpty() || ! g.clipRegionIntersects (area.expanded (grabPixels, 0.0f).getSmallestIntegerContainer()))
            continue;

        g.setColour (getSliceColour (i).withAlpha (slices[i] == hovered ? 0.24f : 0.09f));
        g.fillRect (area.withTrimmedTop (laneHeight));

        if (! plan.isAutoMode())
            drawTab (g, area, getSliceColour (i), { juce::String (i + 1) });

        if (area.getWidth() < leastLinePixels)
            continue;

        for (const auto edge : { slices[i].getStart(), slices[i].getEnd() })
        {
            if (edge < seconds.getStart() || edge > seconds.getEnd())
                continue;

            g.setColour (Look::text.withAlpha (area.getWidth() > 24.0f ? 0.8f : 0.3f));

            if (plan.isAutoMode())
                drawHandle (g, timeline.toX (edge), whole, Look::text);
            else
                drawUpright (g, timeline.toX (edge), whole.withTrimmedTop (laneHeight), 1.0f);
        }
    }
}

//==============================================================================
/** The nearest edge that can be dragged in this step. */
std::optional<double> BeatGridOverlay::findEdgeNear (float x) const
{
    std::vector<Span> spans;

    if (step == PreparationStep::length && ! plan.selectsAll())
        spans = { plan.getSelection() };
    else if (step == PreparationStep::slice && plan.isAutoMode())
        spans = slices;

    std::optional<double> nearest;
    auto leastDistance = grabPixels;

    for (const auto span : spans)
    {
        for (const auto edge : { span.getStart(), span.getEnd() })
        {
            if (const auto distance = std::abs (getTimeline().toX (edge) - x); distance < leastDistance)
            {
                leastDistance = distance;
                nearest = edge;
            }
        }
    }

    return nearest;
}

std::optional<BeatGridOverlay::Span> BeatGridOverlay::findSliceAt (float x) const
{
    const auto time = getTimeline().toSeconds (x);
    const auto slice = std::find_if (slices.begin(), slices.end(), [time] (Span span) { return span.contains (time); });

    return slice != slices.end() ? std::optional (*slice) : std::nullopt;
}

BeatGridOverlay::Gesture BeatGridOverlay::chooseGesture (const juce::MouseEvent& event) const
{
    if (! isEnabled() || getTimeline().isEmpty())
        return Gesture::none;

    if (event.mods.isPopupMenu())
        return step == PreparationStep::slice ? Gesture::erase : Gesture::none;

    switch (step)
    {
        case PreparationStep::length:  return Gesture::select;
        case PreparationStep::tempo:   return plan.isLocked() ? Gesture::none : Gesture::moveGrid;
        case PreparationStep::slice:   return findEdgeNear (event.position.x) ? Gesture::moveBoundary : Gesture::listen;
        case PreparationStep::process: break;
    }

    return Gesture::none;
}

void BeatGridOverlay::setHovered (std::optional<Span> slice)
{
    if (std::exchange (hovered, slice) != slice)
        repaint();
}

void BeatGridOverlay::mouseMove (const juce::MouseEvent& event)
{
    using Cursor = juce::MouseCursor;
    const auto meant = chooseGesture (event);

    setHovered (meant == Gesture::listen ? findSliceAt (event.position.x) : std::nullopt);

    if (meant == Gesture::moveGrid || (meant != Gesture::none && findEdgeNear (event.position.x)))
        setMouseCursor (Cursor::LeftRightResizeCursor);
    else if (meant == Gesture::select)
        setMouseCursor (Cursor::IBeamCursor);
    else
        setMouseCursor (hovered ? Cursor::PointingHandCursor : Cursor::NormalCursor);
}

void BeatGridOverlay::mouseExit (const juce::MouseEvent&)
{
    setHovered ({});
}

void BeatGridOverlay::mouseDown (const juce::MouseEvent& event)
{
    gesture = chooseGesture (event);
    pressedX = event.position.x;
    hasMoved = false;

    if (gesture == Gesture::none)
        return;

    const auto time = getTimeline().toSeconds (pressedX);
    const auto edge = findEdgeNear (pressedX);
    const auto selection = plan.getSelection();

    if (gesture == Gesture::select)
    {
        anchor = ! edge ? time : (*edge == selection.getStart() ? selection.getEnd() : selection.getStart());
    }
    else if (gesture == Gesture::moveGrid)
    {
        anchor = plan.getGrid().downbeatTime;
    }
    else if (gesture == Gesture::moveBoundary)
    {
        anchor = edge.value_or (time);
    }
    else if (gesture == Gesture::erase)
    {
        eraser = Span::emptyRange (time);
        repaint();
    }
    else if (const auto slice = findSliceAt (pressedX))
    {
        onSliceClicked (*slice);
    }
}

void BeatGridOverlay::mouseDrag (const juce::MouseEvent& event)
{
    hasMoved = hasMoved || std::abs (event.position.x - pressedX) >= clickPixels;

    if (! hasMoved || getTimeline().isEmpty())
        return;

    const auto pressed = getTimeline().toSeconds (pressedX), time = getTimeline().toSeconds (event.position.x);
    const auto reach = clickPixels / getTimeline().getPixelsPerSecond();

    // Over a whole song a pixel lasts a fifth of a second, and a part that begins just behind a bar line would lose that bar.
    const auto onBar = [&] (double aimedAt) { return plan.attractToBar (aimedAt, reach); };

    if (gesture == Gesture::select)
    {
        // The start only moves back, so that an early attack stays in.
        const auto span = Span::between (anchor, time);
        onSelect (Span::between (std::min (span.getStart(), onBar (span.getStart())), onBar (span.getEnd())));
    }
    else if (gesture == Gesture::moveGrid)
    {
        onDownbeatMoved (anchor + attractToBeats (time - pressed, getBeatSeconds (plan.getGrid()), reach));
    }
    else if (gesture == Gesture::moveBoundary)
    {
        anchor = onBoundaryMoved (anchor, onBar (time));
    }
    else if (gesture == Gesture::erase)
    {
        eraser = Span::between (pressed, seconds.clipValue (time));
        repaint();
    }
}

// Erasing waits for the release: an erased slice joins the one before, which would be under the pointer next.
void BeatGridOverlay::mouseUp (const juce::MouseEvent&)
{
    if (std::exchange (gesture, Gesture::none) == Gesture::select && hasMoved)
        onSelectionEnded();

    if (const auto span = std::exchange (eraser, std::nullopt))
        onErase (*span);
}

} // namespace kv5
