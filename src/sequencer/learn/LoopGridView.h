#pragma once

#include "sequencer/learn/HitMarkerPainter.h"
#include "sequencer/learn/LearnGridGeometry.h"
#include "sequencer/learn/LoopSound.h"

namespace kv5
{

/** The loop as a strip above its rows of steps. Changes nothing itself: it tells where it was pressed, and shows what it is given. */
class LoopGridView : public juce::Component
{
public:
    enum class ViewMode
    {
        Waveform,
        Spectral
    };

    LoopGridView (const LoopSound& sound, const LoopTranscription& loop);

    std::function<void (int step)> onStepPressed;    ///< In the strip.
    std::function<void (int row)> onRowLabelPressed; ///< Neither this nor the last comes for a popup click.
    std::function<void (LearnGridGeometry::Cell, bool isPopupClick)> onCellPressed;

    LearnGridGeometry getGeometry() const noexcept { return { { 0, 115 }, cellSize_, loop_.getNumRows(), loop_.gridSize }; }
    juce::Rectangle<int> getStripArea() const noexcept { return { LearnGridGeometry::cellsLeft, 0, getGeometry().getStepsWidth(), 100 }; }
    HitMarkerPainter getMarkers() const noexcept { return { loop_, -1, hoveredHitMarker_ }; }

    /** -1 for none. */
    int getStepAtPosition (juce::Point<int> position, juce::Rectangle<int> strip) const noexcept;

    void setViewMode (ViewMode mode);

    /** Makes room for the rows and steps that there are now. */
    void fitSize();
    void setHover (LearnGridGeometry::Cell cell, int hit);

    void paint (juce::Graphics&) override;
    void drawPatternGrid (juce::Graphics&, const LearnGridGeometry&) const;

    void mouseDown (const juce::MouseEvent&) override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override { setHover ({}, -1); }

    // What the owner wants to be shown, and repaints after a change.
    int selectedStep_ = -1, playStep_ = -1;
    int cellSize_ = 24;
    int subdivision_ = 16;
    bool isTripletGrid_ = false;

private:
    int getStepsPerBeat() const noexcept { return ! isTripletGrid_ ? 4 : subdivision_ == 24 ? 6 : 3; }
    void drawWaveform (juce::Graphics&, juce::Rectangle<int> strip) const;
    void computeSpectralData();
    void drawSpectralView (juce::Graphics&, juce::Rectangle<int> strip) const;
    void drawGridOverlay (juce::Graphics&, juce::Rectangle<int> strip) const;
    void drawStepColumnHighlight (juce::Graphics&, juce::Rectangle<int> strip) const;
    void drawStepNumber (juce::Graphics&, juce::Rectangle<int> area, int step) const;
    void drawCell (juce::Graphics&, juce::Rectangle<float> area, LearnGridGeometry::Cell cell) const;

    const LoopSound& sound_;
    const LoopTranscription& loop_;
    std::vector<juce::Range<float>> waveformPeaks_;
    std::vector<LoopSound::SpectralSlice> spectralSlices_; ///< Computed when it is first shown.
    ViewMode viewMode_ = ViewMode::Waveform;
    LearnGridGeometry::Cell hoveredCell_;
    int hoveredHitMarker_ = -1;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (LoopGridView)
};

} // namespace kv5
