#include "pages/wavepreview/PreviewPlayer.h"

#include "audio/AudioDeviceService.h"
#include "audio/PluginPreviewService.h"
#include "audio/SoundTouchSource.h"
#include "core/AppAccess.h"
#include "pages/wavepreview/PreviewRegionSource.h"
#include "processing/ProcessingAudioSource.h"

namespace kv5
{

/** File, stretcher and dynamics in a row. Stopping and counting the time happen at its end, because the stretcher
    reads a tenth of a second ahead of what is heard.
*/
class PreviewPlayer::Chain : public juce::AudioSource
{
public:
    Chain (std::shared_ptr<const PreviewAudio> audio, PreSliceProcessingService& service)
        : region (std::move (audio)), processing (&stretcher, &service)
    {
    }

    void prepareToPlay (int samplesPerBlockExpected, double sampleRate) override
    {
        deviceRate = sampleRate;
        playedSeconds = 0.0;
        processing.prepareToPlay (samplesPerBlockExpected, sampleRate);
    }

    void releaseResources() override { processing.releaseResources(); }

    void getNextAudioBlock (const juce::AudioSourceChannelInfo& info) override
    {
        const bool shouldSound = isRunning;

        if (! std::exchange (wasSounding, shouldSound) && ! shouldSound)
            return info.clearActiveBufferRegion();

        processing.getNextAudioBlock (info);
        playedSeconds = playedSeconds + speed * info.numSamples / deviceRate;

        if (! shouldSound)
            info.buffer->applyGainRamp (info.startSample, info.numSamples, 1.0f, 0.0f);
    }

    PreviewRegionSource region;
    SoundTouchSource stretcher { &region, false };
    ProcessingAudioSource processing;

    std::atomic<bool> isRunning { false };
    std::atomic<double> speed { 1.0 };
    std::atomic<double> playedSeconds { 0.0 }; // of the file

private:
    double deviceRate = 44100.0;
    bool wasSounding = false;
};

//==============================================================================
PreviewPlayer::PreviewPlayer()
{
    dynamics.initialise();
}

PreviewPlayer::~PreviewPlayer()
{
    detach();
}

void PreviewPlayer::load (std::shared_ptr<const PreviewAudio> audio)
{
    detach();
    chain = audio != nullptr ? std::make_unique<Chain> (std::move (audio), dynamics) : nullptr;
    applySound();
}

void PreviewPlayer::setSound (const SoundSettings& newSound, bool withDynamics)
{
    sound = newSound;
    hearsDynamics = withDynamics && sound.hasDynamics();
    applySound();
}

void PreviewPlayer::applySound()
{
    if (chain == nullptr)
        return;

    dynamics.setParams (sound.dynamics);
    chain->processing.setProcessingEnabled (hearsDynamics);
    chain->stretcher.setTempo (sound.speed);
    chain->stretcher.setPitchSemiTones (sound.pitchSemitones);
    chain->speed = sound.speed;
}

void PreviewPlayer::play (juce::Range<double> seconds, bool shouldLoop)
{
    auto* host = ServiceLocator::pluginPreviewService_;
    auto* device = AppAccess::service<AudioDeviceService> ("audio");

    if (chain == nullptr || (host == nullptr && device == nullptr) || seconds.isEmpty())
        return;

    span = seconds;
    looping = shouldLoop;

    // Only a new source is prepared, and only that empties the stretcher.
    removeSource();
    chain->region.play (seconds, shouldLoop);
    chain->playedSeconds = 0.0;
    chain->isRunning = true;

    if (host != nullptr)
    {
        host->mixer.addInputSource (chain.get(), false);
        return;
    }

    player.setSource (chain.get());

    if (! std::exchange (isAttached, true))
        device->addAudioCallback (&player);
}

void PreviewPlayer::removeSource()
{
    if (auto* host = ServiceLocator::pluginPreviewService_)
        host->mixer.removeInputSource (chain.get());

    player.setSource (nullptr);
}

void PreviewPlayer::stop()
{
    if (chain != nullptr)
        chain->isRunning = false;
}

void PreviewPlayer::detach()
{
    stop();

    if (std::exchange (isAttached, false))
        if (auto* device = AppAccess::service<AudioDeviceService> ("audio"))
            device->removeAudioCallback (&player);

    removeSource();
}

std::optional<double> PreviewPlayer::getPosition() const
{
    if (chain == nullptr || ! chain->isRunning)
        return {};

    const double played = chain->playedSeconds;

    if (! looping && played >= span.getLength())
        return {};

    return span.getStart() + std::fmod (played, span.getLength());
}

} // namespace kv5
