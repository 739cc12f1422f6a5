#include "audio/AudioDeviceService.h"
#include "core/TaggedLog.h"

namespace kv5
{

static constexpr int numOutputChannels = 2;
static constexpr int maxReconnectAttempts = 3;
static constexpr int checkIntervalMs = 1000;
static constexpr int patientIntervalMs = 3000; // an attempt holds the message thread for up to a tenth of a second

static constexpr TaggedLog logLine { "[AudioService] " };

static constexpr TaggedLog trace { "[TRACE] [TRACE] " };

//==============================================================================
void AudioDeviceService::initialise()
{
    logLine ("Initialising enhanced audio device service...");
    deviceManager.addAudioCallback (&heartbeat);
    openDefaultDevice();
    deviceManager.addChangeListener (this);

    refreshAvailableDevices();
    knownDevices = getAvailableOutputDevices();

    if (isDeviceOpen())
    {
        currentDeviceName = getCurrentDeviceName();
        logLine ("Initialised device: " + currentDeviceName);
        startTimer (checkIntervalMs);
    }
    else
    {
        logLine ("No audio device available on initialise.");
        beginReconnection();
    }
}

void AudioDeviceService::shutdown()
{
    logLine ("Shutting down audio device service...");
    stopTimer();
    deviceManager.removeChangeListener (this);
    deviceChangeListeners.clear();
    deviceManager.closeAudioDevice();
}

/** One of ALSA's devices that is opened for the first time has no rate yet, and JUCE 9 would choose the lowest, that of a telephone. */
static void chooseRate ([[maybe_unused]] juce::AudioDeviceManager::AudioDeviceSetup& setup)
{
#if JUCE_LINUX
    if (setup.sampleRate <= 0.0)
        setup.sampleRate = 44100.0;
#endif
}

void AudioDeviceService::openDefaultDevice()
{
    auto setup = deviceManager.getAudioDeviceSetup();

    // The last device is opened again as it was, unless it has gone or stops too often. A failed attempt has cleared its name.
    if (numStops > 1 || (setup.outputDeviceName.isNotEmpty() && ! isDeviceAvailable (setup.outputDeviceName)))
        setup = {};

    chooseRate (setup);

    // The caller sees by the open device whether this worked.
    juce::ignoreUnused (deviceManager.initialise (0, numOutputChannels, nullptr, true, {}, &setup));
}

//==============================================================================
void AudioDeviceService::addAudioCallback (juce::AudioIODeviceCallback* callback)
{
    trace ("AudioDeviceService::addAudioCallback() called");
    trace ("Audio Step 1: Getting current audio device");
    trace (isDeviceOpen() ? "Audio Step 2: Current device: " + getCurrentDeviceName()
                          : juce::String ("Audio Step 2: No current audio device!"));
    trace ("Audio Step 3: Adding audio callback to device manager");
    deviceManager.addAudioCallback (callback);
    trace ("AudioDeviceService::addAudioCallback() COMPLETED");
}

void AudioDeviceService::removeAudioCallback (juce::AudioIODeviceCallback* callback)
{
    trace ("AudioDeviceService::removeAudioCallback() called");
    deviceManager.removeAudioCallback (callback);
    trace ("AudioDeviceService::removeAudioCallback() COMPLETED");
}

//==============================================================================
juce::StringArray AudioDeviceService::getAvailableOutputDevices() const
{
    juce::StringArray names;

    for (const auto* type : deviceManager.getAvailableDeviceTypes())
        names.addArray (type->getDeviceNames());

    return names;
}

juce::StringArray AudioDeviceService::getAvailableMidiInputs() const
{
    juce::StringArray names;

    for (const auto& input : juce::MidiInput::getAvailableDevices())
        names.add (input.name);

    return names;
}

bool AudioDeviceService::isDeviceAvailable (const juce::String& name) const
{
    return getAvailableOutputDevices().contains (name);
}

juce::String AudioDeviceService::getCurrentDeviceName() const
{
    auto* device = deviceManager.getCurrentAudioDevice();
    return device != nullptr ? device->getName() : juce::String();
}

bool AudioDeviceService::trySetPreferredDevice (const juce::String& name)
{
    if (switching)
        return false;

    logLine ("Attempting to set preferred device: " + name);

    if (! isDeviceAvailable (name))
    {
        logLine ("Device not available: " + name);
        return false;
    }

    gracefullySwitchDevice (name);
    return true;
}

void AudioDeviceService::gracefullySwitchDevice (const juce::String& name)
{
    if (switching)
        return;

    const juce::ScopedValueSetter<bool> switchingNow (switching, true, false);
    logLine ("Gracefully switching to device: " + name);

    const auto& types = deviceManager.getAvailableDeviceTypes();
    const auto type = std::find_if (types.begin(), types.end(),
                                    [&name] (auto* candidate) { return candidate->getDeviceNames().contains (name); });

    if (type == types.end())
        return;

    if (deviceManager.getCurrentAudioDeviceType() != (*type)->getTypeName())
    {
        // The manager sleeps for more than a second when it has to close a device of another type itself.
        deviceManager.closeAudioDevice();
        deviceManager.setCurrentAudioDeviceType ((*type)->getTypeName(), false);
    }

    juce::AudioDeviceManager::AudioDeviceSetup setup;
    setup.outputDeviceName = name;
    chooseRate (setup);
    const auto error = deviceManager.setAudioDeviceSetup (setup, true);

    if (error.isNotEmpty())
    {
        logLine ("Failed to switch device: " + error);
        return;
    }

    logLine ("Successfully switched to: " + name);
    currentDeviceName = name;
    notifyDeviceChangeListeners (name, true);
}

//==============================================================================
int AudioDeviceService::getCurrentBufferSize() const
{
    auto* device = deviceManager.getCurrentAudioDevice();
    return device != nullptr ? device->getCurrentBufferSizeSamples() : defaultBufferSize;
}

juce::Array<int> AudioDeviceService::getAvailableBufferSizes() const
{
    juce::Array<int> sizes;

    if (auto* device = deviceManager.getCurrentAudioDevice())
        sizes = device->getAvailableBufferSizes();

    return sizes.isEmpty() ? getUsualBufferSizes() : sizes;
}

bool AudioDeviceService::setBufferSize (int numSamples)
{
    logLine ("Setting buffer size to: " + juce::String (numSamples) + " samples");

    auto setup = deviceManager.getAudioDeviceSetup();
    setup.bufferSize = numSamples;
    auto error = deviceManager.setAudioDeviceSetup (setup, true);

    // The manager has nothing to complain about when there is no device to set.
    if (error.isEmpty() && ! isDeviceOpen())
        error = "No audio device is open";

    // Nor when it falls back on another size.
    if (error.isEmpty() && getCurrentBufferSize() != numSamples)
        error = "The device uses " + juce::String (getCurrentBufferSize()) + " samples";

    if (error.isNotEmpty())
    {
        logLine ("Failed to change buffer size: " + error);
        return false;
    }

    logLine ("Buffer size changed successfully to " + juce::String (numSamples));
    return true;
}

//==============================================================================
void AudioDeviceService::changeListenerCallback (juce::ChangeBroadcaster* source)
{
    if (source != &deviceManager)
        return;

    if (isDeviceOpen())
    {
        endReconnection();
        logLine ("[AUDIO] Audio activity detected (device still connected) - ignoring");
        return;
    }

    // Each attempt to open a listed device that can't be opened brings another change message.
    // Answering those would go on for ever, so only the timer tries again while the list stays the same.
    if (devicesAtFailure == getAvailableOutputDevices())
        return;

    endReconnection();
    logLine ("[DEVICE] Device disconnection detected - handling device change");
    handleDeviceListChange();
    refreshToDefaultDevice();

    if (! isDeviceOpen())
        beginReconnection();
}

void AudioDeviceService::beginReconnection()
{
    devicesAtFailure = getAvailableOutputDevices();
    startTimer (checkIntervalMs);
}

void AudioDeviceService::timerCallback()
{
    if (isDeviceOpen())
    {
        closeStoppedDevice();
        return;
    }

    if (reconnectAttempts < maxReconnectAttempts)
    {
        beginReconnectionAttempt();
        refreshToDefaultDevice();
    }
    else
    {
        // Goes on for as long as the program is open, so without a word in the log.
        startTimer (patientIntervalMs);
        renewDeviceLists();
        openDefaultDevice();

        if (isDeviceOpen())
            announceOpenedDevice();
    }

    if (isDeviceOpen())
        endReconnection();
}

/** Where the framework doesn't notice that a device has gone, that stays open and merely stops. */
void AudioDeviceService::closeStoppedDevice()
{
    const auto numBlocks = heartbeat.numBlocks.load();
    const auto numXRuns = deviceManager.getCurrentAudioDevice()->getXRunCount();
    const auto numNewBlocks = (int) (numBlocks - std::exchange (numBlocksAtLastCheck, numBlocks));

    // PipeWire's device outlives a restart of its server: it takes blocks as fast as they come, and loses them all.
    const auto hasPlayed = numNewBlocks > 2 * (numXRuns - std::exchange (numXRunsAtLastCheck, numXRuns));

    // A broken device may still take a few blocks each time it is opened.
    const auto standsStill = numNewBlocks < 10;

    if (std::exchange (hadPlayedAtLastCheck, hasPlayed) && hasPlayed)
        numStops = 0;

    if (hasPlayed)
        return;

    if (standsStill)
    {
        // One that only waits for its server goes on by itself. Closing it could crash, as the framework frees what its thread waits for.
        const auto* thread = heartbeat.thread.load();

        if (thread != nullptr ? thread->isThreadRunning() : deviceManager.getCurrentAudioDevice()->isPlaying())
            return;

        // One that stops whenever it is opened is opened ever less often.
        if (! juce::isPowerOfTwo (++numStops))
            return;
    }

    logLine ("Device has stopped: " + getCurrentDeviceName());
    deviceManager.closeAudioDevice();
    numXRunsAtLastCheck = 0; // the next one counts its own
    deviceManager.sendChangeMessage();
}

bool AudioDeviceService::beginReconnectionAttempt()
{
    if (reconnectAttempts >= maxReconnectAttempts)
    {
        logLine ("Maximum reconnection attempts reached");
        return false;
    }

    ++reconnectAttempts;
    logLine ("Attempting device reconnection... (attempt " + juce::String (reconnectAttempts) + "/"
             + juce::String (maxReconnectAttempts) + ")");
    return true;
}

void AudioDeviceService::endReconnection()
{
    startTimer (checkIntervalMs);
    devicesAtFailure.reset();
    reconnectAttempts = 0;
}

void AudioDeviceService::handleDeviceListChange()
{
    if (isDeviceOpen())
    {
        logLine ("[AUDIO] Device list change ignored - current device working: " + getCurrentDeviceName());
        return;
    }

    logLine ("[SCAN] Checking for actual device list changes...");
    const auto devices = getAvailableOutputDevices();
    const auto previousDevices = std::exchange (knownDevices, devices);

    for (const auto& name : devices)
        if (! previousDevices.contains (name))
        {
            logLine ("New device detected: " + name);
            notifyDeviceChangeListeners (name, true);
        }

    for (const auto& name : previousDevices)
        if (! devices.contains (name))
        {
            logLine ("Device removed: " + name);
            notifyDeviceChangeListeners (name, false);
        }
}

void AudioDeviceService::refreshToDefaultDevice()
{
    if (refreshing)
        return;

    const juce::ScopedValueSetter<bool> refreshingNow (refreshing, true, false);
    logLine ("Device change observed; refreshing to default...");

    if (isDeviceOpen())
    {
        logLine ("[OK] Current device still working: " + getCurrentDeviceName() + " - skipping scan");
        return;
    }

    scanForDevices();
    logLine ("No current device - initializing default...");
    openDefaultDevice();

    if (! isDeviceOpen())
    {
        logLine ("No device after refresh.");
        return;
    }

    announceOpenedDevice();
}

void AudioDeviceService::announceOpenedDevice()
{
    const auto newName = getCurrentDeviceName();
    logLine ("Opened device: " + newName);

    if (newName != currentDeviceName)
    {
        logLine ("Device changed: " + currentDeviceName + " -> " + newName);
        notifyDeviceChangeListeners (newName, true);
        currentDeviceName = newName;
        reconnectAttempts = 0;
    }
}

void AudioDeviceService::refreshAvailableDevices()
{
    logLine ("Refreshing available devices...");

    if (isDeviceOpen())
    {
        logLine ("[OK] Device working: " + getCurrentDeviceName() + " - skipping expensive scan");
        return;
    }

    scanForDevices();

    for (const auto* type : deviceManager.getAvailableDeviceTypes())
        logLine ("Scanned device type: " + type->getTypeName());
}

void AudioDeviceService::scanForDevices()
{
    logLine ("[SCAN] No working device - performing device scan...");
    renewDeviceLists();
}

/** Whether a new list of ALSA's devices still names the open one and the default one, which a device that is used alone may hide. */
static bool canRenew (const juce::AudioIODeviceType& alsa, const juce::String& openDevice)
{
    const std::unique_ptr<juce::AudioIODeviceType> renewed (juce::AudioIODeviceType::createAudioIODeviceType_ALSA());
    renewed->scanForDevices();

    const auto names = renewed->getDeviceNames();
    return names.contains (openDevice) && names.contains (alsa.getDeviceNames()[0]);
}

void AudioDeviceService::renewDeviceLists()
{
    const auto& types = deviceManager.getAvailableDeviceTypes();
    const auto alsa = std::find_if (types.begin(), types.end(), [] (auto* type) { return type->getTypeName() == "ALSA"; });

    // ALSA's list is made only once, so another takes its place. The old one goes first: its end turns ALSA's messages in the terminal on.
    if (alsa != types.end() && (! isDeviceOpen() || canRenew (**alsa, getCurrentDeviceName())))
    {
        deviceManager.removeAudioDeviceType (*alsa);
        deviceManager.addAudioDeviceType (std::unique_ptr<juce::AudioIODeviceType> (juce::AudioIODeviceType::createAudioIODeviceType_ALSA()));
    }

    for (auto* type : types)
        type->scanForDevices();
}

//==============================================================================
int AudioDeviceService::addDeviceChangeListener (DeviceChangeCallback callback)
{
    deviceChangeListeners.push_back ({ ++lastListenerId, std::move (callback) });
    logLine ("Added device change listener");
    return lastListenerId;
}

void AudioDeviceService::removeDeviceChangeListener (int listenerId)
{
    logLine ("Device change listener removal requested");
    deviceChangeListeners.erase (std::remove_if (deviceChangeListeners.begin(), deviceChangeListeners.end(),
                                                 [listenerId] (const auto& listener) { return listener.id == listenerId; }),
                                 deviceChangeListeners.end());
}

void AudioDeviceService::notifyDeviceChangeListeners (const juce::String& deviceName, bool available)
{
    logLine ("Notifying " + juce::String (deviceChangeListeners.size()) + " listeners of device change: " + deviceName
             + " (" + (available ? "available" : "unavailable") + ")");

    const auto listeners = deviceChangeListeners; // a listener may remove itself

    for (const auto& listener : listeners)
    {
        try
        {
            listener.callback (deviceName, available);
        }
        catch (const std::exception& error)
        {
            logLine (juce::String ("Error in device change callback: ") + error.what());
        }
    }
}

//==============================================================================
void AudioDeviceService::handleDeviceDisconnection()
{
    logLine ("Handling device disconnection...");

    if (isDeviceOpen())
        notifyDeviceChangeListeners (getCurrentDeviceName(), false);

    handleDeviceReconnection();
}

void AudioDeviceService::handleDeviceReconnection()
{
    if (! beginReconnectionAttempt())
        return;

    for (const auto& name : getAvailableOutputDevices())
    {
        if (trySetPreferredDevice (name) && isDeviceOpen())
        {
            logLine ("Successfully reconnected to: " + name);
            reconnectAttempts = 0;
            return;
        }
    }

    refreshToDefaultDevice();
}

} // namespace kv5
