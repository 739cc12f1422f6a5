#include "sequencer/learn/PatternPreviewDialog.h"

namespace kv5
{

static constexpr int timerIntervalMs = 20;

void PatternPreviewDialog::onPreviewClicked()
{
    logLine ("Preview clicked");

    if (isPlaying_)
        stopPreview();
    else
        startPreview();
}

void PatternPreviewDialog::startPreview()
{
    logLine ("=== START PREVIEW ===");
    logLine ("  BPM: " + juce::String (bpm_, 1));
    logLine ("  Audio duration: " + juce::String (sound_.durationSeconds, 2) + "s");
    logLine ("  Grid size: " + juce::String (grid_.gridSize));

    isPlaying_ = true;
    content_.playStep_ = loopsStarted_ = 0;
    playButton_.setButtonText ("Stop");
    playStartMs_ = getClockMs();
    playLoop();
    startTimer (timerIntervalMs);
    content_.repaint();
}

void PatternPreviewDialog::stopPreview()
{
    logLine ("Preview stopped");
    stopTimer();
    isPlaying_ = false;
    content_.playStep_ = -1;
    juce::NullCheckedInvocation::invoke (onAudioStop_);
    playButton_.setButtonText ("Play Both");
    content_.repaint();
}

void PatternPreviewDialog::playLoop()
{
    juce::NullCheckedInvocation::invoke (onAudioPlay_, gridShiftSeconds_, sound_.durationSeconds);
}

void PatternPreviewDialog::timerCallback()
{
    if (! isPlaying_ || sound_.isEmpty())
        return;

    const auto elapsed = (getClockMs() - playStartMs_) / 1000.0;
    const auto duration = (double) sound_.durationSeconds;

    if (const auto passes = (int) (elapsed / duration); passes > loopsStarted_)
    {
        loopsStarted_ = passes;
        playLoop();
    }

    const auto step = grid_.stepAt ((float) std::fmod (elapsed, duration));

    if (std::exchange (content_.playStep_, step) == step)
        return;

    for (const auto& row : grid_.rows)
        if (row.isOn (step))
            juce::NullCheckedInvocation::invoke (onMidiPreview_, row.category, step);

    content_.repaint();
}

} // namespace kv5
