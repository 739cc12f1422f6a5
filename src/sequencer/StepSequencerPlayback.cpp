#include "sequencer/StepSequencerComponent.h"

namespace kv5
{
namespace
{
    constexpr int ownClockStartHz = 60, ownClockHz = 120, idleHz = 15;
    constexpr float highlightFadePerTick = 0.06f;
} // namespace

bool StepSequencerComponent::handleKeyPress (const juce::KeyPress& key)
{
    if (key != juce::KeyPress::spaceKey)
        return false;

    if (isPlaying())
        stopPlayback();
    else
        startPlayback();

    return true;
}

void StepSequencerComponent::startPlayback()
{
    preloadSamples();

    if (hasEngineControl())
    {
        logLine ("Starting AUDIO ENGINE playback");
        onPatternChanged();
        onStartPlayback();
        startTimerHz (engineTimerHz);
    }
    else
    {
        logLine ("Starting LEGACY Timer playback");
        startTimerHz (ownClockStartHz);
    }

    stepIntervalMs_ = grid_.getMillisecondsAfter (0);
    lastStepTimeMs_ = getClockMs();
    movePlayhead ({ true, 0, 0.0 });
}

void StepSequencerComponent::stopPlayback()
{
    if (hasEngineControl())
    {
        logLine ("Stopping AUDIO ENGINE playback");
        onStopPlayback();
    }

    startTimerHz (engineTimerHz);
    movePlayhead ({ false, getCurrentStep(), 0.0 });
}

void StepSequencerComponent::preloadSamples()
{
    juce::Array<juce::File> files;

    for (const auto& row : grid_.rows)
        if (row.file.existsAsFile())
            files.addIfNotAlreadyThere (row.file);

    if (onPreloadSamples && ! files.isEmpty())
    {
        logLine ("Preloading " + juce::String (files.size()) + " samples before playback");
        onPreloadSamples (files);
    }
}

//==============================================================================
void StepSequencerComponent::timerCallback()
{
    if (hasEngineClock())
    {
        movePlayhead (onGetIsPlaying() ? Playhead { true, onGetPlaybackStep(), onGetPlaybackPhase() } : Playhead { false, getCurrentStep(), 0.0 });
    }
    else
    {
        if (isPlaying())
            advanceOwnClock();

        startTimerHz (isPlaying() ? ownClockHz : idleHz);
    }

    fadeHighlights();
}

void StepSequencerComponent::advanceOwnClock()
{
    const auto nowMs = getClockMs();
    auto step = getCurrentStep();

    for (int numPlayed = 0; nowMs - lastStepTimeMs_ >= stepIntervalMs_; ++numPlayed)
    {
        // After the machine has slept, one pass is enough to catch up.
        if (numPlayed == getNumSteps())
        {
            lastStepTimeMs_ = nowMs;
            break;
        }

        step = (step + 1) % getNumSteps();
        playStep (step);
        lastStepTimeMs_ += stepIntervalMs_;
        stepIntervalMs_ = grid_.getMillisecondsAfter (step);
    }

    movePlayhead ({ true, step, (nowMs - lastStepTimeMs_) / stepIntervalMs_ });
}

void StepSequencerComponent::playStep (int step)
{
    const auto isSoloing = hasAnySoloed();

    for (int row = 0; row < getNumRows() && onPlayRowSample; ++row)
    {
        if (! getCell (row, step) || (isSoloing && ! isRowSoloed (row)) || ! samples_.exists (grid_[row].file))
            continue;

        logLine ("Trigger row " + juce::String (row) + " step " + juce::String (step) + " volume: " + juce::String (getRowVolume (row), 2));

        // A roll lasts one step of the grid that it was made in.
        const int sourceStepCount = getStepData (row, step).sourceStepCount;
        const auto spanMs = sourceStepCount != 0 ? (double) stepIntervalMs_ * getNumSteps() / sourceStepCount : stepIntervalMs_;

        // The clock itself swings.
        for (const auto& hit : grid_[row].getHits (step, 0.0))
        {
            const auto playHit = [editor = SafePointer (this), row, file = getFileForRow (row), gain = getRowVolume (row) * hit.gain]
            {
                if (editor != nullptr)
                    juce::NullCheckedInvocation::invoke (editor->onPlayRowSample, row, file, gain, centrePan);
            };

            if (const auto delayMs = (int) (hit.position * spanMs); delayMs > 0)
                callAfterDelay (delayMs, playHit);
            else
                playHit();
        }
    }
}

void StepSequencerComponent::movePlayhead (Playhead playhead)
{
    const auto repaintPlayhead = [this]
    {
        if (playhead_.isPlaying_ && playhead_.currentStep_ >= 0)
            repaint (getGeometry().columnBounds (playhead_.currentStep_));
    };

    repaintPlayhead();
    playhead_ = playhead;
    playhead_.playheadFraction_ = juce::jlimit (0.0, 1.0, playhead.playheadFraction_);
    repaintPlayhead();
}

void StepSequencerComponent::fadeHighlights()
{
    for (int row = 0; row < getNumRows(); ++row)
    {
        if (auto& level = grid_[row].highlight; level > 0.0f)
        {
            level = std::max (level - highlightFadePerTick, 0.0f);
            repaint (getGeometry().rowBounds (row));
        }
    }
}

} // namespace kv5
