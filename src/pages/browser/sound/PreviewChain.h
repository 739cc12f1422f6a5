#pragma once

#include "audio/SequencerAudioSource.h"
#include "pages/browser/sound/OneShot.h"

namespace kv5
{

/** The sound of the sample browser: voices that play samples and the step sequencer, mixed and sent to the device, or
    into the mixer of a plug-in's host. Message thread only.
*/
class PreviewChain
{
public:
    PreviewChain();
    ~PreviewChain();

    /** Does nothing while the chain is connected. False when there is no output. */
    bool connect();

    /** Takes the chain off its output and then lets go of the voices. */
    void disconnect();

    /** False without a device: a voice would wait, and sound out of the blue when one is plugged in. */
    bool canBeHeard() const;
    double getOutputRate() const;

    /** The chain keeps the voice until it has finished or, as the oldest of too many, makes room. Either sets its flag. */
    void startVoice (std::shared_ptr<OneShot> voice);

    /** Ends the loop before it. A loop makes no room: it goes on under its own hits. */
    void playLearnedLoop (OneShot::Sound loop);
    void stopLearnedLoop();

    void removeFinishedVoices();
    int getNumVoices() const noexcept { return (int) oneShots_.size(); }

    SequencerAudioSource sequencerEngine_;
    juce::TimeSliceThread previewThread_ { "SamplePreviewThread" }; ///< Reads for voices that play from the disk.

private:
    void removeVoice (size_t position);

    std::vector<std::shared_ptr<OneShot>> oneShots_;
    std::shared_ptr<OneShot> learnVoice_; ///< The one among them that plays the loop of the learn dialog.

    // previewMixer_ through resampler_, and sequencerEngine_, into masterMixer_
    juce::MixerAudioSource previewMixer_;
    juce::ResamplingAudioSource resampler_ { &previewMixer_, false, 2 };
    juce::MixerAudioSource masterMixer_;
    juce::AudioSourcePlayer sourcePlayer_;
    juce::AudioDeviceManager* deviceManager_ = nullptr;
    bool attachedToPluginPreview_ = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (PreviewChain)
};

} // namespace kv5
