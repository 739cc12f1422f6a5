#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Shows a file or a buffer while it is analysed: its waveform, the slices found so far, the phase and the tempo. */
class WaveformViewer : public juce::Component,
                       public juce::ChangeListener
{
public:
    WaveformViewer();
    ~WaveformViewer() override;

    std::function<void()> onSpaceKey;

    void setAudioFile (const juce::File& newFile);
    void setAudioData (const juce::AudioBuffer<float>& audio, double newSampleRate);

    /** The slices go too; the phase and the tempo stay. */
    void clearAudio();

    void clearSlices();
    void addSlicePosition (int sample);
    void setPhaseProgress (const juce::String& phase, float progress);

    /** 0 shows none. */
    void setBPM (float newBpm);

    /** Shows only the five seconds around the analysis position. */
    void enableZoomWindow (bool shouldZoom);
    void setAnalysisPosition (double seconds);

    const std::vector<float>& getDisplayPeaks() const noexcept { return displayPeaks; }

    void paint (juce::Graphics&) override;
    void resized() override;
    bool keyPressed (const juce::KeyPress&) override;
    void changeListenerCallback (juce::ChangeBroadcaster*) override;

private:
    void generateDisplayWaveform (const juce::AudioBuffer<float>& audio);

    void drawWaveform (juce::Graphics&, juce::Rectangle<int> area);
    void drawPhase (juce::Graphics&, juce::Rectangle<int> area) const;
    void drawTempo (juce::Graphics&, juce::Rectangle<int> area) const;
    void drawSliceLines (juce::Graphics&, juce::Rectangle<int> area) const;

    juce::AudioFormatManager formatManager;
    juce::AudioThumbnailCache thumbnailCache { 4 };
    juce::AudioThumbnail thumbnail { 1024, formatManager, thumbnailCache };

    juce::File file;
    juce::int64 numFileSamples = 0;
    int numBufferSamples = 0;
    double sampleRate = 44100.0;
    std::vector<float> displayPeaks;
    std::vector<int> slicePositions;

    juce::String phaseName;
    float phaseProgress = 0.0f, bpm = 0.0f;
    bool isZoomed = false;
    double zoomStartSeconds = 0.0; ///< 0 unless zoomed.

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (WaveformViewer)
};

/** One viewer that fills the bounds. */
class ProcessingVisualizationGallery : public juce::Component
{
public:
    ProcessingVisualizationGallery();

    /** A missing file empties the viewer. */
    void setAudioFile (const juce::File& file);

    bool hasFile() const noexcept { return isShowingFile; }
    WaveformViewer& getViewer() noexcept { return viewer; }

    void resized() override;

private:
    WaveformViewer viewer;
    bool isShowingFile = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ProcessingVisualizationGallery)
};

} // namespace kv5
