#include "core/AppAccess.h"
#include "core/TaggedLog.h"
#include "audio/AudioDeviceService.h"
#include "audio/PluginPreviewService.h"
#include "audio/SequencerAudioSource.h"
#include "pages/browser/OneShot.h"
#include "pages/browser/SampleTile.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };
static constexpr TaggedLog logBrowser { "[Browser] " };

static constexpr int timerHz = 30;
static constexpr size_t maxVoices = 32;
static constexpr float fadePerTick = 0.08f, faintestFade = 0.01f;

static double nowInSeconds()
{
    return juce::Time::getMillisecondCounterHiRes() / 1000.0;
}

void SampleBrowserPage::buildAudioChain()
{
    sequencerEngine_ = std::make_unique<SequencerAudioSource>();
    logLine ("Created SequencerAudioSource");

    masterMixer_.addInputSource (&resampler_, false);
    masterMixer_.addInputSource (sequencerEngine_.get(), false);
    ensureAudioReady();
    logLine ("Audio chain: previewMixer_->resampler_ + sequencerEngine_ -> masterMixer_");
}

bool SampleBrowserPage::ensureAudioReady()
{
    if (! isTimerRunning())
        startTimerHz (timerHz);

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

bool SampleBrowserPage::canBeHeard()
{
    return ensureAudioReady() && (deviceManager_ == nullptr || deviceManager_->getCurrentAudioDevice() != nullptr);
}

double SampleBrowserPage::getOutputRate() const
{
    if (auto* device = deviceManager_ != nullptr ? deviceManager_->getCurrentAudioDevice() : nullptr)
        return device->getCurrentSampleRate();

    const auto* host = ServiceLocator::pluginPreviewService_;
    return host != nullptr && host->sampleRate > 0.0 ? host->sampleRate.load() : 44100.0;
}

void SampleBrowserPage::stopAndReleaseAudioSafely()
{
    if (std::exchange (attachedToPluginPreview_, false) && ServiceLocator::pluginPreviewService_ != nullptr)
        ServiceLocator::pluginPreviewService_->mixer.removeInputSource (&masterMixer_);

    if (auto* manager = std::exchange (deviceManager_, nullptr))
        manager->removeAudioCallback (&sourcePlayer_);

    sourcePlayer_.setSource (nullptr);
    stopPreview();
    stopLearnedLoop();
    previewMixer_.removeAllInputs();
    oneShots_.clear();
}

void SampleBrowserPage::stopBackgroundWork()
{
    logBrowser ("stopBackgroundWork called - ASYNC stopping EQ and audio preview");
    stopAnalysis();
    stopTimer();
    sequencerEngine_->stop();
    stopAndReleaseAudioSafely();
    logBrowser ("stopBackgroundWork returning immediately (cleanup async)");
}

//==============================================================================
std::unique_ptr<SampleBrowserPage::OneShot> SampleBrowserPage::makeVoice (const juce::File& file, float gain, float pan, int startDelay)
{
    const auto [buffer, sampleRate] = findDecodedAudio (file);
    const OneShot::Sound sound { buffer, sampleRate, gain, pan, startDelay };

    if (buffer != nullptr)
        return std::make_unique<OneShot> (sound);

    previewCache_->requestPreload ({ file }, true);
    return std::make_unique<OneShot> (std::make_unique<SampleStream> (file, previewThread_), sound);
}

SampleBrowserPage::OneShot& SampleBrowserPage::startVoice (std::unique_ptr<OneShot> voice)
{
    ensureAudioReady();
    removeFinishedVoices();

    if (oneShots_.size() >= maxVoices)
        removeVoice (oneShots_.front().get() == learnVoice_ ? 1 : 0); // a loop goes on under its own hits

    previewMixer_.addInputSource (voice.get(), false);
    return *oneShots_.emplace_back (std::move (voice));
}

void SampleBrowserPage::removeVoice (size_t position)
{
    if (oneShots_[position].get() == previewVoice_)
        endPreview();

    if (oneShots_[position].get() == learnVoice_)
        stopLearnedLoop();

    previewMixer_.removeInputSource (oneShots_[position].get());
    oneShots_.erase (oneShots_.begin() + (std::ptrdiff_t) position);
}

void SampleBrowserPage::removeFinishedVoices()
{
    for (auto position = oneShots_.size(); position-- > 0;)
        if (oneShots_[position]->finished)
            removeVoice (position);
}

//==============================================================================
void SampleBrowserPage::playFileFromCache (const juce::File& file)
{
    const auto stopsItsLoop = previewVoice_ != nullptr && previewVoice_->looping && ! previewVoice_->finished && playingFilePath_ == file.getFullPathName();
    endPreview();

    if (! stopsItsLoop)
        beginPreview (file);

    synchronizeTilePlaybackStates();
}

void SampleBrowserPage::beginPreview (const juce::File& file)
{
    const auto index = indexOfFile (file);
    const auto source = shownVersionOf (file);

    if (! canBeHeard())
    {
        logLine ("No audio output to play " + file.getFileName());
        const auto [buffer, sampleRate] = findDecodedAudio (source);
        showAsPlaying (index, buffer != nullptr ? buffer->getNumSamples() / sampleRate : 0.0);
        return;
    }

    auto voice = makeVoice (source);
    voice->looping = previewLoopToggle_.getToggleState();
    previewVoice_ = &startVoice (std::move (voice));
    playingFilePath_ = file.getFullPathName();
    showAsPlaying (index, std::nullopt);
}

void SampleBrowserPage::endPreview()
{
    if (previewVoice_ == nullptr)
        return;

    if (playback_.playing && ! playback_.durationSeconds)
    {
        playback_.progress = previewVoice_->getProgress();
        fadeOutPlayingTile();
    }

    std::exchange (previewVoice_, nullptr)->stopRequested = true;
    playingFilePath_.clear();
}

void SampleBrowserPage::stopPreview()
{
    endPreview();
    playback_ = {};
    synchronizeTilePlaybackStates();
}

void SampleBrowserPage::previewLoopChanged()
{
    if (previewVoice_ != nullptr)
        previewVoice_->looping = previewLoopToggle_.getToggleState();
}

//==============================================================================
void SampleBrowserPage::showAsPlaying (int index, std::optional<double> durationSeconds)
{
    if (playback_.playing && playback_.playingIndex != index)
        fadeOutPlayingTile();

    playback_.fading = playback_.fading && playback_.fadingIndex != index;
    playback_.playing = true;
    playback_.playingIndex = index;
    playback_.progress = 0.0f;
    playback_.startSeconds = nowInSeconds();
    playback_.durationSeconds = durationSeconds;
}

void SampleBrowserPage::fadeOutPlayingTile()
{
    playback_.fading = true;
    playback_.fadingIndex = std::exchange (playback_.playingIndex, -1);
    playback_.fadeStartPosition = std::exchange (playback_.progress, 0.0f);
    playback_.fadeLevel = 1.0f;
    playback_.playing = false;
}

void SampleBrowserPage::timerCallback()
{
    if (samplesInUseCheck_.isDue() && ! fileWorker_.isBusy())
        checkSamplesInUse();

    if (playback_.fading)
    {
        playback_.fadeLevel -= fadePerTick;
        playback_.fading = playback_.fadeLevel > faintestFade;
    }

    removeFinishedVoices();

    if (playback_.playing && playback_.durationSeconds)
    {
        const auto elapsed = nowInSeconds() - playback_.startSeconds;
        const auto isOver = elapsed >= *playback_.durationSeconds;
        playback_.progress = isOver ? 1.0f : (float) (elapsed / *playback_.durationSeconds);

        if (isOver)
            fadeOutPlayingTile();
    }

    // A preview that outlasts the pads played over it gets its tile back.
    if (previewVoice_ != nullptr && ! playback_.playing)
        showAsPlaying (indexOfFile (playingFilePath_), std::nullopt);

    if (previewVoice_ != nullptr && ! playback_.durationSeconds)
        playback_.progress = previewVoice_->getProgress();

    synchronizeTilePlaybackStates();
}

void SampleBrowserPage::synchronizeTilePlaybackStates()
{
    for (auto* tile : tiles_)
        showPlaybackState (*tile);
}

void SampleBrowserPage::sampleLoaded (const juce::File& file)
{
    restoreEditInCache (file);

    if (isPlayedBySequencer (file))
        pushSequencerPattern();
}

void SampleBrowserPage::dawSyncChanged()
{
    hostTempoSubscription_.clear();
    auto* bus = AppAccess::bus();

    if (bus == nullptr || ! dawSyncToggle_.getToggleState())
        return;

    hostTempoSubscription_.add (*bus, "host.tempo", [this] (const juce::var& payload)
                                {
                                    if (const double bpm = payload; bpm > 0.0)
                                        setDetectedBPM (bpm);
                                });
    bus->publish ("host.tempo.request", {});
}

} // namespace kv5
