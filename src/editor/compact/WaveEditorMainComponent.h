#pragma once

#include "editor/compact/WaveEditorWaveformViewer.h"

namespace kv5
{

/** A small editor: a sample's name over its waveform. It makes no sound; a timer moves its playhead. Times are seconds. */
class WaveEditorMainComponent : public juce::Component, public juce::Timer
{
public:
    WaveEditorMainComponent();

    std::function<void()> onAudioChanged;
    std::function<void (double seconds)> onPositionChanged;

    void loadMonoAudio (const std::vector<float>& samples, int rate, const juce::String& name);
    void loadStereoAudio (const std::vector<std::vector<float>>& channels, int rate, const juce::String& name);
    void setAudioBuffer (const juce::AudioBuffer<float>& buffer, double rate);

    void setPlaying (bool shouldPlay) { playing = shouldPlay; }
    void setPlayPosition (double seconds);
    void setSelection (double start, double end);

    /** This editor has no effects: the working copy becomes the loaded audio. */
    void applyEffects();
    void resetToOriginal();

    /** This editor writes no files: the path is empty. */
    juce::String exportToTempFile() const { return {}; }

    void paint (juce::Graphics&) override;
    void resized() override;
    void timerCallback() override;

    // For the owner to read.
    juce::AudioBuffer<float> processedBuffer;
    bool playing = false;
    double playPosition = 0.0, selectionStart = 0.0, selectionEnd = 0.0;

private:
    WaveEditorWaveformViewer viewer;
    juce::AudioBuffer<float> loadedBuffer;
    double sampleRate = 44100.0;
    juce::String fileName;
};

} // namespace kv5
