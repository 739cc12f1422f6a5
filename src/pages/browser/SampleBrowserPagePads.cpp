#include "pages/browser/SampleBrowserPage.h"
#include "core/TaggedLog.h"
#include "pages/browser/tiles/SampleTile.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };

const SampleBrowserPage::Tile* SampleBrowserPage::findTileOfPad (const juce::var& payload) const
{
    const int pad = payload.getProperty ("padIndex", -1);
    const auto* tile = grid_.getTiles()[pad];
    const auto locked = tile != nullptr ? pads_.getLockedSample (pad) : juce::File();

    return locked != juce::File() ? findTileForIndex (indexOfFile (locked)) : tile;
}

void SampleBrowserPage::handlePadTriggered (const juce::var& payload)
{
    // Out of view the timer stands still, and would leave the tile lit.
    if (const auto* tile = findTileOfPad (payload); tile != nullptr && isTimerRunning())
    {
        playback_.showAsPlaying (tile->index_, (double) payload["duration"]);
        synchronizeTilePlaybackStates();
    }
}

void SampleBrowserPage::handlePadStopped (const juce::var& payload)
{
    if (const auto* tile = findTileOfPad (payload); tile != nullptr && playback_.playing && playback_.playingIndex == tile->index_)
    {
        playback_.fadeOutPlayingTile();
        synchronizeTilePlaybackStates();
    }
}

//==============================================================================
bool SampleBrowserPage::keyStateChanged (bool)
{
    pads_.updateKeys();
    return false;
}

void SampleBrowserPage::focusLost (FocusChangeType)
{
    pads_.releaseKeys();
}

void SampleBrowserPage::focusOfChildComponentChanged (FocusChangeType)
{
    if (! hasKeyboardFocus (true))
        pads_.releaseKeys();
}

//==============================================================================
void SampleBrowserPage::beginMidiLearn (const juce::File& sample)
{
    if (pads_.learn (sample))
        showMidiLearnOverlay (sample.getFileNameWithoutExtension());
}

void SampleBrowserPage::cancelMidiLearn()
{
    pads_.endLearning();
    hideMidiLearnOverlay();
}

void SampleBrowserPage::unlockMidiKey (const juce::File& sample)
{
    if (pads_.unlock (sample))
        pads_.assign (getVisibleSampleFiles());

    repaint();
}

void SampleBrowserPage::showMidiLearnOverlay (const juce::String& sampleName)
{
    logLine ("showMidiLearnOverlay: " + sampleName);
    midiLearnOverlay_.setText ("Press any MIDI key to assign: \"" + sampleName + "\"", juce::dontSendNotification);
    midiLearnOverlay_.setInterceptsMouseClicks (false, false); // it is cancelled from the menu of a tile, which it may cover
    midiLearnOverlay_.setVisible (true);
    midiLearnOverlay_.toFront (false);
    resized();
}

void SampleBrowserPage::hideMidiLearnOverlay()
{
    logLine ("hideMidiLearnOverlay");
    midiLearnOverlay_.setVisible (false);
}

} // namespace kv5
