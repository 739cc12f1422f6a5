#pragma once

#include "core/Worker.h"
#include "editor/EditedRange.h"
#include "editor/WaveformViewer.h"
#include "editor/sections/BaseSection.h"

namespace kv4juce
{

class BufferSource;

/** The waveform with its handles, the gain and the loop switch. Keeps the playback source in step with them. */
class WaveformSection : public BaseSection,
                        private juce::Timer
{
public:
    WaveformSection();

    WaveformViewer& getViewer() noexcept { return waveformViewer; }

    /** The source and the view hold a test sound from here until something is loaded. */
    void setBufferSource (BufferSource* source);

    /** Each of these loads into the view and the source, and opens the handles of both. A long sample should
        come with its envelope, made by whoever read it.
    */
    void setAudioData (juce::AudioBuffer<float> audio, double sampleRate, SharedEnvelope envelope = nullptr);
    void loadTestAudio();
    void loadExternalAudio (const std::vector<float>& samples, int sampleRate, const juce::String& sourceName);

    /** A channel of another length than the first stays silent. */
    void loadExternalAudioStereo (const std::vector<std::vector<float>>& channels, int sampleRate, const juce::String& sourceName);

    /** Lets the user choose a file. */
    void loadAudioFile();

    EditHandles getHandles() const noexcept;

    /** Moves the handles of the view and the source, wherever they stood. */
    void setHandles (const EditHandles& handles);

    /** Plays from the trim start. */
    void restartPlayback();

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void connectViewer();
    void loadChosenFile (const juce::File& file);
    void gainSliderChanged();
    void loopButtonClicked();
    void playRequested();
    void syncFades();
    void syncTrims();
    void timerCallback() override;

    WaveformViewer waveformViewer;
    juce::Slider gainSlider { juce::Slider::LinearHorizontal, juce::Slider::TextBoxRight };
    juce::Label gainLabel { "Gain", "Gain:" };
    juce::ToggleButton loopButton { "Loop" };
    BufferSource* bufferSource = nullptr;
    std::unique_ptr<juce::FileChooser> chooser;
    kv5::Worker fileReader { "Editor file" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (WaveformSection)
};

} // namespace kv4juce
