#include "pages/browser/SampleBrowserPage.h"
#include "core/TaggedLog.h"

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
    const auto stopsItsLoop = playback_.isLooping (file);
    playback_.endPreview();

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

    const auto voice = makeVoice (source);
    voice->looping = previewLoopToggle_.getToggleState();
    sound_.startVoice (voice);
    playback_.startPreview (file, index, voice);
}

void SampleBrowserPage::stopPreview()
{
    playback_.endPreview();
    playback_ = {};
    synchronizeTilePlaybackStates();
}

//==============================================================================
void SampleBrowserPage::timerCallback()
{
    if (samplesInUseCheck_.isDue() && ! fileWorker_.isBusy())
        checkSamplesInUse();

    // Learning may end without a key for the sample: when its file is gone, or in S-Mode.
    if (midiLearnOverlay_.isVisible() && ! pads_.isLearning())
        hideMidiLearnOverlay();

    playback_.advance ([this] (const juce::File& sample) { return indexOfFile (sample); });
    sound_.removeFinishedVoices();
    synchronizeTilePlaybackStates();
}

void SampleBrowserPage::synchronizeTilePlaybackStates()
{
    for (auto* tile : grid_.getTiles())
        playback_.showOn (*tile);
}

void SampleBrowserPage::sampleLoaded (const juce::File& file)
{
    restoreEditInCache (file);

    if (isPlayedBySequencer (file))
        pushSequencerPattern();
}

} // namespace kv5
