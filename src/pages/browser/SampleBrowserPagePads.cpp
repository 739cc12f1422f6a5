#include "core/TaggedLog.h"
#include "audio/MidiMappingService.h"
#include "pages/browser/SampleTile.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };

void SampleBrowserPage::flipSamplerMode (std::atomic<bool> MidiMappingService::*mode)
{
    if (midiService_ != nullptr)
        midiService_->*mode = ! (midiService_->*mode);

    showSamplerModes();
}

/** S-Mode switches the same sampler. */
void SampleBrowserPage::showSamplerModes()
{
    if (midiService_ == nullptr)
        return;

    polyButton_.setButtonText (midiService_->mono ? "MONO" : "POLY");
    sampleTriggerButton_.setButtonText (midiService_->sampleGate ? "S:GAT" : "S:1SH");
    loopTriggerButton_.setButtonText (midiService_->loopGate ? "L:GAT" : "L:1SH");
}

void SampleBrowserPage::togglePolyphony()
{
    flipSamplerMode (&MidiMappingService::mono);
}

void SampleBrowserPage::toggleSampleTrigger()
{
    flipSamplerMode (&MidiMappingService::sampleGate);
}

void SampleBrowserPage::toggleLoopTrigger()
{
    flipSamplerMode (&MidiMappingService::loopGate);

    // No note-off ends a loop any more, so one that is held now would never end.
    if (midiService_ != nullptr && ! midiService_->loopGate)
        midiService_->stopLoopingNotes();
}

//==============================================================================
const SampleBrowserPage::Tile* SampleBrowserPage::findTileOfPad (const juce::var& payload) const
{
    const int pad = payload.getProperty ("padIndex", -1);
    const auto* tile = tiles_[pad];
    const auto note = MidiMappingService::firstBrowserNote + pad;

    // A locked note plays its own sample, whichever tile lies in its place.
    if (tile != nullptr && midiService_ != nullptr && midiService_->isNoteLocked (note))
        return findTileForIndex (indexOfFile (midiService_->getLockedFile (note)));

    return tile;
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
bool SampleBrowserPage::playKey (const juce::KeyPress& key)
{
    // The sampler knows its letters as capitals; X11 reports them as they are typed.
    const juce::KeyPress plainKey ((int) juce::CharacterFunctions::toUpperCase ((juce::juce_wchar) key.getKeyCode()));

    if (midiService_ == nullptr || ! midiService_->handleKeyPress (plainKey))
        return false;

    heldKeys_.press (plainKey.getKeyCode());
    return true;
}

void SampleBrowserPage::releaseKey (int keyCode)
{
    midiService_->handleKeyRelease (juce::KeyPress (keyCode));
}

bool SampleBrowserPage::keyStateChanged (bool)
{
    heldKeys_.update();
    return false;
}

void SampleBrowserPage::focusLost (FocusChangeType)
{
    heldKeys_.releaseAll();
}

void SampleBrowserPage::focusOfChildComponentChanged (FocusChangeType)
{
    if (! hasKeyboardFocus (true))
        heldKeys_.releaseAll();
}

//==============================================================================
void SampleBrowserPage::beginMidiLearn (const juce::File& sample)
{
    if (midiService_ == nullptr)
        return;

    midiService_->beginMidiLearnForFile (sample);
    showMidiLearnOverlay (sample.getFileNameWithoutExtension());
}

void SampleBrowserPage::cancelMidiLearn()
{
    if (midiService_ != nullptr)
        midiService_->endMidiLearn();

    hideMidiLearnOverlay();
}

void SampleBrowserPage::unlockMidiKey (const juce::File& sample)
{
    if (midiService_ == nullptr)
        return;

    if (const auto note = midiService_->getLockedNoteForFile (sample); note >= 0)
    {
        midiService_->unlockNote (note);
        midiService_->autoMapBrowserPage (getVisibleSampleFiles()); // the sample gets its pad back, and the note its tile
    }

    repaint();
}

void SampleBrowserPage::showMidiLearnOverlay (const juce::String& sampleName)
{
    logLine ("showMidiLearnOverlay: " + sampleName);
    midiLearnOverlay_.setText ("Press any MIDI key to assign: \"" + sampleName + "\"", juce::dontSendNotification);
    midiLearnOverlay_.setInterceptsMouseClicks (false, false); // it is cancelled from the menu of a tile, which it may cover
    midiLearnOverlay_.setVisible (true);
    midiLearnOverlay_.toFront (false);
    midiLearnOverlayVisible_ = true;
    resized();
}

void SampleBrowserPage::hideMidiLearnOverlay()
{
    logLine ("hideMidiLearnOverlay");
    midiLearnOverlayVisible_ = false;
    midiLearnOverlay_.setVisible (false);
}

} // namespace kv5
