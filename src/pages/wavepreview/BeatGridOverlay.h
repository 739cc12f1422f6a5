#pragma once

#include "pages/wavepreview/PreparationStep.h"
#include "pages/wavepreview/SlicePlan.h"
#include "pages/wavepreview/WaveformView.h"

namespace kv5
{

/** Lies over the waveform: draws selection, grid, slices and playhead, and tells what the mouse means in each step. */
class BeatGridOverlay : public juce::Component
{
public:
    using Span = SlicePlan::Span;

    BeatGridOverlay() = default;

    std::function<void (Span)> onSelect, onSliceClicked, onErase;
    std::function<void()> onSelectionEnded;
    std::function<void (double seconds)> onDownbeatMoved;

    /** Returns where the boundary has got to. */
    std::function<double (double from, double to)> onBoundaryMoved;

    /** With no seconds to show it draws nothing. */
    void show (const SlicePlan& newPlan, PreparationStep newStep, Span visibleSeconds, bool shouldShowGrid);
    void setPlayhead (std::optional<double> position);

    Timeline getTimeline() const noexcept { return { seconds, getWidth() }; }

    void paint (juce::Graphics&) override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;

private:
    enum class Gesture
    {
        none,
        select,
        moveGrid,
        moveBoundary,
        erase,
        listen
    };

    Gesture chooseGesture (const juce::MouseEvent&) const;
    std::optional<double> findEdgeNear (float x) const;
    std::optional<Span> findSliceAt (float x) const;
    void setHovered (std::optional<Span> slice);

    juce::Rectangle<float> getAreaOf (Span span) const;
    void paintSelection (juce::Graphics&) const;
    void paintGrid (juce::Graphics&) const;
    void paintLoopLane (juce::Graphics&) const;
    void paintSlices (juce::Graphics&) const;

    SlicePlan plan;
    std::vector<Span> slices;
    PreparationStep step = PreparationStep::length;
    Span seconds;
    bool showsGrid = true;
    std::optional<double> playhead;
    std::optional<Span> hovered, eraser;

    Gesture gesture = Gesture::none;
    float pressedX = 0.0f;
    bool hasMoved = false;
    double anchor = 0.0; ///< The fixed end of a selection, the downbeat before the drag, or the boundary being moved.

    JUCE_DECLARE_NON_COPYABLE (BeatGridOverlay)
};

} // namespace kv5
