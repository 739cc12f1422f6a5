#include "core/TaggedLog.h"
#include "core/Text.h"
#include "pages/smode/SegmentAudio.h"
#include "pages/smode/SequencerLaneComponent.h"

namespace kv5
{
namespace
{
    constexpr TaggedLog logLine { "[SequencerLane] " };
    constexpr int minSlotWidth = 6;
} // namespace

void SequencerLaneComponent::buildSlotComponents()
{
    slotComponents.clear();

    for (size_t i = 0; i < slots.size(); ++i)
        if (! slots[i].empty)
            addSlotComponent ((int) i);

    logLine ("buildSlotComponents: " + juce::String (slotComponents.size()) + " components, slotArea=" + slotArea.toString());
    reportChange();
}

void SequencerLaneComponent::addSlotComponent (int slotIndex)
{
    auto& component = *slotComponents.emplace_back (std::make_unique<SequencerSlotComponent>());
    component.slotIndex = slotIndex;

    component.onPreview = [this] (int stemIndex, int segmentIndex) { juce::NullCheckedInvocation::invoke (onPreviewSegment, stemIndex, segmentIndex); };
    component.onEditBegins = [this] { slotEditHasUndoPoint = false; };
    component.onSlotChanged = [this] (int index, const PatternSlot& slot) { replaceSlot (index, slot); };
    component.onMoved = [this] (int index, int startCell) { moveSlot (index, startCell); };
    component.onSpanChanged = [this] (int index, int startCell, int cellSpan) { resizeSlot (index, startCell, cellSpan); };
    component.onSpeedChanged = [this] (int index, float speed, int baseCells) { changeSlotSpeed (index, speed, baseCells); };
    component.onCopied = [this] (int, const PatternSlot& slot) { addCopy (slot); };

    addChildComponent (component);
    handBack (slotIndex);
}

void SequencerLaneComponent::place (SequencerSlotComponent& component)
{
    if (! hasSlot (component.slotIndex))
        return;

    const auto& slot = slots[(size_t) component.slotIndex];
    const auto cellWidth = getCellWidth();

    component.bpm = bpm;
    component.sampleRate = smode::sampleRateOf (model);
    component.pixelsPerCell = cellWidth;
    component.totalCells = getNumCells();
    component.setVisible (slot.startCell < getNumCells());
    component.setBounds (slotArea.translated ((int) (cellWidth * (float) slot.startCell), 0)
                             .withWidth (std::max (minSlotWidth, (int) (cellWidth * (float) slot.cellSpan))));
}

void SequencerLaneComponent::handBack (int slotIndex)
{
    if (auto* component = findSlotComponent (slotIndex))
    {
        const auto& slot = slots[(size_t) slotIndex];
        component->setSlotData (slot, &model, getColourOfStem (slot.stemIndex));
        place (*component);
    }
}

SequencerSlotComponent* SequencerLaneComponent::findSlotComponent (int slotIndex) const
{
    for (const auto& component : slotComponents)
        if (component->slotIndex == slotIndex)
            return component.get();

    return nullptr;
}

void SequencerLaneComponent::setPlayingSlot (int slotIndex, float progress)
{
    for (auto& component : slotComponents)
    {
        const auto isPlaying = component->slotIndex == slotIndex;
        component->setPlaying (isPlaying, isPlaying ? progress : 0.0f);
    }
}

void SequencerLaneComponent::setSlot (int slotIndex, int stemIndex, int segmentIndex)
{
    if (! hasSlot (slotIndex))
        return;

    model.pushUndoState ("Slot assign");

    auto& slot = slots[(size_t) slotIndex];
    slot.stemIndex = stemIndex;
    slot.segmentIndex = segmentIndex;
    slot.empty = false;
    handBack (slotIndex);
    dragArea.invalidate();
}

void SequencerLaneComponent::followDeletedSegment (const std::vector<int>& stemIndices, int segmentIndex)
{
    std::vector<PatternSlot> kept;

    for (auto slot : slots)
    {
        const auto isOfTheseStems = std::count (stemIndices.begin(), stemIndices.end(), slot.stemIndex) > 0;

        if (isOfTheseStems && slot.segmentIndex == segmentIndex)
            continue;

        if (isOfTheseStems && slot.segmentIndex > segmentIndex)
            --slot.segmentIndex;

        kept.push_back (slot);
    }

    if (kept != slots)
    {
        slots = std::move (kept);
        buildSlotComponents();
    }
}

//==============================================================================
bool SequencerLaneComponent::isFree (int startCell, int cellSpan, int exceptSlotIndex) const
{
    for (size_t i = 0; i < slots.size(); ++i)
    {
        const auto& other = slots[i];

        if ((int) i != exceptSlotIndex && ! other.empty && startCell < other.startCell + other.cellSpan && other.startCell < startCell + cellSpan)
            return false;
    }

    return true;
}

void SequencerLaneComponent::pushUndoOncePerEdit()
{
    if (! std::exchange (slotEditHasUndoPoint, true))
        model.pushUndoState ("Slot edit");
}

void SequencerLaneComponent::tryToPut (int slotIndex, const PatternSlot& slot)
{
    if (slot == slots[(size_t) slotIndex] || ! isFree (slot.startCell, slot.cellSpan, slotIndex))
    {
        // Else the component would show what was refused, and send it again with every later edit.
        handBack (slotIndex);
        return;
    }

    pushUndoOncePerEdit();
    slots[(size_t) slotIndex] = slot;
    handBack (slotIndex);
    reportChange();
}

void SequencerLaneComponent::replaceSlot (int slotIndex, PatternSlot slot)
{
    if (! hasSlot (slotIndex))
        return;

    if (! slot.empty)
        return tryToPut (slotIndex, slot);

    pushUndoOncePerEdit();
    slots.erase (slots.begin() + slotIndex);
    buildSlotComponents();
}

void SequencerLaneComponent::moveSlot (int slotIndex, int startCell)
{
    if (! hasSlot (slotIndex))
        return;

    auto slot = slots[(size_t) slotIndex];
    slot.startCell = std::max (0, std::min (startCell, getNumCells() - slot.cellSpan));
    tryToPut (slotIndex, slot);
}

void SequencerLaneComponent::resizeSlot (int slotIndex, int startCell, int cellSpan)
{
    if (! hasSlot (slotIndex))
        return;

    auto slot = slots[(size_t) slotIndex];
    slot.startCell = std::clamp (startCell, 0, getNumCells() - 1);
    slot.cellSpan = std::clamp (cellSpan, 1, getNumCells() - slot.startCell);

    if (const auto* component = findSlotComponent (slotIndex))
    {
        slot.speed = component->getSlot().speed;
        slot.trimStart = component->getSlot().trimStart;
        slot.trimEnd = component->getSlot().trimEnd;
    }

    tryToPut (slotIndex, slot);
}

void SequencerLaneComponent::changeSlotSpeed (int slotIndex, float speed, int baseCells)
{
    if (! hasSlot (slotIndex) || speed <= 0.0f)
        return;

    auto& slot = slots[(size_t) slotIndex];
    const auto span = slot.spanAt (speed, (float) baseCells, getNumCells());

    if (speed == slot.speed || (span > slot.cellSpan && ! isFree (slot.startCell, span, slotIndex)))
        return;

    pushUndoOncePerEdit();
    slot.speed = speed;
    slot.cellSpan = span;
    slot.baseCells = (float) baseCells;
    logLine ("Speed " + juce::String (speed, 2) + utf8 ("x → cellSpan=") + juce::String (span));
    buildSlotComponents();
}

void SequencerLaneComponent::addCopy (PatternSlot slot)
{
    if (! isFree (slot.startCell, slot.cellSpan, -1))
        return;

    pushUndoOncePerEdit();
    slots.push_back (slot);
    logLine ("Copied slot at cell " + juce::String (slot.startCell));
    buildSlotComponents();
}

} // namespace kv5
