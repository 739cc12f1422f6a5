#pragma once

#include "pages/smode/SlotRender.h"

namespace kv5
{

/** One slot on a sequencer lane, where the mouse trims, stretches, moves, copies and pitches it.

    It edits a copy and sends every change as a request that the lane may refuse. The lane may delete the component
    while it answers, so a request is always the last thing that a function here does.
*/
class SequencerSlotComponent : public juce::Component,
                               public juce::TooltipClient,
                               private juce::Timer
{
public:
    SequencerSlotComponent();

    std::function<void (int stemIndex, int segmentIndex)> onPreview;

    /** The requests from one call to the next are one gesture or one choice from the menu. */
    std::function<void()> onEditBegins;

    /** An empty slot asks to be removed. */
    std::function<void (int slotIndex, const PatternSlot&)> onSlotChanged;
    std::function<void (int slotIndex, int startCell)> onMoved;
    std::function<void (int slotIndex, int startCell, int cellSpan)> onSpanChanged;
    std::function<void (int slotIndex, float speed, int baseCells)> onSpeedChanged; ///< The cells are those at speed 1.

    /** The index is -1: the copy has no place in the list yet. */
    std::function<void (int slotIndex, const PatternSlot&)> onCopied;

    int slotIndex = -1;
    bool playing = false;
    float progress = 0.0f;
    double bpm = 120.0;
    double sampleRate = 44100.0;
    float pixelsPerCell = 20.0f;
    int cellsPerBar = smode::cellsPerBar;
    int totalCells = 16;

    void setSlotData (const PatternSlot&, SModeSegmentModel*, juce::Colour);
    const PatternSlot& getSlot() const noexcept { return slot; }
    void clearSlot();
    void setPlaying (bool isPlaying, float newProgress);
    void rebuildWaveformPath();

    juce::PopupMenu createMenu() const;
    void handleMenuResult (int itemId);

    juce::String getTooltip() override;
    juce::String getTooltipAt (juce::Point<int> position) const;

    void mouseMove (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

private:
    /** The log shows their numbers. */
    enum class Gesture
    {
        None,
        TrimStart,
        TrimEnd,
        StretchLeft,
        StretchRight,
        Move,
        Pitch,
        Copy
    };

    using WaveformSource = std::pair<const void*, juce::Range<int>>;

    std::optional<smode::SlotRender> resolve() const;
    WaveformSource getWaveformSource() const;

    Gesture edgeGestureAt (juce::Point<int> position) const;
    bool isDraggingEdge() const noexcept { return gesture >= Gesture::TrimStart && gesture <= Gesture::StretchRight; }
    int getStartMovedBy (int cellsMoved) const;
    int getBaseCells() const;
    void dragEdge (int cellsMoved);
    void dragWhole (int cellsMoved);
    void dragCopy (int cellsMoved);
    void reportChange();

    /** Ends the mark of an audition. */
    void timerCallback() override;

    void drawTrims (juce::Graphics&, juce::Rectangle<float> box) const;
    void drawWaveform (juce::Graphics&, juce::Rectangle<float> box);
    void drawLabels (juce::Graphics&) const;
    void drawProgress (juce::Graphics&, juce::Rectangle<float> box) const;
    void drawHandles (juce::Graphics&, juce::Rectangle<float> box) const;

    PatternSlot slot;
    SModeSegmentModel* model = nullptr;
    juce::Colour colour = juce::Colours::grey;

    juce::Path waveformPath;
    WaveformSource waveformSource; ///< the stem and frames that the path shows; its segment may be edited unannounced

    Gesture gesture = Gesture::None;
    juce::Point<int> screenPositionAtPress;
    PatternSlot slotAtPress;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (SequencerSlotComponent)
};

} // namespace kv5
