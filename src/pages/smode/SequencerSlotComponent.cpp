#include "pages/smode/SequencerSlotComponent.h"
#include "audio/Levels.h"
#include "audio/MidiMappingService.h"
#include "core/AppAccess.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "pages/smode/SlotRender.h"

namespace kv5
{
namespace
{
    constexpr TaggedLog logPress { "[SlotDown] " }, logDrag { "[SlotDRAG] " };

    constexpr int minEdgeZone = 3, maxEdgeZone = 8;
    constexpr float fallbackCellWidth = 20.0f;
    constexpr float pixelsPerSemitone = 30.0f, maxDraggedSemitones = 12.0f;
    constexpr float minTrimmedShare = 0.05f;
    constexpr int numPathColumns = 64;
    constexpr float pathHalfHeight = 10.0f;
    constexpr float cornerSize = 3.0f;

    enum ItemId
    {
        reverseItem = 1,
        resetPitchItem = 14,
        resetTrimItem = 38,
        clearItem = 40
    };

    struct Choice
    {
        int itemId;
        const char* text;
        float value;
    };

    constexpr Choice pitchSteps[] { { 10, "Pitch +1", 1 }, { 11, "Pitch -1", -1 }, { 12, "Pitch +3", 3 }, { 13, "Pitch -3", -3 } };
    constexpr Choice spans[] { { 20, "1 cell", 1 }, { 21, "2 cells", 2 }, { 22, "3 cells", 3 }, { 23, "4 cells", 4 } };
    constexpr Choice velocities[] { { 30, "Velocity 100%", 1 }, { 31, "Velocity 75%", 0.75f }, { 32, "Velocity 50%", 0.5f }, { 33, "Velocity 25%", 0.25f } };
    constexpr Choice speeds[] { { 50, "1x (normal)", 1 }, { 51, "0.75x", 0.75f }, { 52, "0.5x", 0.5f }, { 53, "0.25x", 0.25f },
                                { 54, "1.5x", 1.5f },     { 55, "2x", 2 },        { 56, "3x", 3 },      { 57, "4x", 4 } };

    template <size_t size>
    void addChoices (juce::PopupMenu& menu, const Choice (&choices)[size])
    {
        for (const auto& choice : choices)
            menu.addItem (choice.itemId, choice.text);
    }

    template <size_t size>
    std::optional<float> findChoice (const Choice (&choices)[size], int itemId)
    {
        for (const auto& choice : choices)
            if (choice.itemId == itemId)
                return choice.value;

        return std::nullopt;
    }

    juce::PopupMenu createSpeedMenu()
    {
        constexpr std::pair<int, const char*> headersBeforeItems[] { { 51, "Slower (expand)" }, { 54, "Faster (shrink)" } };
        juce::PopupMenu menu;

        for (const auto& speed : speeds)
        {
            for (const auto& [itemId, header] : headersBeforeItems)
            {
                if (itemId == speed.itemId)
                {
                    menu.addSeparator();
                    menu.addSectionHeader (header);
                }
            }

            menu.addItem (speed.itemId, speed.text);
        }

        return menu;
    }

    /** False for an item that is no such edit. */
    bool applyMenuEdit (PatternSlot& slot, int itemId)
    {
        if (const auto semitones = findChoice (pitchSteps, itemId))
            slot.pitch += *semitones;
        else if (const auto span = findChoice (spans, itemId))
            slot.cellSpan = (int) *span;
        else if (const auto velocity = findChoice (velocities, itemId))
            slot.velocity = *velocity;
        else if (itemId == reverseItem)
            slot.reverse = ! slot.reverse;
        else if (itemId == resetPitchItem)
            slot.pitch = 0.0f;
        else if (itemId == resetTrimItem)
            std::tie (slot.trimStart, slot.trimEnd) = std::pair (0.0f, 1.0f);
        else
            return false;

        return true;
    }

    /** Takes copies of everything, as the answer may destroy the originals. */
    template <typename Callback, typename... Arguments>
    void request (Callback callback, Arguments... arguments)
    {
        if (callback != nullptr)
            callback (arguments...);
    }

    juce::Path makeEnvelope (const juce::AudioBuffer<float>& audio, juce::Range<int> frames)
    {
        const auto numColumns = std::min (frames.getLength(), numPathColumns);
        auto heights = peakOfEachColumn (audio, frames, numColumns);

        for (auto& height : heights)
            height = pathHalfHeight * std::min (1.0f, height);

        juce::Path path;
        path.startNewSubPath (0.0f, pathHalfHeight);

        for (int column = 0; column < numColumns; ++column)
            path.lineTo ((float) column, pathHalfHeight - heights[(size_t) column]);

        for (int column = numColumns; --column >= 0;)
            path.lineTo ((float) column, pathHalfHeight + heights[(size_t) column]);

        path.closeSubPath();
        return path;
    }
} // namespace

SequencerSlotComponent::SequencerSlotComponent()
{
    setInterceptsMouseClicks (true, false);
}

void SequencerSlotComponent::setSlotData (const PatternSlot& newSlot, SModeSegmentModel* newModel, juce::Colour newColour)
{
    slot = newSlot;
    model = newModel;
    colour = newColour;
    repaint();
}

void SequencerSlotComponent::clearSlot()
{
    setSlotData ({}, nullptr, juce::Colours::grey);
}

void SequencerSlotComponent::setPlaying (bool isPlaying, float newProgress)
{
    if (playing || isPlaying)
        repaint();

    playing = isPlaying;
    progress = newProgress;
}

std::optional<smode::SlotRender> SequencerSlotComponent::resolve() const
{
    return model != nullptr ? smode::SlotRender::resolve (*model, slot) : std::nullopt;
}

//==============================================================================
SequencerSlotComponent::Gesture SequencerSlotComponent::edgeGestureAt (juce::Point<int> position) const
{
    const auto zone = std::min (getWidth() / 4, maxEdgeZone);
    const auto isTop = position.y < getHeight() / 2;

    if (zone >= minEdgeZone && position.x <= zone)
        return isTop ? Gesture::TrimStart : Gesture::StretchLeft;

    if (zone >= minEdgeZone && position.x >= getWidth() - zone)
        return isTop ? Gesture::TrimEnd : Gesture::StretchRight;

    return Gesture::None;
}

juce::String SequencerSlotComponent::getTooltip()
{
    return getTooltipAt (getMouseXYRelative());
}

juce::String SequencerSlotComponent::getTooltipAt (juce::Point<int> position) const
{
    if (slot.empty)
        return {};

    const auto edge = edgeGestureAt (position);

    if (edge == Gesture::None)
        return "Drag=Move | Shift=Copy | " + commandKey() + "=Pitch | DblClick=Play";

    return edge == Gesture::TrimStart ? "TRIM START" : edge == Gesture::TrimEnd ? "TRIM END" : "STRETCH";
}

void SequencerSlotComponent::mouseMove (const juce::MouseEvent& event)
{
    if (slot.empty)
        setMouseCursor (juce::MouseCursor::NormalCursor);
    else if (edgeGestureAt (event.getPosition()) != Gesture::None)
        setMouseCursor (juce::MouseCursor::LeftRightResizeCursor);
    else
        setMouseCursor (juce::MouseCursor::DraggingHandCursor);
}

void SequencerSlotComponent::mouseDown (const juce::MouseEvent& event)
{
    if (slot.empty)
        return;

    if (event.mods.isPopupMenu())
    {
        createMenu().showMenuAsync (juce::PopupMenu::Options().withTargetScreenArea (getScreenBounds()), [self = SafePointer (this)] (int itemId)
        {
            if (self != nullptr)
                self.getComponent()->handleMenuResult (itemId);
        });
        return;
    }

    juce::NullCheckedInvocation::invoke (onEditBegins);
    screenPositionAtPress = event.getScreenPosition();
    slotAtPress = slot;
    gesture = edgeGestureAt (event.getPosition());

    if (isDraggingEdge())
    {
        repaint();
        return;
    }

    gesture = event.mods.isShiftDown() ? Gesture::Copy : event.mods.isCommandDown() ? Gesture::Pitch : Gesture::Move;
    logPress (juce::String::formatted ("idx=%d mode=%d x=%d y=%d w=%d h=%d", slotIndex, (int) gesture, event.x, event.y, getWidth(), getHeight()));
}

void SequencerSlotComponent::mouseDrag (const juce::MouseEvent& event)
{
    if (slot.empty || gesture == Gesture::None)
        return;

    const auto moved = (event.getScreenPosition() - screenPositionAtPress).toFloat();
    const auto cellsMoved = (int) std::round (moved.x / (pixelsPerCell > 1.0f ? pixelsPerCell : fallbackCellWidth));
    logDrag ("idx=" + juce::String (slotIndex) + " mode=" + juce::String ((int) gesture) + " dX=" + juce::String (moved.x));

    if (isDraggingEdge())
    {
        dragEdge (cellsMoved);
    }
    else if (gesture == Gesture::Move)
    {
        dragWhole (cellsMoved);
    }
    else if (gesture == Gesture::Copy)
    {
        dragCopy (cellsMoved);
    }
    else
    {
        slot.pitch = std::clamp (slotAtPress.pitch + std::round (-moved.y / pixelsPerSemitone), -maxDraggedSemitones, maxDraggedSemitones);
        repaint();
    }
}

void SequencerSlotComponent::dragEdge (int cellsMoved)
{
    const auto oldStart = slotAtPress.startCell;
    const auto oldSpan = std::max (1, slotAtPress.cellSpan);
    const auto oldEnd = oldStart + oldSpan;
    const auto isLeft = gesture == Gesture::TrimStart || gesture == Gesture::StretchLeft;

    const auto start = isLeft ? std::max (0, std::min (oldStart + cellsMoved, oldEnd - 1)) : oldStart;
    const auto span = std::max (1, (isLeft ? oldEnd : std::min (oldEnd + cellsMoved, totalCells)) - start);

    // An earlier trim stays: the cells hold what it has left of the segment.
    const auto shareOfCell = (slotAtPress.trimEnd - slotAtPress.trimStart) / (float) oldSpan;

    if (gesture == Gesture::TrimStart)
        slot.trimStart = std::clamp (slotAtPress.trimStart + (float) (start - oldStart) * shareOfCell, 0.0f, slotAtPress.trimEnd - minTrimmedShare);
    else if (gesture == Gesture::TrimEnd)
        slot.trimEnd = std::min (1.0f, slot.trimStart + std::max (minTrimmedShare, (float) span * shareOfCell));
    else
        slot.speed = slotAtPress.speed * (float) oldSpan / (float) span;

    if (start != slot.startCell || span != slot.cellSpan)
        request (onSpanChanged, slotIndex, start, span);
}

int SequencerSlotComponent::getStartMovedBy (int cellsMoved) const
{
    return std::max (0, std::min (slotAtPress.startCell + cellsMoved, totalCells - slot.cellSpan));
}

void SequencerSlotComponent::dragWhole (int cellsMoved)
{
    if (const auto start = getStartMovedBy (cellsMoved); start != slot.startCell)
        request (onMoved, slotIndex, start);
}

void SequencerSlotComponent::dragCopy (int cellsMoved)
{
    auto copy = slot;
    copy.trimStart = 0.0f;
    copy.trimEnd = 1.0f;
    copy.speed = 1.0f;
    copy.startCell = getStartMovedBy (cellsMoved);

    // A press has one try, so it waits until the copy is clear of its source: a wide slot could never be copied otherwise.
    if (std::abs (copy.startCell - slot.startCell) < std::max (1, slot.cellSpan))
        return;

    gesture = Gesture::None;
    request (onCopied, -1, copy);
}

void SequencerSlotComponent::mouseUp (const juce::MouseEvent&)
{
    const auto finished = std::exchange (gesture, Gesture::None);
    repaint();

    if (finished == Gesture::TrimStart || finished == Gesture::TrimEnd || finished == Gesture::Pitch)
        reportChange();
}

void SequencerSlotComponent::reportChange()
{
    repaint();
    request (onSlotChanged, slotIndex, slot);
}

void SequencerSlotComponent::mouseDoubleClick (const juce::MouseEvent&)
{
    const auto render = resolve();

    if (! render.has_value())
        return;

    const auto audio = render->renderForAudition();

    if (auto* sampler = AppAccess::service<MidiMappingService> ("midi_mapping"))
    {
        sampler->stopAllVoices();
        sampler->playBufferDirect (audio, sampleRate, 1.0f, false);
    }

    setPlaying (true, 0.0f);
    startTimer (std::max (1, (int) (audio->getNumSamples() * 1000.0 / sampleRate)));
}

void SequencerSlotComponent::timerCallback()
{
    stopTimer();
    setPlaying (false, 0.0f);
}

//==============================================================================
juce::PopupMenu SequencerSlotComponent::createMenu() const
{
    juce::PopupMenu spanMenu;
    addChoices (spanMenu, spans);

    juce::PopupMenu menu;
    menu.addItem (reverseItem, slot.reverse ? "Un-Reverse" : "Reverse");
    menu.addSeparator();
    addChoices (menu, pitchSteps);
    menu.addItem (resetPitchItem, "Reset Pitch");
    menu.addSeparator();
    menu.addSubMenu ("Cell Span", spanMenu);
    menu.addSeparator();
    addChoices (menu, velocities);
    menu.addSeparator();
    menu.addItem (resetTrimItem, "Reset Trim");
    menu.addSeparator();
    menu.addSubMenu ("Speed", createSpeedMenu());
    menu.addSeparator();
    menu.addItem (clearItem, "Clear Slot");
    return menu;
}

void SequencerSlotComponent::handleMenuResult (int itemId)
{
    juce::NullCheckedInvocation::invoke (onEditBegins);

    if (const auto speed = findChoice (speeds, itemId))
    {
        request (onSpeedChanged, slotIndex, *speed, getBaseCells());
    }
    else if (itemId == clearItem)
    {
        clearSlot();
        reportChange();
    }
    else if (applyMenuEdit (slot, itemId))
    {
        reportChange();
    }
}

/** Rounding would add up from one chosen speed to the next, so the cells of the first stay until another edit changes the span. */
int SequencerSlotComponent::getBaseCells() const
{
    const auto isKept = slot.baseCells > 0.0f && slot.spanAt (slot.speed, slot.baseCells, totalCells) == slot.cellSpan;
    return std::max (1, (int) std::round (isKept ? slot.baseCells : (float) slot.cellSpan * slot.speed));
}

//==============================================================================
void SequencerSlotComponent::rebuildWaveformPath()
{
    const auto render = resolve();
    waveformSource = getWaveformSource();
    waveformPath = render.has_value() ? makeEnvelope (*render->audio, render->trimmedFrames) : juce::Path();
}

SequencerSlotComponent::WaveformSource SequencerSlotComponent::getWaveformSource() const
{
    const auto render = resolve();
    return render.has_value() ? WaveformSource { render->audio.get(), render->trimmedFrames } : WaveformSource {};
}

void SequencerSlotComponent::paint (juce::Graphics& g)
{
    const auto box = getLocalBounds().reduced (1).toFloat();

    if (slot.empty)
    {
        constexpr float dashes[] { 4.0f, 3.0f };
        g.setColour (juce::Colours::white.withAlpha (0.15f));
        g.fillRoundedRectangle (box, cornerSize);
        g.setColour (juce::Colours::white.withAlpha (0.3f));
        g.drawDashedLine ({ box.getX(), box.getCentreY(), box.getRight(), box.getCentreY() }, dashes, (int) std::size (dashes));
        return;
    }

    g.setColour (colour.withAlpha (0.2f));
    g.fillRoundedRectangle (box, cornerSize);
    g.setColour (colour.withAlpha (0.6f));
    g.drawRoundedRectangle (box, cornerSize, 1.0f);

    drawTrims (g, box);
    drawWaveform (g, box.reduced (2.0f, 4.0f));
    drawLabels (g);
    drawProgress (g, box);
    drawHandles (g, box);
}

void SequencerSlotComponent::drawTrims (juce::Graphics& g, juce::Rectangle<float> box) const
{
    g.setColour (juce::Colours::black.withAlpha (0.4f));

    if (slot.trimStart > 0.01f)
        g.fillRect (box.withWidth (slot.trimStart * box.getWidth()));

    if (slot.trimEnd < 0.99f)
        g.fillRect (box.withTrimmedLeft (slot.trimEnd * box.getWidth()));
}

void SequencerSlotComponent::drawWaveform (juce::Graphics& g, juce::Rectangle<float> box)
{
    if (waveformSource != getWaveformSource())
        rebuildWaveformPath();

    if (waveformPath.getBounds().isEmpty() || box.isEmpty())
        return;

    g.setColour (colour.withAlpha (0.85f));
    g.fillPath (waveformPath, waveformPath.getTransformToScaleToFit (box, false));
}

void SequencerSlotComponent::drawLabels (juce::Graphics& g) const
{
    const auto draw = [&] (const juce::String& text, juce::Colour textColour, const juce::Font& font, int margin, juce::Justification placement)
    {
        g.setColour (textColour);
        g.setFont (font);
        g.drawText (text, getLocalBounds().reduced (margin, 1), placement);
    };

    using Place = juce::Justification;
    const auto role = juce::String::charToString ((juce::juce_wchar) (unsigned char) slot.role);
    draw (role, juce::Colours::white.withAlpha (0.7f), { 9.0f, juce::Font::bold }, 3, Place::topLeft);

    if (slot.reverse)
        draw ("REV", juce::Colours::cyan.withAlpha (0.8f), 8.0f, 3, Place::bottomLeft);

    if (std::abs (slot.speed - 1.0f) > 0.01f)
        draw (juce::String (slot.speed, 2) + "x", juce::Colours::green.withAlpha (0.8f), 7.0f, 2, Place::centredLeft);

    if (std::abs (slot.pitch) > 0.1f)
        draw ((slot.pitch > 0.0f ? "+" : "") + juce::String ((int) slot.pitch), juce::Colours::yellow.withAlpha (0.8f), 8.0f, 3, Place::bottomRight);

    if (slot.cellSpan >= 2)
        draw (juce::String (slot.cellSpan) + "x", juce::Colours::orange.withAlpha (0.8f), 7.0f, 2, Place::topRight);
}

void SequencerSlotComponent::drawProgress (juce::Graphics& g, juce::Rectangle<float> box) const
{
    if (! playing)
        return;

    if (progress > 0.0f)
    {
        g.setColour (juce::Colours::cyan.withAlpha (0.25f));
        g.fillRoundedRectangle (box.withWidth (progress * box.getWidth()), cornerSize);
    }

    g.setColour (juce::Colours::cyan);
    g.drawRoundedRectangle (box, cornerSize, 2.0f);
}

void SequencerSlotComponent::drawHandles (juce::Graphics& g, juce::Rectangle<float> box) const
{
    constexpr float width = 3.0f;
    const auto halfHeight = box.getHeight() / 2.0f;
    const auto height = std::max (0.0f, halfHeight - 2.0f);

    for (const auto& [handleColour, y] : { std::pair (juce::Colours::white, 2.0f), std::pair (juce::Colours::green, 2.0f + halfHeight) })
    {
        g.setColour (handleColour.withAlpha (isDraggingEdge() ? 0.6f : 0.2f));
        g.fillRect (box.getX(), y, width, height);
        g.fillRect (box.getRight() - width, y, width, height);
    }
}

} // namespace kv5
