#pragma once

#include "core/Juce.h"

namespace kv5
{

/** A waveform with a selection and a playhead, behind which it lights up while that moves. The zoom sets the span of
    time that the width stands for. Times are seconds, fades and trims fractions.
*/
class WaveEditorWaveformViewer : public juce::Component, public juce::Timer
{
public:
    std::function<void (double start, double end)> onSelectionChanged;
    std::function<void (float)> onFadeInChanged, onFadeOutChanged;
    std::function<void (float start, float end)> onTrimChanged;
    std::function<void (double seconds)> onPositionClicked;

    void setAudioBuffer (const juce::AudioBuffer<float>& buffer, double sampleRate);
    void clearAudio();

    void setZoomLevel (double level);
    void setViewStart (double seconds);
    void setSelection (double start, double end);
    void setFadeInPosition (float position);
    void setFadeOutPosition (float position);
    void setTrimPositions (float start, float end);
    void setPlayPosition (double seconds);

    double pixelToTime (int x) const;
    int timeToPixel (double seconds) const;

    void paint (juce::Graphics&) override;
    void resized() override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    void timerCallback() override;

    // For the owner to read.
    std::vector<float> displayData; ///< A peak for each column of pixels.
    double zoomLevel = 1.0;
    float fadeIn = 0.0f, fadeOut = 1.0f, trimStart = 0.0f, trimEnd = 1.0f;
    float gradientAlpha_ = 0.0f;

private:
    void rebuildDisplayData();
    juce::Range<double> getViewRange() const;
    juce::Path makeWaveformPath() const;
    juce::FillType makeWaveformFill() const;

    juce::AudioBuffer<float> audioBuffer;
    double totalDuration = 0.0, viewStart_ = 0.0, playPosition_ = 0.0, lastPlayheadMoveMs = 0.0;
    juce::Range<double> selection;
    std::optional<double> selectionAnchor; ///< Where the mouse went down, while it selects.
};

} // namespace kv5
