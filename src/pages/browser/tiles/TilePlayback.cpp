#include "pages/browser/tiles/TilePlayback.h"
#include "pages/browser/tiles/SampleTile.h"

namespace kv5
{

static constexpr float fadePerTick = 0.08f, faintestFade = 0.01f;

static double nowInSeconds()
{
    return juce::Time::getMillisecondCounterHiRes() / 1000.0;
}

void TilePlayback::startPreview (const juce::File& sample, int index, std::shared_ptr<OneShot> newVoice)
{
    previewedSample = sample;
    voice = std::move (newVoice);
    showAsPlaying (index, std::nullopt);
}

void TilePlayback::endPreview()
{
    if (voice == nullptr)
        return;

    if (playing && ! durationSeconds)
    {
        progress = voice->getProgress();
        fadeOutPlayingTile();
    }

    std::exchange (voice, nullptr)->stopRequested = true;
    previewedSample = juce::File();
}

bool TilePlayback::isLooping (const juce::File& sample) const
{
    return voice != nullptr && voice->looping && ! voice->finished && previewedSample == sample;
}

void TilePlayback::setLooping (bool shouldLoop)
{
    if (voice != nullptr)
        voice->looping = shouldLoop;
}

//==============================================================================
void TilePlayback::showAsPlaying (int index, std::optional<double> duration)
{
    if (playing && playingIndex != index)
        fadeOutPlayingTile();

    fading = fading && fadingIndex != index;
    playing = true;
    playingIndex = index;
    progress = 0.0f;
    startSeconds = nowInSeconds();
    durationSeconds = duration;
}

void TilePlayback::fadeOutPlayingTile()
{
    fading = true;
    fadingIndex = std::exchange (playingIndex, -1);
    fadeStartPosition = std::exchange (progress, 0.0f);
    fadeLevel = 1.0f;
    playing = false;
}

void TilePlayback::advance (const std::function<int (const juce::File&)>& indexOfSample)
{
    if (fading)
    {
        fadeLevel -= fadePerTick;
        fading = fadeLevel > faintestFade;
    }

    if (playing && durationSeconds)
    {
        const auto elapsed = nowInSeconds() - startSeconds;
        const auto isOver = elapsed >= *durationSeconds;
        progress = isOver ? 1.0f : (float) (elapsed / *durationSeconds);

        if (isOver)
            fadeOutPlayingTile();
    }

    if (voice != nullptr && voice->finished)
        endPreview();

    if (voice != nullptr && ! playing)
        showAsPlaying (indexOfSample (previewedSample), std::nullopt);

    if (voice != nullptr && ! durationSeconds)
        progress = voice->getProgress();
}

void TilePlayback::showOn (SampleTile& tile) const
{
    const auto isPlaying = playing && playingIndex == tile.index_;
    const auto isFading = fading && fadingIndex == tile.index_;
    const auto restingPosition = isFading ? fadeStartPosition : 0.0f;

    tile.setPlaybackState (isPlaying, isPlaying ? progress : restingPosition, isFading, isFading ? fadeLevel : 0.0f);
}

} // namespace kv5
