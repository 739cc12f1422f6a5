#pragma once

#include "pages/wavepreview/PreviewAudio.h"

namespace kv5
{

/** Which seconds of a file lie across the width of a view. */
struct Timeline
{
    /** The strips of a view that stay free of the waveform: for loops and slices above, for the clock below. */
    static constexpr int laneHeight = 26, rulerHeight = 22;

    juce::Range<double> seconds;
    int width = 0;

    bool isEmpty() const noexcept { return seconds.isEmpty() || width <= 0; }
    double getPixelsPerSecond() const noexcept { return width / seconds.getLength(); }
    float toX (double time) const noexcept { return (float) ((time - seconds.getStart()) * getPixelsPerSecond()); }
    double toSeconds (float x) const noexcept { return seconds.getStart() + x / getPixelsPerSecond(); }
};

/** Draws a span of a file over a clock, or a line of text while there is no audio. */
class WaveformView : public juce::Component
{
public:
    WaveformView();

    void show (std::shared_ptr<const PreviewAudio> newAudio, juce::Range<double> newSeconds, const juce::String& textWithoutAudio);
    void paint (juce::Graphics&) override;

private:
    void paintWave (juce::Graphics&, const Timeline&, juce::Rectangle<float> area) const;
    static void paintRuler (juce::Graphics&, const Timeline&, juce::Rectangle<int> area);

    std::shared_ptr<const PreviewAudio> audio;
    juce::Range<double> seconds;
    juce::String placeholder;
};

} // namespace kv5
