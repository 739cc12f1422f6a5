#pragma once

#include "core/Juce.h"

namespace kv5
{

/** What the tiles show of the sound: the sample that plays with its progress, and the one on which the last preview fades. */
struct TilePlayback
{
    static constexpr float fadePerTick = 0.08f, faintestFade = 0.01f;

    /** With a duration the sample is followed by the clock. Without one somebody else writes the progress. */
    void showAsPlaying (int index, std::optional<double> duration)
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

    void fadeOutPlayingTile()
    {
        fading = true;
        fadingIndex = std::exchange (playingIndex, -1);
        fadeStartPosition = std::exchange (progress, 0.0f);
        fadeLevel = 1.0f;
        playing = false;
    }

    /** Thirty times a second. */
    void advance()
    {
        if (fading)
        {
            fadeLevel -= fadePerTick;
            fading = fadeLevel > faintestFade;
        }

        if (! playing || ! durationSeconds)
            return;

        const auto elapsed = nowInSeconds() - startSeconds;
        const auto isOver = elapsed >= *durationSeconds;
        progress = isOver ? 1.0f : (float) (elapsed / *durationSeconds);

        if (isOver)
            fadeOutPlayingTile();
    }

    static double nowInSeconds() { return juce::Time::getMillisecondCounterHiRes() / 1000.0; }

    bool playing = false;
    int playingIndex = -1;
    float progress = 0.0f;
    bool fading = false;
    int fadingIndex = -1;
    float fadeStartPosition = 0.0f;
    float fadeLevel = 1.0f;
    double startSeconds = 0.0;
    std::optional<double> durationSeconds;
};

} // namespace kv5
