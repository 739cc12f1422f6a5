#include "core/AppAccess.h"
#include "core/TaggedLog.h"
#include "pages/browser/SampleTile.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };
static constexpr TaggedLog logBrowser { "[Browser] " };

static constexpr int timerHz = 30;

bool SampleBrowserPage::ensureAudioReady()
{
    if (! isTimerRunning())
        startTimerHz (timerHz);

    return sound_.connect();
}

bool SampleBrowserPage::canBeHeard()
{
    return ensureAudioReady() && sound_.canBeHeard();
}

void SampleBrowserPage::stopAndReleaseAudioSafely()
{
    sound_.disconnect();
    stopPreview();
}

void SampleBrowserPage::stopBackgroundWork()
{
    logBrowser ("stopBackgroundWork called - ASYNC stopping EQ and audio preview");
    analyser_.stopAnalysis();
    stopTimer();
    sound_.sequencerEngine_.stop();
    stopAndReleaseAudioSafely();
    logBrowser ("stopBackgroundWork returning immediately (cleanup async)");
}

//==============================================================================
std::pair<SamplePreviewCache::SharedBuffer, double> SampleBrowserPage::findDecodedAudio (const juce::File& file)
{
    const auto variation = variations_.findDecodedAudio (file);
    return variation.first != nullptr ? variation : previewCache_->getSharedBuffer (file);
}

std::shared_ptr<OneShot> SampleBrowserPage::makeVoice (const juce::File& file, float gain, float pan, int startDelay)
{
    const auto [buffer, sampleRate] = findDecodedAudio (file);
    const OneShot::Sound sound { buffer, sampleRate, gain, pan, startDelay };

    if (buffer != nullptr)
        return std::make_shared<OneShot> (sound);

    previewCache_->requestPreload ({ file }, true);
    return std::make_shared<OneShot> (std::make_unique<SampleStream> (file, sound_.previewThread_), sound);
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
        playback_.showAsPlaying (index, buffer != nullptr ? buffer->getNumSamples() / sampleRate : 0.0);
        return;
    }

    previewVoice_ = makeVoice (source);
    previewVoice_->looping = previewLoopToggle_.getToggleState();
    sound_.startVoice (previewVoice_);
    playingFilePath_ = file.getFullPathName();
    playback_.showAsPlaying (index, std::nullopt);
}

void SampleBrowserPage::endPreview()
{
    if (previewVoice_ == nullptr)
        return;

    if (playback_.playing && ! playback_.durationSeconds)
    {
        playback_.progress = previewVoice_->getProgress();
        playback_.fadeOutPlayingTile();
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
void SampleBrowserPage::timerCallback()
{
    if (samplesInUseCheck_.isDue() && ! fileWorker_.isBusy())
        checkSamplesInUse();

    // Learning may end without a key for the sample: when its file is gone, or in S-Mode.
    if (midiLearnOverlay_.isVisible() && ! pads_.isLearning())
        hideMidiLearnOverlay();

    playback_.advance();
    sound_.removeFinishedVoices();

    if (previewVoice_ != nullptr && previewVoice_->finished)
        endPreview();

    // A preview that outlasts the pads played over it gets its tile back.
    if (previewVoice_ != nullptr && ! playback_.playing)
        playback_.showAsPlaying (indexOfFile (playingFilePath_), std::nullopt);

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
