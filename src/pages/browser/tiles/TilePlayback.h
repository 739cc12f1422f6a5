#pragma once

#include "pages/browser/sound/OneShot.h"

namespace kv5
{

class SampleTile;

/** The preview that sounds after a click, and what the tiles show of it and of the pads: the sample that plays with its
    progress, and the one on which the last sound fades.
*/
struct TilePlayback
{
    void startPreview (const juce::File& sample, int index, std::shared_ptr<OneShot> voice);

    /** Its tile fades. Does nothing when there is none. */
    void endPreview();

    /** True for a preview that goes round until it is ended. */
    bool isLooping (const juce::File& sample) const;
    void setLooping (bool shouldLoop);

    /** With a duration the sample is followed by the clock, without one by the preview's voice. */
    void showAsPlaying (int index, std::optional<double> duration);
    void fadeOutPlayingTile();

    /** Thirty times a second. A preview that outlasts the pads played over it gets its tile back. */
    void advance (const std::function<int (const juce::File&)>& indexOfSample);

    void showOn (SampleTile& tile) const;

    bool playing = false;
    int playingIndex = -1;
    float progress = 0.0f;
    bool fading = false;
    int fadingIndex = -1;
    float fadeStartPosition = 0.0f;
    float fadeLevel = 1.0f;
    double startSeconds = 0.0;
    std::optional<double> durationSeconds;

    juce::File previewedSample; ///< Also a variation.
    std::shared_ptr<OneShot> voice;
};

} // namespace kv5
