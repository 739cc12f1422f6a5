#pragma once

#include "core/ServiceRegistry.h"

namespace kv5
{

/** Where previews play while the program runs inside a plug-in host, which then owns the audio output.

    The plug-in registers it as "preview_audio" and renders the mixer in its own audio callback. The standalone
    program never creates one.
*/
class PluginPreviewService : public IService
{
public:
    void initialise() override {}
    void shutdown() override { mixer.removeAllInputs(); }

    /** Inputs are added without handing over their ownership. */
    juce::MixerAudioSource mixer;

    /** The host's rate in Hz; 0 while it is not known. */
    std::atomic<double> sampleRate { 0.0 };
};

} // namespace kv5
