#pragma once

#include "audio/DeviceRateResampler.h"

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
    void findRoute();
    void attach();
    void detach();
    double getDeviceRate() const;

    DeviceRateResampler resampler_;
    juce::AudioSourcePlayer audioSourcePlayer_;
    AudioDeviceService* audioService_ = nullptr;
    PluginPreviewService* previewService_ = nullptr;

    JUCE_DECLARE_NON_COPYABLE (EditorOutput)
};

} // namespace kv5
