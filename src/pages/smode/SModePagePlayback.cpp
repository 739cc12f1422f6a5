#include "pages/smode/SModePage.h"

#include "audio/MidiMappingService.h"
#include "core/Text.h"
#include "pages/smode/SegmentAudio.h"

namespace kv5
{
namespace
{
    constexpr int midiChannel = 1;
    constexpr float keyVelocity = 0.8f;

    /** X11 reports letters in lower case. */
    int noteOfKey (int keyCode)
    {
        const auto isLowerCase = 'a' <= keyCode && keyCode <= 'z';
        return MidiMappingService::keyToMidiNote (juce::KeyPress (isLowerCase ? keyCode - 'a' + 'A' : keyCode));
    }

    int keyOfNote (int note)
    {
        for (int keyCode = '0'; keyCode <= 'Z'; ++keyCode)
            if (noteOfKey (keyCode) == note)
                return keyCode;

        return 0;
    }
} // namespace

bool SModePage::keyPressed (const juce::KeyPress& key, juce::Component*)
{
    using Keys = juce::ModifierKeys;
    const auto is = [&key] (int keyCode, int modifiers) { return key == juce::KeyPress (keyCode, modifiers, 0); };

    if (is (juce::KeyPress::spaceKey, Keys::shiftModifier))
    {
        togglePlayAll();
    }
    else if (is (juce::KeyPress::spaceKey, Keys::noModifiers))
    {
        if (service != nullptr)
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
    auto* sampler = midi();
    const auto note = noteOfKey (key.getKeyCode());

    if (sampler == nullptr || note < 0 || ! sampler->computerKeyboardMidiEnabled)
        return false;

    if (heldKeys.press (keyOfNote (note)))
        sampler->handleNoteOn (midiChannel, note, keyVelocity);

    return true;
}

void SModePage::releaseKey (int keyCode)
{
    if (auto* sampler = midi())
        sampler->handleNoteOff (midiChannel, noteOfKey (keyCode));
}

bool SModePage::keyStateChanged (bool, juce::Component*)
{
    const auto* sampler = midi();
    return sampler != nullptr && sampler->computerKeyboardMidiEnabled && heldKeys.update();
}

//==============================================================================
void SModePage::clickPlay (int stemIndex, int segmentIndex)
{
    auto* sampler = midi();

    if (service == nullptr || sampler == nullptr)
        return;

    stopAllVoices();

    if (transportRunning)
    {
        logLine ("Click-play: interrupting transport");
        stopTransport();
    }

    if (const auto* segment = model()->getSegment (stemIndex, segmentIndex); segment != nullptr && segment->midiNote >= 0)
    {
        if (sampler->sampleGate)
            sampler->handleNoteOff (midiChannel, segment->midiNote);

        sampler->handleNoteOn (midiChannel, segment->midiNote, 1.0f);
        return;
    }

    const auto loops = loopToggle.getToggleState();

    for (int i = 0; i < numStems(); ++i)
        if ((linkAll || i == stemIndex) && ! model()->getStem (i)->muted)
            playSegment (i, segmentIndex, loops, loops);

    logLine ("Click-play: " + smode::describeSegment (stemIndex, segmentIndex) + " gate=" + yesOrNo (sampler->sampleGate));
}

/** False when there is nothing to hear. */
bool SModePage::playSegment (int stemIndex, int segmentIndex, bool loops, bool animationLoops)
{
    const auto audio = smode::copySegment (*model(), stemIndex, segmentIndex);
    const auto sampleRate = smode::sampleRateOf (*model());

    if (audio == nullptr || midi() == nullptr)
        return false;

    midi()->playBufferDirect (audio, sampleRate, 1.0f, loops);

    if (auto* lane = stemLane (stemIndex))
        lane->startSegmentAnimation (segmentIndex, audio->getNumSamples() / sampleRate, animationLoops);

    if (animationLoops)
        loopingAnimations.emplace_back (stemIndex, segmentIndex);

    return true;
}

void SModePage::toggleLoop (int stemIndex, int segmentIndex)
{
    const auto wasLooping = loopActive && loopStem == stemIndex && loopSegment == segmentIndex;
    stopLoop();

    if (wasLooping)
        return;

    loopActive = true;
    loopStem = stemIndex;
    loopSegment = segmentIndex;
    playLoopedSegment (stemIndex, segmentIndex);
    logLine ("Loop START " + smode::describeSegment (stemIndex, segmentIndex));
}

void SModePage::playLoopedSegment (int stemIndex, int segmentIndex)
{
    if (! loopActive || service == nullptr)
        return;

    stopAllVoices();

    if (! playSegment (stemIndex, segmentIndex, true, false))
        stopLoop();
}

void SModePage::stopLoop()
{
    loopActive = false;
    loopStem = loopSegment = -1;
    stopAllVoices();
    logLine ("Loop STOP");
}

void SModePage::stopAllVoices()
{
    if (auto* sampler = midi())
        sampler->stopAllVoices();

    stopLoopingAnimations();
}

/** Nothing else would end them. */
void SModePage::stopLoopingAnimations()
{
    for (const auto& [stemIndex, segmentIndex] : std::exchange (loopingAnimations, {}))
        if (auto* lane = stemLane (stemIndex))
            lane->stopSegmentAnimation (segmentIndex);
}

//==============================================================================
void SModePage::subscribeToSampler()
{
    const auto laneNamedIn = [this] (const juce::var& notice) { return stemLane (notice.getProperty ("stemIndex", -1)); };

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

} // namespace kv5
