#include "audio/MidiMappingService.h"
#include "core/TaggedLog.h"
#include "core/Text.h"

namespace kv5
{

static constexpr float keyboardVelocity = 0.8f;
static constexpr int midiInputPollMs = 300; // shorter than it takes to plug a keyboard out and in

static constexpr TaggedLog logLine { "[MidiMappingService] " };

void midiFileLog (const juce::String& message)
{
    constexpr int maxLines = 501;
    static std::atomic<juce::int64> numCalls { 0 };

    if (numCalls++ >= maxLines)
        return;

    // The folder is not created here, so a missing one switches the trace off.
    juce::File::getSpecialLocation (juce::File::userHomeDirectory)
        .getChildFile ("Library/Logs/Korvane/midi_debug.log")
        .appendText (juce::Time::getCurrentTime().toString (true, true) + " " + message + "\n");
}

//==============================================================================
MidiMappingService::MidiMappingService() = default;

MidiMappingService::MidiMappingService (EventBus& bus) : busPtr_ (&bus)
{
    logLine ("Constructed (with EventBus ref)");
}

MidiMappingService::~MidiMappingService()
{
    detach();
    logLine ("Destroyed");
}

void MidiMappingService::initialise()
{
    logLine ("=== initialise START ===");
    midiFileLog ("[initialise] busPtr_=" + juce::String (busPtr_ != nullptr ? "SET" : "NULL")
                 + " &getBus()=" + juce::String ((juce::int64) reinterpret_cast<juce::pointer_sized_int> (&getBus())));

    pageSubscription = getBus().subscribe ("browser.page.changed", [this] (const juce::var& paths) { mapChangedPage (paths); });
    logLine ("=== initialise END ===");
}

void MidiMappingService::shutdown()
{
    logLine ("shutdown");
    detach();
}

/** Leaves nobody with a way to call this object. */
void MidiMappingService::detach()
{
    shuttingDown = true;
    midiLearnMode = false;
    stopTimer (transportTimer);
    disconnectFromDeviceManager();

    if (pageSubscription != 0)
        getBus().unsubscribe ("browser.page.changed", std::exchange (pageSubscription, 0));

    if (sampleCache != nullptr)
        std::exchange (sampleCache, nullptr)->removeListener (this);
}

void MidiMappingService::publishLater (const std::string& topic, const juce::var& payload)
{
    callAsyncWhileAlive (alive,
                         [this, topic, payload]
                         {
                             if (! shuttingDown)
                                 getBus().publish (topic, payload);
                         });
}

//==============================================================================
void MidiMappingService::connectToDeviceManager (juce::AudioDeviceManager* manager)
{
    if (manager == nullptr)
        return;

    disconnectFromDeviceManager();
    deviceManager = manager;

    knownInputs.clear();
    followMidiInputs();
    midiFileLog ("[connectToDeviceManager] MIDI inputs available: " + juce::String (knownInputs.size()));

    manager->addMidiInputDeviceCallback ({}, this); // no identifier: once for all enabled inputs, also later ones
    startTimer (midiInputTimer, midiInputPollMs);
    player.setSource (this);
    manager->addAudioCallback (&player);

    midiFileLog (utf8 ("[connectToDeviceManager] Connected to AudioDeviceManager — ") + juce::String (knownInputs.size())
                 + " MIDI devices, audio output bridged");
    logLine ("Connected to AudioDeviceManager for MIDI input + audio output");
}

void MidiMappingService::disconnectFromDeviceManager()
{
    if (deviceManager == nullptr)
        return;

    stopTimer (midiInputTimer);
    deviceManager->removeAudioCallback (&player);
    player.setSource (nullptr);
    deviceManager->removeMidiInputDeviceCallback ({}, this);
    deviceManager = nullptr;
    logLine ("Disconnected from AudioDeviceManager");
}

/** Takes up keyboards that are plugged in. The manager keeps the input of one that was pulled out as enabled, and on Linux it stays
    silent ever after.
*/
void MidiMappingService::followMidiInputs()
{
    const auto inputs = juce::MidiInput::getAvailableDevices();
    const auto previousInputs = std::exchange (knownInputs, inputs);

    for (const auto& input : previousInputs)
    {
        if (inputs.contains (input))
            continue;

        if (! deviceManager->isMidiInputDeviceEnabled (input.identifier))
        {
            disabledInputs.add (input.name);
            continue;
        }

        logLine ("MIDI input lost: " + input.name);
        deviceManager->setMidiInputDeviceEnabled (input.identifier, false);

        // Nobody can let go of its keys any more.
        for (int note = 0; note < numNotes; ++note)
            handleNoteOff (0, note);
    }

    for (const auto& input : inputs)
    {
        if (previousInputs.contains (input))
            continue;

        if (const auto disabled = disabledInputs.indexOf (input.name); disabled >= 0)
        {
            disabledInputs.remove (disabled);
            continue;
        }

        logLine ("MIDI input found: " + input.name);
        deviceManager->setMidiInputDeviceEnabled (input.identifier, true);
    }
}

void MidiMappingService::timerCallback (int timer)
{
    if (timer == transportTimer)
        lookForTransportEnd();
    else
        followMidiInputs();
}

void MidiMappingService::setMidiChannelFilter (int channel)
{
    channelFilter = juce::jlimit (0, 16, channel);
    logLine ("Channel filter set to: " + (channelFilter > 0 ? juce::String (channelFilter) : juce::String ("ALL")));
}

void MidiMappingService::handleIncomingMidiMessage (juce::MidiInput*, const juce::MidiMessage& message)
{
    const int channel = channelFilter;

    if (shuttingDown || (channel > 0 && message.getChannel() != channel))
        return;

    if (message.isNoteOn())
        handleNoteOn (message.getChannel(), message.getNoteNumber(), message.getFloatVelocity());
    else if (message.isNoteOff())
        handleNoteOff (message.getChannel(), message.getNoteNumber());
}

//==============================================================================
void MidiMappingService::beginMidiLearnForFile (const juce::File& file)
{
    logLine ("beginMidiLearnForFile: " + file.getFileName());
    learnFile = file;
    midiLearnMode = true;
    getBus().publish ("midi.learn.waiting", file.getFileName());
}

void MidiMappingService::beginMidiLearnForSMode()
{
    logLine ("beginMidiLearnForSMode");
    learnFile = juce::File();
    learnsForSMode = true;
    midiLearnMode = true;
    getBus().publish ("smode.midi.learn.waiting", {});
}

void MidiMappingService::beginMidiLearn (int tileIndex)
{
    logLine ("beginMidiLearn tile=" + juce::String (tileIndex));
    learnFile = juce::File();
    midiLearnMode = true;
}

void MidiMappingService::endMidiLearn()
{
    logLine ("endMidiLearn");
    midiLearnMode = false;
    learnsForSMode = false;
    learnFile = juce::File();
}

void MidiMappingService::learnNote (int note)
{
    if (shuttingDown)
        return;

    const auto noteName = noteNumberToName (note);
    const auto noteText = juce::String (note) + " (" + noteName + ")";

    if (learnsForSMode)
    {
        logLine ("S-Mode MIDI learn: note " + noteText);
        getBus().publish ("smode.midi.learn.assigned", makePayload ({ { "noteNumber", note }, { "noteName", noteName } }));
    }
    else if (const auto file = learnFile; file.existsAsFile())
    {
        lockSampleToNote (note, file);
        logLine ("MIDI learn locked: " + file.getFileName() + " -> note " + noteText);

        const auto path = file.getFullPathName();
        getBus().publish ("midi.learn.locked",
                          makePayload ({ { "noteNumber", note }, { "noteName", noteName }, { "file", path }, { "filePath", path } }));
    }

    endMidiLearn();
}

//==============================================================================
juce::String MidiMappingService::noteNumberToName (int note)
{
    constexpr int octaveOfNote60 = 3;
    return juce::MidiMessage::getMidiNoteName (note, true, true, octaveOfNote60);
}

int MidiMappingService::keyToMidiNote (const juce::KeyPress& key)
{
    static const juce::String keysFromNote48 ("ZSXDCVGBHNJM" "Q2W3ER5T6Y7U");
    const auto position = key.isValid() ? keysFromNote48.indexOfChar ((juce::juce_wchar) key.getKeyCode()) : -1;
    return position >= 0 ? 48 + position : -1;
}

bool MidiMappingService::handleKeyPress (const juce::KeyPress& key)
{
    const auto note = computerKeyboardMidiEnabled ? keyToMidiNote (key) : -1;

    if (note < 0)
        return false;

    if (heldKeyboardNotes.insert (note).second)
        handleNoteOn (0, note, keyboardVelocity);

    return true;
}

bool MidiMappingService::handleKeyRelease (const juce::KeyPress& key)
{
    const auto note = keyToMidiNote (key);

    // A note that began before the keys were switched off ends all the same.
    if (note < 0 || (heldKeyboardNotes.erase (note) == 0 && ! computerKeyboardMidiEnabled))
        return false;

    handleNoteOff (0, note);
    return true;
}

} // namespace kv5
