#pragma once

#include "sequencer/learn/LoopTranscription.h"

namespace kv5
{

/** Shows the hits of a loop in a strip that stands for its whole length. Only the dialog's spectral strip draws them so far. */
struct HitMarkerPainter
{
    /** For the spectral strip. */
    void drawSpectralMarkers (juce::Graphics&, juce::Rectangle<int> strip) const;
    void drawSpectralLegend (juce::Graphics&, juce::Rectangle<int> strip) const;

    /** Each with its state, and a legend below the strip. */
    void drawHitMarkers (juce::Graphics&, juce::Rectangle<int> strip) const;

    /** Dots alone, and the legend to them. */
    void drawClusterHitMarkers (juce::Graphics&, juce::Rectangle<int> strip) const;
    void drawClusterLegend (juce::Graphics&, juce::Rectangle<int> area) const;

    /** -1 for none. */
    int getHitMarkerAtPosition (juce::Point<int> position, juce::Rectangle<int> strip) const noexcept;

    const LoopTranscription& loop;
    int selectedHitMarker_ = -1, hoveredHitMarker_ = -1;

private:
    int getMarkerX (float seconds, juce::Rectangle<int> strip) const noexcept;
    void drawHitMarker (juce::Graphics&, const LoopTranscription::HitMarker& marker, juce::Point<int> foot) const;
    void drawMarkerLegend (juce::Graphics&, juce::Rectangle<int> strip) const;
};

} // namespace kv5
