#pragma once

#include "model/StepData.h"

namespace kv5
{

/** Draws the cells of the step sequencer. Hundreds of them have only a few looks, so each look is drawn once and then copied. */
class CellPainter
{
public:
    /** The detail is null for a cell that is off. */
    void paint (juce::Graphics&, juce::Rectangle<int> cell, juce::Colour base, const StepData* detail, juce::Colour outline);

    /** The same under the playhead, which fades as the fraction of its step goes from 0 to 1. */
    static void paintPlaying (juce::Graphics&, juce::Rectangle<int> cell, juce::Colour base, const StepData* detail, float fraction);

private:
    /** Fill, outline, roll style and roll count. */
    using Look = std::tuple<juce::uint32, juce::uint32, RollStyle, int>;

    std::map<Look, juce::Image> images;
    int cellSide = 0;
    float pixelScale = 0.0f;
};

} // namespace kv5
