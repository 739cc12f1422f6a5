#pragma once

#include "core/Juce.h"

namespace kv5
{

class AudioDeviceService;
class PluginPreviewService;

/** Carries a source at the rate of its sample to the output device or, inside a plug-in host, to the preview mixer.

    The first route that is found stays. The source and the services must outlive it. Message thread only.
*/
class EditorOutput
{
public:
    explicit EditorOutput (juce::AudioSource& source);
    ~EditorOutput();

    /** Looks for a route if there is none yet, and prepares the source for the sample, which rewinds it. */
    void prepareFor (const juce::String& fileName, double fileRate);

private:
    /** Keeps the pitch when the device changes its rate. */
    class Resampler : public juce::ResamplingAudioSource
    {
    public:
        explicit Resampler (juce::AudioSource& source) : ResamplingAudioSource (&source, false, 2) {}
        void prepareToPlay (int samplesPerBlockExpected, double deviceRate) override;

        std::atomic<double> fileRate { 44100.0 };
    };

    void findRoute();
    void attach();
    void detach();
    double getDeviceRate() const;

    Resampler resampler_;
    juce::AudioSourcePlayer audioSourcePlayer_;
    AudioDeviceService* audioService_ = nullptr;
    PluginPreviewService* previewService_ = nullptr;

    JUCE_DECLARE_NON_COPYABLE (EditorOutput)
};

} // namespace kv5
