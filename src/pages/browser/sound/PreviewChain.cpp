#include "pages/browser/sound/PreviewChain.h"
#include "core/AppAccess.h"
#include "core/TaggedLog.h"
#include "audio/AudioDeviceService.h"
#include "audio/PluginPreviewService.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };

static constexpr size_t maxVoices = 32;

PreviewChain::PreviewChain()
{
    previewThread_.startThread();
    logLine ("Created SequencerAudioSource");

    masterMixer_.addInputSource (&resampler_, false);
    masterMixer_.addInputSource (&sequencerEngine_, false);
    logLine ("Audio chain: previewMixer_->resampler_ + sequencerEngine_ -> masterMixer_");
}

PreviewChain::~PreviewChain()
{
    disconnect();
    previewThread_.stopThread (-1); // with a time limit the framework would kill it
}

bool PreviewChain::connect()
{
    if (deviceManager_ != nullptr || attachedToPluginPreview_)
        return true;

    if (auto* host = ServiceLocator::pluginPreviewService_)
    {
        host->mixer.addInputSource (&masterMixer_, false);
        attachedToPluginPreview_ = true;
    }
    else if (auto* audio = AppAccess::service<AudioDeviceService> ("audio"))
    {
        sourcePlayer_.setSource (&masterMixer_);
        audio->addAudioCallback (&sourcePlayer_);
        deviceManager_ = &audio->getDeviceManager();
    }

    return deviceManager_ != nullptr || attachedToPluginPreview_;
}

void PreviewChain::disconnect()
{
    if (std::exchange (attachedToPluginPreview_, false) && ServiceLocator::pluginPreviewService_ != nullptr)
        ServiceLocator::pluginPreviewService_->mixer.removeInputSource (&masterMixer_);

    if (auto* manager = std::exchange (deviceManager_, nullptr))
        manager->removeAudioCallback (&sourcePlayer_);

    sourcePlayer_.setSource (nullptr);
    previewMixer_.removeAllInputs();
    oneShots_.clear();
    learnVoice_.reset();
}

bool PreviewChain::canBeHeard() const
{
    return attachedToPluginPreview_ || (deviceManager_ != nullptr && deviceManager_->getCurrentAudioDevice() != nullptr);
}

double PreviewChain::getOutputRate() const
{
    if (auto* device = deviceManager_ != nullptr ? deviceManager_->getCurrentAudioDevice() : nullptr)
        return device->getCurrentSampleRate();

    const auto* host = ServiceLocator::pluginPreviewService_;
    return host != nullptr && host->sampleRate > 0.0 ? host->sampleRate.load() : 44100.0;
}

//==============================================================================
void PreviewChain::startVoice (std::shared_ptr<OneShot> voice)
{
    removeFinishedVoices();

    if (oneShots_.size() >= maxVoices)
        removeVoice (oneShots_.front() == learnVoice_ ? 1 : 0);

    previewMixer_.addInputSource (voice.get(), false);
    oneShots_.push_back (std::move (voice));
}

void PreviewChain::playLearnedLoop (OneShot::Sound loop)
{
    stopLearnedLoop();
    learnVoice_ = std::make_shared<OneShot> (std::move (loop));
    startVoice (learnVoice_);
}

void PreviewChain::stopLearnedLoop()
{
    if (const auto voice = std::exchange (learnVoice_, nullptr))
        voice->stopRequested = true;
}

void PreviewChain::removeVoice (size_t position)
{
    previewMixer_.removeInputSource (oneShots_[position].get());
    oneShots_[position]->finished = true;
    oneShots_.erase (oneShots_.begin() + (std::ptrdiff_t) position);
}

void PreviewChain::removeFinishedVoices()
{
    for (auto position = oneShots_.size(); position-- > 0;)
        if (oneShots_[position]->finished)
            removeVoice (position);
}

} // namespace kv5
