#include "core/TaggedLog.h"
#include "core/Text.h"
#include "analysis/GridFit.h"
#include "pages/smode/StemWaveformComponent.h"

namespace kv5
{
namespace
{
    using Notify = juce::NullCheckedInvocation;

    constexpr TaggedLog logLine { "[StemWaveform] " }, logAction { "🎵 [StemWaveform] " }, logDone { "✅ [StemWaveform] " };

    constexpr int edgeReachPixels = 6;
    constexpr int clickJitterPixels = 2;
    constexpr int minNewSegmentPixels = 5;
    constexpr int dragOutPixels = 8;
    constexpr float minWheelDelta = 0.001f, smoothDeltaOfTurn = 0.2f;
    constexpr double zoomInFactor = 0.8, zoomOutFactor = 1.25;
    constexpr double scrollShareOfView = 0.1;
    constexpr double minViewSeconds = 0.05;

    constexpr struct
    {
        int itemId;
        const char* text;
        double beatsPerSegment;
    } gridAssignments[] { { 101, "1/2 Note", 2.0 }, { 102, "1/4 Note (Beat)", 1.0 }, { 103, "1/8 Note", 0.5 }, { 104, "1/16 Note", 0.25 } };

    juce::Range<juce::int64> framesOf (const Segment& segment)
    {
        return { segment.startSample, segment.endSample };
    }
} // namespace

int StemWaveformComponent::findSegmentAtX (int x) const
{
    if (const auto* stem = model.getStem (stemIndex))
    {
        for (auto index = (int) stem->segments.size(); --index >= 0;)
        {
            const auto& segment = stem->segments[(size_t) index];

            if (sampleToPixel (segment.startSample) <= x && x <= sampleToPixel (segment.endSample))
                return index;
        }
    }

    return -1;
}

StemWaveformComponent::Edge StemWaveformComponent::findSegmentEdge (int x, int& segmentIndex) const
{
    const auto isInReach = [&] (juce::int64 sample) { return std::abs (x - sampleToPixel (sample)) <= edgeReachPixels; };

    // Narrow ones keep their room for clicks and for dragging them out. Their edges wait for a closer look.
    const auto isNarrow = [&] (const Segment& segment)
    { return sampleToPixel (segment.endSample) - sampleToPixel (segment.startSample) < 4 * edgeReachPixels; };

    if (const auto* pressed = model.getSegment (stemIndex, findSegmentAtX (x)); pressed != nullptr && isNarrow (*pressed))
        return Edge::None;

    if (const auto* stem = model.getStem (stemIndex))
    {
        for (auto index = (int) stem->segments.size(); --index >= 0;)
        {
            const auto& segment = stem->segments[(size_t) index];

            if (! isNarrow (segment) && (isInReach (segment.startSample) || isInReach (segment.endSample)))
            {
                segmentIndex = index;
                return isInReach (segment.startSample) ? Edge::Start : Edge::End;
            }
        }
    }

    return Edge::None;
}

//==============================================================================
void StemWaveformComponent::mouseDown (const juce::MouseEvent& event)
{
    const auto position = event.getPosition();

    if (! waveformArea.contains (position))
    {
        if (buttonStripArea.contains (position) && event.mods.isPopupMenu())
            showMenuAt (createButtonStripMenu(), position);
    }
    else if (event.mods.isMiddleButtonDown())
    {
        pan = Pan { position.x, viewStartSeconds, viewEndSeconds };
        setMouseCursor (juce::MouseCursor::DraggingHandCursor);
    }
    else if (event.mods.isPopupMenu())
    {
        const auto segmentIndex = findSegmentAtX (position.x);
        showMenuAt (segmentIndex >= 0 ? createSegmentMenu (segmentIndex) : createEmptyAreaMenu(), position);
    }
    else
    {
        startDrag (position.x, event.mods);
    }
}

void StemWaveformComponent::startDrag (int x, juce::ModifierKeys modifiers)
{
    drag = {};
    drag.startX = drag.currentX = x;

    const auto segmentIndex = findSegmentAtX (x);

    if (modifiers.isCommandDown() && modifiers.isShiftDown() && segmentIndex >= 0)
    {
        drag.segment = segmentIndex;
        drag.takesAllSelected = true;
        pressSegment (segmentIndex, modifiers);
    }
    else if (tempoBpm > 0.0 && modifiers.isCommandDown())
    {
        drag.mode = DragMode::GridDrag;
        drag.gridOffsetAtStart = gridOffsetSeconds;
        logAction ("Grid drag (Cmd/Ctrl+Click) at x=" + juce::String (x));
    }
    else if (const auto edge = findSegmentEdge (x, drag.segment); edge != Edge::None)
    {
        drag.mode = edge == Edge::Start ? DragMode::ResizeStart : DragMode::ResizeEnd;
        drag.framesAtStart = framesOf (*model.getSegment (stemIndex, drag.segment));
    }
    else if (segmentIndex >= 0)
    {
        drag.segment = segmentIndex;
        pressSegment (segmentIndex, modifiers);
    }
    else
    {
        drag.mode = DragMode::Create;
        model.pushUndoState ("Create segment");
    }
}

void StemWaveformComponent::pressSegment (int segmentIndex, juce::ModifierKeys modifiers)
{
    auto& segment = *model.getSegment (stemIndex, segmentIndex);

    if (modifiers.isShiftDown() && ! modifiers.isCommandDown())
    {
        const juce::ScopedLock scopedLock (model.lock);
        segment.selected = ! segment.selected;
    }
    else if (! (modifiers.isShiftDown() && segment.selected))
    {
        selectOnly (segmentIndex);
    }

    repaint();

    if (segment.selected)
        Notify::invoke (onSegmentSelected, stemIndex, segmentIndex);

    if (modifiers.isAltDown())
        Notify::invoke (onSegmentLoopToggled, stemIndex, segmentIndex);
    else if (! modifiers.isShiftDown() && ! modifiers.isCommandDown())
        Notify::invoke (onSegmentClicked, stemIndex, segmentIndex);
}

void StemWaveformComponent::selectOnly (int segmentIndex)
{
    const juce::ScopedLock scopedLock (model.lock);

    if (auto* stem = model.getStem (stemIndex))
        for (size_t index = 0; index < stem->segments.size(); ++index)
            stem->segments[index].selected = (int) index == segmentIndex;
}

void StemWaveformComponent::mouseDrag (const juce::MouseEvent& event)
{
    if (pan.has_value())
    {
        const auto seconds = pan->viewEndSeconds - pan->viewStartSeconds;

        if (seconds > 0.0 && waveformArea.getWidth() > 0)
            changeView (pan->viewStartSeconds + seconds * (pan->startX - event.x) / waveformArea.getWidth(), seconds);

        return;
    }

    drag.currentX = event.x;

    switch (drag.mode)
    {
        case DragMode::None:
            if (drag.segment >= 0 && event.getDistanceFromDragStart() > dragOutPixels)
            {
                const auto isMultiple = drag.takesAllSelected && onMultiSegmentDragOut != nullptr;
                Notify::invoke (isMultiple ? onMultiSegmentDragOut : onSegmentDragOut, stemIndex, std::exchange (drag.segment, -1));
            }
            return;

        case DragMode::ResizeStart:
        case DragMode::ResizeEnd: dragEdge (event.x); break;

        case DragMode::GridDrag:
            gridOffsetSeconds = drag.gridOffsetAtStart
                                + attractToBeats (pixelToTime (event.x) - pixelToTime (drag.startX), 60.0 / tempoBpm,
                                                  edgeReachPixels * getViewSeconds() / waveformArea.getWidth());
            Notify::invoke (onGridOffsetChanged, stemIndex, gridOffsetSeconds);
            break;

        case DragMode::Create: break;
    }

    repaint();
}

void StemWaveformComponent::dragEdge (int x)
{
    const auto* segment = model.getSegment (stemIndex, drag.segment);

    if (segment == nullptr || (! drag.hasMovedEdge && std::abs (x - drag.startX) <= clickJitterPixels))
        return;

    const auto isStart = drag.mode == DragMode::ResizeStart;
    const auto edgeAtStart = isStart ? drag.framesAtStart.getStart() : drag.framesAtStart.getEnd();
    auto edge = snapToGrid (pixelToSample (x));

    // Automatic cuts are whole frames long and stray from the grid, so an edge that snaps back stays where it was cut,
    // unless a closer look shows it beside the line.
    if (edge == snapToGrid (edgeAtStart) && std::abs (sampleToPixel (edge) - sampleToPixel (edgeAtStart)) <= clickJitterPixels)
        edge = edgeAtStart;

    const auto frames = isStart ? framesOf (*segment).withStart (edge) : framesOf (*segment).withEnd (edge);

    // Empty when the edge would pass the other one.
    if (frames.isEmpty() || frames == framesOf (*segment))
        return;

    if (! std::exchange (drag.hasMovedEdge, true))
        model.pushUndoState ("Resize segment");

    model.resizeSegment (stemIndex, drag.segment, frames.getStart(), frames.getEnd());
}

void StemWaveformComponent::releaseEdge (const Drag& finished, juce::ModifierKeys modifiers)
{
    const auto* segment = model.getSegment (stemIndex, finished.segment);

    if (segment == nullptr)
        return;

    if (! finished.hasMovedEdge)
    {
        // An edge is in reach from both sides, so it may be a neighbour's.
        const auto underPointer = findSegmentAtX (finished.startX);
        pressSegment (underPointer >= 0 ? underPointer : finished.segment, modifiers);
    }
    else if (framesOf (*segment) != finished.framesAtStart)
    {
        Notify::invoke (onSegmentsChanged);
    }
}

void StemWaveformComponent::mouseUp (const juce::MouseEvent& event)
{
    if (pan.has_value())
    {
        pan.reset();
        setMouseCursor (juce::MouseCursor::NormalCursor);
        return;
    }

    const auto finished = std::exchange (drag, {});
    repaint();

    switch (finished.mode)
    {
        case DragMode::Create: createSegment (std::min (finished.startX, event.x), std::max (finished.startX, event.x)); break;

        case DragMode::ResizeStart:
        case DragMode::ResizeEnd: releaseEdge (finished, event.mods); break;

        case DragMode::GridDrag:
            logDone ("Grid offset: " + juce::String (gridOffsetSeconds, 3) + "s");
            Notify::invoke (onViewRangeChanged, viewStartSeconds, viewEndSeconds);
            break;

        case DragMode::None: break;
    }
}

void StemWaveformComponent::createSegment (int fromX, int toX)
{
    const auto start = snapToGrid (pixelToSample (fromX));
    const auto end = snapToGrid (pixelToSample (toX));

    if (toX - fromX >= minNewSegmentPixels && end > start && model.addSegment (stemIndex, start, end) >= 0)
        Notify::invoke (onSegmentsChanged);
}

void StemWaveformComponent::mouseDoubleClick (const juce::MouseEvent& event)
{
    const auto segmentIndex = findSegmentAtX (event.x);

    if (waveformArea.contains (event.getPosition()) && segmentIndex >= 0)
    {
        logAction ("Double-click play: stem=" + juce::String (stemIndex) + " seg=" + juce::String (segmentIndex));
        Notify::invoke (onSegmentClicked, stemIndex, segmentIndex);
    }
}

//==============================================================================
void StemWaveformComponent::mouseWheelMove (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    if (! hasView() || std::max (std::abs (wheel.deltaX), std::abs (wheel.deltaY)) < minWheelDelta)
        return;

    const auto seconds = getViewSeconds();

    if (event.mods.isAltDown())
    {
        const auto delta = std::abs (wheel.deltaY) > 0.0f ? -wheel.deltaY : wheel.deltaX;
        changeView (viewStartSeconds + seconds * scrollShareOfView * delta, seconds);
        return;
    }

    // A trackpad sends dozens of small turns for one swipe, also sideways ones.
    const auto numTurns = wheel.isSmooth ? std::abs (wheel.deltaY) / smoothDeltaOfTurn : 1.0f;
    const auto zoomed = seconds * std::pow (wheel.deltaY > 0.0f ? zoomInFactor : zoomOutFactor, numTurns);
    const auto newSeconds = std::max (minViewSeconds, std::min (zoomed, getStemSeconds (seconds)));
    const auto anchor = pixelToTime (event.x);
    changeView (anchor + (viewStartSeconds - anchor) * newSeconds / seconds, newSeconds);
}

void StemWaveformComponent::changeView (double startSeconds, double lengthSeconds)
{
    const auto stemSeconds = getStemSeconds (lengthSeconds);
    const auto start = std::max (0.0, std::min (startSeconds, stemSeconds - lengthSeconds));

    setViewRange (start, std::min (start + lengthSeconds, stemSeconds));
    Notify::invoke (onViewRangeChanged, viewStartSeconds, viewEndSeconds);
}

//==============================================================================
void StemWaveformComponent::mouseMove (const juce::MouseEvent& event)
{
    const auto position = event.getPosition();

    if (! waveformArea.contains (position))
    {
        setMouseCursor (juce::MouseCursor::NormalCursor);
        setHint ({});
        return;
    }

    int segmentIndex = -1;
    const auto isOnGrid = isNearGridLine (position.x);
    const auto canSlide = isOnGrid || findSegmentEdge (position.x, segmentIndex) != Edge::None;
    const auto hasHint = tooltipsEnabled && (isOnGrid || findSegmentAtX (position.x) >= 0);

    setMouseCursor (canSlide ? juce::MouseCursor::LeftRightResizeCursor : juce::MouseCursor::CrosshairCursor);
    setHint (hasHint ? std::optional (Hint { isOnGrid, position }) : std::nullopt);
}

void StemWaveformComponent::mouseEnter (const juce::MouseEvent&)
{
    if (isShowing() && getPeer()->isFocused() && ! hasKeyboardFocus (false)) // else another program has it
        grabKeyboardFocus();
}

void StemWaveformComponent::mouseExit (const juce::MouseEvent&)
{
    setHint ({});
}

void StemWaveformComponent::setHint (std::optional<Hint> newHint)
{
    // A hint stays where it appeared.
    if (newHint.has_value() == hint.has_value() && (! hint.has_value() || hint->isAboutGrid == newHint->isAboutGrid))
        return;

    hint = newHint;
    repaint();
}

//==============================================================================
juce::PopupMenu StemWaveformComponent::createButtonStripMenu()
{
    juce::PopupMenu menu;

    addMenuItem (menu, 1, excludedFromQuickAssign ? "Include in Quick Assign" : "Exclude from Quick Assign", [this]
    {
        excludedFromQuickAssign = ! excludedFromQuickAssign;
        logLine ("Stem " + juce::String (stemIndex) + " quick assign: " + (excludedFromQuickAssign ? "EXCLUDED" : "INCLUDED"));
        Notify::invoke (onQuickAssignToggled, stemIndex, excludedFromQuickAssign);
    });

    menu.addSeparator();
    addMenuItem (menu, 2, "Remove Channel", [this] { Notify::invoke (onRemoveRequested, stemIndex); });
    return menu;
}

juce::PopupMenu StemWaveformComponent::createSegmentMenu (int segmentIndex)
{
    juce::PopupMenu menu;
    const auto* segment = model.getSegment (stemIndex, segmentIndex);

    if (segment == nullptr)
        return menu;

    const auto hasNote = segment->midiNote >= 0;
    const auto learnText = hasNote ? "Assigned to " + midiNoteToName (segment->midiNote) + utf8 (" — Reassign...") : "Assign MIDI Key...";
    addMenuItem (menu, 1, learnText, [this, segmentIndex] { Notify::invoke (onMidiLearnRequested, stemIndex, segmentIndex); });

    if (hasNote)
    {
        addMenuItem (menu, 4, "Clear MIDI Assignment", [this, segmentIndex]
        {
            model.pushUndoState ("Clear MIDI note");
            model.clearMidiNote (stemIndex, segmentIndex);
        });
    }

    menu.addSeparator();

    addMenuItem (menu, 2, "Delete Segment", [this, segmentIndex]
    {
        model.pushUndoState ("Delete segment");
        model.removeSegment (stemIndex, segmentIndex);
        Notify::invoke (onSegmentsChanged);
        Notify::invoke (onSegmentDeleted, stemIndex, segmentIndex);
    });

    addMenuItem (menu, 3, "Select", [this, segmentIndex] { selectOnly (segmentIndex); });
    return menu;
}

juce::PopupMenu StemWaveformComponent::createEmptyAreaMenu()
{
    juce::PopupMenu lengths;

    for (const auto& entry : gridAssignments)
        addMenuItem (lengths, entry.itemId, entry.text, [this, entry] { Notify::invoke (onGridQuickAssign, stemIndex, entry.beatsPerSegment); });

    juce::PopupMenu menu;
    menu.addSubMenu ("Quick Assign by Grid", lengths);
    return menu;
}

void StemWaveformComponent::addMenuItem (juce::PopupMenu& menu, int itemId, const juce::String& text, std::function<void()> action)
{
    menu.addItem (juce::PopupMenu::Item (text).setID (itemId).setAction ([lane = SafePointer (this), action]
    {
        if (lane != nullptr)
        {
            lane->repaint();
            action();
        }
    }));
}

void StemWaveformComponent::showMenuAt (juce::PopupMenu menu, juce::Point<int> position)
{
    menu.showMenuAsync (juce::PopupMenu::Options().withTargetScreenArea (juce::Rectangle<int> (1, 1) + localPointToGlobal (position)));
}

} // namespace kv5
