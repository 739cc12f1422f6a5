#include "editor/sections/WaveformSection.h"
#include "editor/BufferSource.h"
#include "editor/EditorSample.h"
#include "editor/Trace.h"
#include "ui/DialogWindows.h"

namespace kv4juce
{

namespace
{
constexpr int playheadIntervalMs = 50;
constexpr juce::uint32 minMsBetweenPlayRequests = 100;
constexpr int testSoundRate = 44100;

/** Half a second of a kick: a decaying 60 Hz sine with a burst of noise at its start. */
juce::AudioBuffer<float> makeTestSound()
{
    constexpr int numFrames = 22050, lastNoisyFrame = 440;
    juce::AudioBuffer<float> sound (2, numFrames);

    for (int frame = 0; frame < numFrames; ++frame)
    {
        const auto seconds = (float) frame / testSoundRate;
        auto value = std::sin (juce::MathConstants<float>::twoPi * 60.0f * seconds) * std::exp (-8.0f * seconds);

        if (frame <= lastNoisyFrame)
            value += (0.3f * juce::Random::getSystemRandom().nextFloat() - 0.15f) * std::exp (-500.0f * seconds);

        sound.setSample (0, frame, 0.8f * value);
        sound.setSample (1, frame, 0.72f * value);
    }

    return sound;
}

const juce::AudioBuffer<float>* findHeardAudio (const BufferSource* source)
{
    return source != nullptr ? source->getHeardAudio().get() : nullptr;
}

/** One clock serves all sections. */
bool acceptPlayRequest()
{
    static std::optional<juce::uint32> lastAccepted;

    const auto now = juce::Time::getMillisecondCounter();
    const auto elapsed = now - lastAccepted.value_or (now);
    trace ("WaveformSection: onPlayRequested called (time since last: ", elapsed, "ms)");

    if (lastAccepted.has_value() && elapsed < minMsBetweenPlayRequests)
        return false;

    lastAccepted = now;
    return true;
}
} // namespace

WaveformSection::WaveformSection()
{
    trace ("[WaveformSection] ctor: begin");
    waveformViewer.setOpaque (false);
    addAndMakeVisible (waveformViewer);
    trace ("[WaveformSection] breadcrumb functionality disabled");

    gainSlider.setRange (-20.0, 20.0, 0.1);
    gainSlider.setTextValueSuffix (" dB");
    gainSlider.onValueChange = [this] { gainSliderChanged(); };
    addAndMakeVisible (gainSlider);

    gainLabel.setFont (12.0f);
    gainLabel.setColour (juce::Label::textColourId, juce::Colours::white);
    addAndMakeVisible (gainLabel);

    loopButton.onClick = [this] { loopButtonClicked(); };
    addAndMakeVisible (loopButton);

    connectViewer();
    trace ("[WaveformSection] ctor: end");
}

void WaveformSection::connectViewer()
{
    waveformViewer.onGainChanged = [this] (float decibels) { gainSlider.setValue (decibels, juce::dontSendNotification); };
    waveformViewer.onPlayRequested = [this] { playRequested(); };
    waveformViewer.onFadeChanged = [this] { syncFades(); };
    waveformViewer.onTrimChanged = [this] { syncTrims(); };

    // Fades and trims don't change what the effects make, so a drag draws from the render that is being heard.
    waveformViewer.processedAudioRevision = [this] { return (juce::uint64) reinterpret_cast<std::uintptr_t> (findHeardAudio (bufferSource)); };
    waveformViewer.processedAudioProvider = [this]
    {
        const auto* audio = findHeardAudio (bufferSource);

        if (audio == nullptr)
            return juce::AudioBuffer<float>();

        return juce::AudioBuffer<float> (const_cast<float* const*> (audio->getArrayOfReadPointers()), audio->getNumChannels(), audio->getNumSamples());
    };
}

//==============================================================================
void WaveformSection::setBufferSource (BufferSource* source)
{
    bufferSource = source;

    if (bufferSource != nullptr)
        loadTestAudio();
}

void WaveformSection::setAudioData (juce::AudioBuffer<float> audio, double sampleRate, SharedEnvelope envelope)
{
    if (envelope == nullptr)
        envelope = std::make_shared<PeakEnvelope> (audio);

    waveformViewer.setAudioData (audio, sampleRate, envelope);

    if (bufferSource != nullptr)
    {
        bufferSource->loadBuffer (std::move (audio), (int) sampleRate);
        waveformViewer.setProcessedEnvelope (envelope); // until the first render, the sample itself is drawn
    }

    syncFades();
    syncTrims();
}

void WaveformSection::loadTestAudio()
{
    auto sound = makeTestSound();
    trace ("WaveformSection: Loaded test audio - ", sound.getNumSamples(), " samples at ", testSoundRate, "Hz");
    setAudioData (std::move (sound), testSoundRate);
}

void WaveformSection::loadExternalAudio (const std::vector<float>& samples, int sampleRate, const juce::String& sourceName)
{
    if (samples.empty())
        return trace ("[FAILED] WaveformSection: Cannot load empty audio data");

    juce::AudioBuffer<float> audio (1, (int) samples.size());
    audio.copyFrom (0, 0, samples.data(), audio.getNumSamples());
    setAudioData (std::move (audio), sampleRate);
    trace ("[OK] WaveformSection: Loaded external audio - ", samples.size(), " samples at ", sampleRate, "Hz from ", sourceName);
}

void WaveformSection::loadExternalAudioStereo (const std::vector<std::vector<float>>& channels, int sampleRate, const juce::String& sourceName)
{
    if (channels.empty() || channels.front().empty())
        return trace ("[FAILED] WaveformSection: Cannot load empty stereo audio data");

    const auto length = channels.front().size();
    juce::AudioBuffer<float> audio ((int) channels.size(), (int) length);
    audio.clear();

    for (size_t channel = 0; channel < channels.size(); ++channel)
        if (channels[channel].size() == length)
            audio.copyFrom ((int) channel, 0, channels[channel].data(), (int) length);

    setAudioData (std::move (audio), sampleRate);
    trace ("[OK] WaveformSection: Loaded external stereo audio - ", length, " samples, ", channels.size(), " channels at ", sampleRate, "Hz from ", sourceName);
}

void WaveformSection::loadAudioFile()
{
    chooser = kv5::makeFileChooser ("Load Audio File", juce::File(), kv5::inEitherCase ("*.wav;*.aiff;*.mp3;*.flac;*.ogg;*.m4a"));
    kv5::openFileChooser (*chooser, juce::FileBrowserComponent::openMode | juce::FileBrowserComponent::canSelectFiles,
                          [this] (const juce::FileChooser& answered) { loadChosenFile (answered.getResult()); });
}

void WaveformSection::loadChosenFile (const juce::File& file)
{
    if (! file.existsAsFile())
        return;

    fileReader.replace ([this, file] (const kv5::Worker::Job& job)
                        {
                            job.post ([this, file, sample = EditorSample::read (file, job.stopCheck())]
                                      {
                                          if (sample != nullptr)
                                              setAudioData (std::move (sample->audio), sample->sampleRate, sample->envelope);
                                          else
                                              juce::AlertWindow::showMessageBoxAsync (juce::MessageBoxIconType::WarningIcon, "Error", "Could not load audio file: " + file.getFileName());
                                      });
                        });
}

//==============================================================================
EditHandles WaveformSection::getHandles() const noexcept
{
    return { waveformViewer.fadeIn, waveformViewer.fadeOut, waveformViewer.trimStart, waveformViewer.trimEnd };
}

void WaveformSection::setHandles (const EditHandles& handles)
{
    waveformViewer.setHandles (handles);
    syncFades();
    syncTrims();
}

void WaveformSection::syncFades()
{
    if (bufferSource == nullptr)
        return;

    bufferSource->fadeIn = juce::jlimit (0.0f, 1.0f, waveformViewer.fadeIn);
    bufferSource->fadeOut = juce::jlimit (0.0f, 1.0f, waveformViewer.fadeOut);
    trace ("WaveformSection: Synced fades to BufferSource (fadeIn=", waveformViewer.fadeIn, ", fadeOut=", waveformViewer.fadeOut, ")");
}

void WaveformSection::syncTrims()
{
    if (bufferSource == nullptr)
        return;

    bufferSource->trimStart = juce::jlimit (0.0f, 1.0f, waveformViewer.trimStart);
    bufferSource->trimEnd = juce::jlimit (0.0f, 1.0f, waveformViewer.trimEnd);
    trace ("WaveformSection: Synced trims to BufferSource");
}

void WaveformSection::gainSliderChanged()
{
    const auto decibels = (float) gainSlider.getValue();

    if (bufferSource != nullptr)
        bufferSource->gain = juce::Decibels::decibelsToGain (decibels);

    waveformViewer.setGain (decibels);
}

void WaveformSection::loopButtonClicked()
{
    loopButton.setColour (juce::ToggleButton::textColourId, juce::Colours::whitesmoke);
    loopButton.setColour (juce::ToggleButton::tickColourId, juce::Colour (0xc800ffff));

    if (bufferSource != nullptr)
        bufferSource->looping = loopButton.getToggleState();
}

//==============================================================================
void WaveformSection::playRequested()
{
    trace ("[WaveformSection] onPlayRequested");

    if (acceptPlayRequest())
        restartPlayback();
    else
        trace ("WaveformSection: IGNORING duplicate call (debounced)");
}

void WaveformSection::restartPlayback()
{
    if (bufferSource == nullptr)
        return trace ("WaveformSection: bufferSource is null!");

    syncFades();
    syncTrims();
    trace ("WaveformSection: wasPlaying = ", bufferSource->playing ? "true" : "false");

    bufferSource->position = 0;
    bufferSource->playing = true;
    waveformViewer.play();
    startTimer (playheadIntervalMs);

    trace ("WaveformSection: Rewound to start");
    trace ("WaveformSection: Set playing to true (restart)");
    trace ("WaveformSection: Called waveformViewer->play()");
}

void WaveformSection::timerCallback()
{
    if (bufferSource != nullptr && bufferSource->playing)
    {
        const auto rate = bufferSource->sampleRate.load();
        const auto seconds = rate > 0.0 ? bufferSource->position / rate : 0.0;
        trace ("[WAVEFORM_SECTION] [AUDIO] Updating waveform position: ", seconds, "s");
        waveformViewer.setPlayPosition (seconds);
        return;
    }

    trace ("WaveformSection: Sample finished, stopping animation");
    waveformViewer.stop();
    stopTimer();
}

//==============================================================================
void WaveformSection::paint (juce::Graphics& g)
{
    paintGlass (g, { juce::Colour (0xb8282c34), juce::Colour (0x9416181e), 0.35, 0.67f, juce::Colour (0x5a00ffff), 1.4f, 14.0f });
}

void WaveformSection::resized()
{
    if (getLocalBounds().isEmpty())
        return;

    const auto inner = getLocalBounds().reduced (16);
    auto view = inner;
    view.removeFromTop (18);
    view.removeFromBottom (44);
    waveformViewer.setBounds (view);

    auto row = inner.withY (inner.getHeight() - 18).withHeight (24);
    gainLabel.setBounds (row.removeFromLeft (60));
    row.removeFromLeft (12);
    gainSlider.setBounds (row.removeFromLeft (220));
    row.removeFromLeft (16);
    loopButton.setBounds (row.withSizeKeepingCentre (90, row.getHeight()));
}

} // namespace kv4juce
