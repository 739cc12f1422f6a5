#include "sequencer/StepSequencerComponent.h"
#include "ui/TrackpadSwipe.h"

namespace kv5
{
namespace
{
    using LabelPart = SequencerGeometry::LabelPart;

    constexpr int minPanelHeight = 80, maxPanelHeight = 600;
    constexpr int maxPixelsOfClick = 2;
    constexpr float pixelsPerWheelTurn = 40.0f, minPixelsOfWheelTurn = 8.0f;
    constexpr float pixelsBetweenLooks = 4.0f; ///< For cells under a drag.
    constexpr int fadeInMs = 140, fadeOutMs = 180;

    bool isPopupClick (const juce::MouseEvent& event)
    {
        return event.mods.isPopupMenu() || event.mods.isCtrlDown();
    }

    void fade (juce::Component& component, float alpha, int milliseconds)
    {
        juce::Desktop::getInstance().getAnimator().animateComponent (&component, component.getBounds(), alpha, milliseconds, false, 1.0, 0.0);
    }
} // namespace

// The scroll bar's events come here too, in its own coordinates. They are only good for fading it.

void StepSequencerComponent::mouseDown (const juce::MouseEvent& event)
{
    if (event.eventComponent != this)
        return;

    if (getGeometry().topHandleBounds().contains (event.getPosition()))
        return pressTopHandle (event);

    if (pressLabel (event) || isPopupClick (event))
        return;

    if (isShowing())
        grabKeyboardFocus();

    isMouseDown_ = true;
    paintValue_.reset();
    paintedTo_ = event.getPosition();
    paintCellAt (paintedTo_);
}

void StepSequencerComponent::mouseDrag (const juce::MouseEvent& event)
{
    if (resizingPanel_)
        return dragTopHandle (event);

    if (isMouseDown_)
        paintCellsTo (event.getPosition());
}

void StepSequencerComponent::mouseUp (const juce::MouseEvent& event)
{
    isMouseDown_ = false;

    if (resizingPanel_)
        releaseTopHandle (event);
    else if (event.eventComponent == this && isPopupClick (event))
        openPopupAt (event);
}

// A quick hand moves by several cells from one event to the next.
void StepSequencerComponent::paintCellsTo (juce::Point<int> position)
{
    const juce::Line<float> way (std::exchange (paintedTo_, position).toFloat(), position.toFloat());
    const auto numPoints = 1 + (int) (way.getLength() / pixelsBetweenLooks);

    for (int i = 1; i <= numPoints; ++i)
        paintCellAt (way.getPointAlongLineProportionally ((float) i / (float) numPoints).roundToInt());
}

void StepSequencerComponent::paintCellAt (juce::Point<int> position)
{
    const auto cell = getGeometry().cellAt (position);

    if (! cell)
        return;

    const auto isOn = getCell (cell->row, cell->step);
    paintValue_ = paintValue_.value_or (! isOn);

    if (isOn == paintValue_)
        return;

    setCell (cell->row, cell->step, *paintValue_);
    juce::NullCheckedInvocation::invoke (onCellToggled, cell->row, cell->step, *paintValue_);
}

bool StepSequencerComponent::pressLabel (const juce::MouseEvent& event)
{
    const auto row = rowAtPosition (event.getPosition());
    const auto part = grid_.hasRow (row) ? getGeometry().labelPartAt (event.x) : LabelPart::None;

    if (part == LabelPart::Lock)
    {
        toggleRowLock (row);
    }
    else if (part == LabelPart::Solo && ! isPopupClick (event))
    {
        toggleRowSolo (row);
    }
    else if (const auto file = getFileForRow (row); part == LabelPart::Name && file.existsAsFile())
    {
        logLine ("Single-click play: row " + juce::String (row) + " file: " + file.getFileName() + " volume: " + juce::String (getRowVolume (row), 2));
        juce::NullCheckedInvocation::invoke (onPlayRowSample, row, file, getRowVolume (row), centrePan);
    }
    else
    {
        return false;
    }

    return true;
}

void StepSequencerComponent::openPopupAt (const juce::MouseEvent& event)
{
    const auto geometry = getGeometry();
    const auto row = geometry.rowAt (event.y);
    const auto part = grid_.hasRow (row) ? geometry.labelPartAt (event.x) : LabelPart::None;

    if (part == LabelPart::Name && getFileForRow (row).existsAsFile())
        return showRowContextMenu (row, event.getScreenPosition());

    if (part == LabelPart::Name || part == LabelPart::Solo)
        return showRowMenu (row);

    logLine ("mouseUp: isPopupMenu detected at position " + juce::String (event.x) + "," + juce::String (event.y));
    logLine ("Grid size: " + juce::String (getNumRows()) + " rows, " + juce::String (getNumSteps()) + " steps");

    if (const auto cell = geometry.cellAt (event.getPosition()))
    {
        logLine ("Right-click on cell [" + juce::String (cell->row) + "," + juce::String (cell->step) + "] - opening ratchet editor");
        logLine ("Cell bounds: " + geometry.cellBounds (cell->row, cell->step).toString());
        return showRatchetEditor (cell->row, cell->step, event.getScreenPosition());
    }

    logLine ("No cell found at position - checking first cell bounds");

    if (grid_.hasRow (0))
        logLine ("First cell bounds: " + geometry.cellBounds (0, 0).toString());
}

//==============================================================================
// The handle moves with the top edge that it drags, so the gesture is measured on the screen.

void StepSequencerComponent::pressTopHandle (const juce::MouseEvent& event)
{
    resizingPanel_ = true;
    resizeStartY_ = event.getScreenY();
    resizeStartHeight_ = getHeight();
    setMouseCursor (juce::MouseCursor::UpDownResizeCursor);
}

void StepSequencerComponent::dragTopHandle (const juce::MouseEvent& event)
{
    const auto distance = resizeStartY_ - event.getScreenY();
    const auto height = juce::jlimit (minPanelHeight, maxPanelHeight, resizeStartHeight_ + distance);

    // The tremble of a click resizes nothing.
    if (std::abs (distance) > maxPixelsOfClick && std::exchange (panelHeight_, height) != height)
        juce::NullCheckedInvocation::invoke (onPanelHeightChanged, height);
}

void StepSequencerComponent::releaseTopHandle (const juce::MouseEvent& event)
{
    resizingPanel_ = false;
    setMouseCursor (juce::MouseCursor::NormalCursor);

    if (std::abs (event.getScreenY() - resizeStartY_) > maxPixelsOfClick)
        return juce::NullCheckedInvocation::invoke (onPanelHeightChanged, panelHeight_);

    setExpanded (! expanded_);
}

void StepSequencerComponent::setExpanded (bool shouldBeExpanded)
{
    if (std::exchange (expanded_, shouldBeExpanded) != shouldBeExpanded)
        juce::NullCheckedInvocation::invoke (onExpandedChanged, expanded_);
}

//==============================================================================
void StepSequencerComponent::mouseWheelMove (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    if (event.eventComponent != this || wheel.deltaY == 0.0f)
        return;

    // On a Mac a trackpad sends dozens of turns for one swipe, and a slow notch of a mouse's wheel is hardly one: they would scroll by nothing.
    const auto pixels = wheel.isSmooth ? pixelsOfSwipe (wheel)
                                       : std::copysign (std::max (minPixelsOfWheelTurn, std::abs (pixelsPerWheelTurn * wheel.deltaY)), wheel.deltaY);
    scrollTo (scrollY_ - juce::roundToInt (pixels));
    scrollBar_.setCurrentRangeStart (scrollY_);
}

void StepSequencerComponent::mouseEnter (const juce::MouseEvent& event)
{
    if (event.eventComponent == &scrollBar_)
        fade (scrollBar_, 1.0f, fadeInMs);
}

void StepSequencerComponent::mouseMove (const juce::MouseEvent& event)
{
    gridButtons_.updateBarGeneratorButtonVisibility (getGeometry().beatAt (event.getEventRelativeTo (this).getPosition()));
}

void StepSequencerComponent::mouseExit (const juce::MouseEvent& event)
{
    gridButtons_.updateBarGeneratorButtonVisibility (-1);

    if (event.eventComponent == &scrollBar_)
        callAfterDelay (scrollBarHideDelayMs_, [bar = SafePointer (&scrollBar_)]
                        {
                            if (bar != nullptr && ! bar->isMouseOverOrDragging())
                                fade (*bar, 0.0f, fadeOutMs);
                        });
}

} // namespace kv5
