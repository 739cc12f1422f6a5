#pragma once

#include "core/Juce.h"
#include "core/ServiceRegistry.h"

namespace kv5
{

/** Owns the one output device that every page plays through, and reopens a default device when it goes away.

    A page adds its callback and removes it before destroying it. Without a device the callbacks wait and start
    when one opens. Message thread only.
*/
class AudioDeviceService : public IService,
                           public juce::ChangeListener,
                           private juce::Timer
{
public:
    /** Told the name of a device and whether it became available. */
    using DeviceChangeCallback = std::function<void (const juce::String& deviceName, bool available)>;

    AudioDeviceService() = default;
    ~AudioDeviceService() override = default;

    void initialise() override;
    void shutdown() override;
    void changeListenerCallback (juce::ChangeBroadcaster* source) override;

    /** Runs once a second, less often after some vain attempts: looks whether the open device still plays, or tries to open one. */
    void timerCallback() override;

    void addAudioCallback (juce::AudioIODeviceCallback* callback);
    void removeAudioCallback (juce::AudioIODeviceCallback* callback);
    juce::AudioDeviceManager& getDeviceManager() noexcept { return deviceManager; }

    /** The output devices of every device type; a name that two types list appears twice. */
    juce::StringArray getAvailableOutputDevices() const;
    juce::StringArray getAvailableMidiInputs() const;

    /** Finds devices that the system didn't announce. */
    void renewDeviceLists();
    bool isDeviceAvailable (const juce::String& name) const;

    /** Empty when no device is open. */
    juce::String getCurrentDeviceName() const;

    /** False when no such device is listed or a switch is running. True says only that the switch was tried. */
    bool trySetPreferredDevice (const juce::String& name);
    void gracefullySwitchDevice (const juce::String& name);

    /** What the two below answer without a device. */
    static constexpr int defaultBufferSize = 512;
    static juce::Array<int> getUsualBufferSizes() { return { 128, 256, 512, 1024, 2048 }; }

    int getCurrentBufferSize() const;
    juce::Array<int> getAvailableBufferSizes() const;

    /** True when the device has that size afterwards. */
    bool setBufferSize (int numSamples);

    /** Returns an id for removeDeviceChangeListener(). */
    int addDeviceChangeListener (DeviceChangeCallback callback);
    void removeDeviceChangeListener (int listenerId);

    void handleDeviceDisconnection();

    /** Tries every listed device in turn, at most three times until one has opened. */
    void handleDeviceReconnection();

private:
    struct DeviceChangeListener
    {
        int id;
        DeviceChangeCallback callback;
    };

    /** Plays silence and counts its blocks. */
    struct Heartbeat final : juce::AudioIODeviceCallback
    {
        void audioDeviceIOCallbackWithContext (const float* const*, int, float* const* outputs, int numOutputs, int numSamples,
                                               const juce::AudioIODeviceCallbackContext&) override
        {
            for (int channel = 0; channel < numOutputs; ++channel)
                juce::FloatVectorOperations::clear (outputs[channel], numSamples);

            ++numBlocks;

            if (std::exchange (isFirstBlock, false)) // before anything is heard, since the question takes a lock
                thread = juce::Thread::getCurrentThread();
        }

        void audioDeviceAboutToStart (juce::AudioIODevice*) override
        {
            thread = nullptr;
            isFirstBlock = true;
        }

        void audioDeviceStopped() override {}

        std::atomic<juce::uint32> numBlocks { 0 };
        std::atomic<juce::Thread*> thread { nullptr }; ///< The device's, where that is one of the framework's.
        bool isFirstBlock = true;
    };

    void openDefaultDevice();
    void refreshAvailableDevices();
    void refreshToDefaultDevice();
    void announceOpenedDevice();
    void scanForDevices();
    void handleDeviceListChange();
    void notifyDeviceChangeListeners (const juce::String& deviceName, bool available);

    void beginReconnection();
    bool beginReconnectionAttempt();
    void endReconnection();
    void closeStoppedDevice();

    bool isDeviceOpen() const { return deviceManager.getCurrentAudioDevice() != nullptr; }

    Heartbeat heartbeat; // outlives the device that plays it
    juce::uint32 numBlocksAtLastCheck = 0;
    int numXRunsAtLastCheck = 0;
    bool hadPlayedAtLastCheck = false;
    int numStops = 0; ///< Checks that found the device stopped since one has last played for a while.
    mutable juce::AudioDeviceManager deviceManager; // listing its device types is not const
    bool refreshing = false;
    std::vector<DeviceChangeListener> deviceChangeListeners;
    int lastListenerId = 0;
    juce::StringArray knownDevices;
    juce::String currentDeviceName;
    bool switching = false;
    int reconnectAttempts = 0;

    /** The devices that were listed when the default device last failed to open. */
    std::optional<juce::StringArray> devicesAtFailure;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (AudioDeviceService)
};

} // namespace kv5
