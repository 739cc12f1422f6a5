#include "pages/smode/SModePage.h"

#include "audio/MidiMappingService.h"
#include "core/Text.h"
#include "pages/smode/SModeColours.h"
#include "pages/smode/SegmentAudio.h"

namespace kv5
{
namespace
{
    constexpr int midiChannel = 1;
    constexpr float keyVelocity = 0.8f;
    constexpr int playheadHz = 30;

    /** How far from the end the last tick may have left the playhead when the song ran out. */
    constexpr double endMarginSeconds = 0.1;

    int noteOfKey (int keyCode)
    {
        return MidiMappingService::keyToMidiNote (juce::KeyPress (keyCode));
    }

    double songSeconds (const SModeSegmentModel& model)
    {
        int numFrames = 0;

        for (const auto& stem : model.stems)
            numFrames = std::max (numFrames, stem.audio->getNumSamples());

        return numFrames / smode::sampleRateOf (model);
    }
} // namespace

bool SModePage::keyPressed (const juce::KeyPress& key, juce::Component*)
{
    using Keys = juce::ModifierKeys;
    const auto is = [&key] (int keyCode, int modifiers) { return key == juce::KeyPress (keyCode, modifiers, 0); };

    if (is (juce::KeyPress::spaceKey, Keys::shiftModifier))
    {
        lanePlayback.togglePlayAll();
    }
    else if (is (juce::KeyPress::spaceKey, Keys::noModifiers))
    {
        if (model != nullptr)
            stopLoop();

        toggleTransport();
    }
    else if (is ('Z', Keys::commandModifier | Keys::shiftModifier) || is ('Y', Keys::commandModifier))
    {
        redoButton.triggerClick();
    }
    else if (is ('Z', Keys::commandModifier))
    {
        undoButton.triggerClick();
    }
    else
    {
        return ! key.getModifiers().isCommandDown() && ! key.getModifiers().isCtrlDown() && playKey (key);
    }

    return true;
}

bool SModePage::playKey (const juce::KeyPress& key)
{
    auto* sampler = smode::findSampler();
    const auto keyCode = (int) juce::CharacterFunctions::toUpperCase ((juce::juce_wchar) key.getKeyCode()); // X11 reports letters in lower case
    const auto note = noteOfKey (keyCode);

    if (sampler == nullptr || note < 0 || ! sampler->computerKeyboardMidiEnabled)
        return false;

    if (heldKeys.press (keyCode))
        sampler->handleNoteOn (midiChannel, note, keyVelocity);

    return true;
}

void SModePage::releaseKey (int keyCode)
{
    if (auto* sampler = smode::findSampler())
        sampler->handleNoteOff (midiChannel, noteOfKey (keyCode));
}

bool SModePage::keyStateChanged (bool, juce::Component*)
{
    const auto* sampler = smode::findSampler();
    return sampler != nullptr && sampler->computerKeyboardMidiEnabled && heldKeys.update();
}

/** Also for the page's own focus. What is let go in another window isn't heard here. */
void SModePage::focusOfChildComponentChanged (FocusChangeType)
{
    if (! hasKeyboardFocus (true))
        heldKeys.releaseAll();
}

//==============================================================================
void SModePage::clickPlay (int stemIndex, int segmentIndex)
{
    segmentPlayer.stopAllVoices();

    if (transportRunning)
    {
        logLine ("Click-play: interrupting transport");
        stopTransport();
    }

    segmentPlayer.clickPlay (*model, stemIndex, segmentIndex, allOrOnly (stemIndex), loopToggle.getToggleState());
}

void SModePage::playLoopedSegment (int stemIndex, int segmentIndex)
{
    if (model != nullptr)
        segmentPlayer.playLoopedSegment (*model, stemIndex, segmentIndex);
}

void SModePage::silenceEverything()
{
    if (transportRunning)
        stopTransport();

    stopLoop();
}

void SModePage::subscribeToSampler()
{
    const auto laneNamedIn = [this] (const juce::var& notice) { return stemLanes.find (notice.getProperty ("stemIndex", -1)); };

    samplerSubscriptions.clear();
    samplerSubscriptions.add (bus, "smode.segment.triggered", [laneNamedIn] (const juce::var& notice)
                              {
                                  if (auto* lane = laneNamedIn (notice))
                                      lane->startSegmentAnimation (notice["segmentIndex"], notice["duration"], false);
                              });
    samplerSubscriptions.add (bus, "smode.segment.stopped", [laneNamedIn] (const juce::var& notice)
                              {
                                  if (auto* lane = laneNamedIn (notice))
                                      lane->stopSegmentAnimation (notice["segmentIndex"]);
                              });
    samplerSubscriptions.add (bus, "smode.transport.stopped", [this] (const juce::var&) { stopTransport(); });
}

//==============================================================================
void SModePage::toggleTransport()
{
    if (model == nullptr)
        return;

    if (transportRunning)
        return stopTransport();

    if (stemLanes.getPlayhead() > songSeconds (*model) - endMarginSeconds)
        stemLanes.movePlayhead (0.0);

    startTransport (stemLanes.getPlayhead());
}

void SModePage::startTransport (double startSeconds)
{
    auto* sampler = smode::findSampler();

    if (sampler == nullptr)
        return;

    sampler->startSModeTransport (startSeconds);
    transportRunning = true;
    setLook (playButton, utf8 ("■"), smode::colours::stop);
    startTimerHz (playheadHz);
    logLine ("Transport START at " + juce::String (startSeconds, 2) + "s");
}

void SModePage::stopTransport()
{
    if (auto* sampler = smode::findSampler())
        sampler->stopSModeTransport();

    transportRunning = false;
    setLook (playButton, utf8 ("▶"), smode::colours::go);
    stopTimer();
    stemLanes.movePlayhead (stemLanes.getPlayhead());
    logLine ("Transport STOP");
}

void SModePage::timerCallback()
{
    const auto* sampler = smode::findSampler();

    if (! transportRunning || sampler == nullptr)
        return;

    if (sampler->isSModeTransportRunning())
        stemLanes.movePlayhead (sampler->getSModeTransportPositionSeconds());
    else
        stopTransport();
}

void SModePage::mouseDown (const juce::MouseEvent& event)
{
    if (! stemLanes.isOnRuler (event.getPosition()))
        return;

    stemLanes.scrubTo (event.x);

    if (transportRunning)
        startTransport (stemLanes.getPlayhead());
}

void SModePage::mouseDrag (const juce::MouseEvent& event)
{
    if (! stemLanes.isOnRuler (event.getPosition()) && ! stemLanes.isOnRuler (event.getMouseDownPosition()))
        return;

    stemLanes.scrubTo (event.x);

    if (auto* sampler = smode::findSampler(); sampler != nullptr && transportRunning)
        sampler->startSModeTransport (stemLanes.getPlayhead());
}

} // namespace kv5
