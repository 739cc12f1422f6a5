#include "editor/EditorOutput.h"
#include "audio/AudioDeviceService.h"
#include "audio/PluginPreviewService.h"
#include "core/AppAccess.h"
#include "core/TaggedLog.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[WaveEditorView] " };

static constexpr int hostBlockSize = 1024;

EditorOutput::EditorOutput (juce::AudioSource& source) : resampler_ (source, 44100.0) {}

EditorOutput::~EditorOutput()
{
    detach();

    if (audioService_ != nullptr)
        audioService_->removeAudioCallback (&audioSourcePlayer_);
}

void EditorOutput::prepareFor (const juce::String& fileName, double fileRate)
{
    findRoute();

    // Off the route meanwhile, because the resampler would otherwise grow its buffer on the audio thread.
    detach();
    resampler_.setSourceRate (fileRate);
    attach();

    const auto deviceRate = getDeviceRate();
    logLine ("openFile: file=" + fileName + " fileRate=" + juce::String (juce::roundToInt (fileRate)) + "Hz deviceRate="
             + juce::String (juce::roundToInt (deviceRate)) + "Hz mode=" + (previewService_ != nullptr ? "plugin" : "standalone"));
    logLine ("Resampling ratio: " + juce::String (fileRate / deviceRate, 4));
}

void EditorOutput::findRoute()
{
    if (audioService_ != nullptr || previewService_ != nullptr)
        return;

    if ((audioService_ = AppAccess::service<AudioDeviceService> ("audio")) != nullptr)
    {
        audioService_->addAudioCallback (&audioSourcePlayer_);
        logLine ("Audio: standalone mode (AudioDeviceService)");
    }
    else if ((previewService_ = AppAccess::service<PluginPreviewService> ("preview_audio")) != nullptr)
    {
        logLine ("Audio: plugin mode (PluginPreviewService) sr=" + juce::String (getDeviceRate()));
    }
}

void EditorOutput::attach()
{
    if (previewService_ != nullptr)
    {
        resampler_.prepareToPlay (hostBlockSize, getDeviceRate());
        previewService_->mixer.addInputSource (&resampler_, false);
    }
    else
    {
        audioSourcePlayer_.setSource (&resampler_);
    }
}

void EditorOutput::detach()
{
    if (previewService_ != nullptr)
        previewService_->mixer.removeInputSource (&resampler_);

    audioSourcePlayer_.setSource (nullptr);
}

double EditorOutput::getDeviceRate() const
{
    auto* device = audioService_ != nullptr ? audioService_->getDeviceManager().getCurrentAudioDevice() : nullptr;
    const auto rate = device != nullptr ? device->getCurrentSampleRate() : previewService_ != nullptr ? previewService_->sampleRate.load() : 0.0;
    return rate > 0.0 ? rate : DeviceRateResampler::fallbackRate;
}

} // namespace kv5
