#pragma once

#include "core/Juce.h"

/** Output devices without hardware. Opening can be made to fail, and blocks play only when pump() is called.
    Like ALSA's, they also offer a telephone's rate, and have none before they are opened.

    Add one to an AudioDeviceManager before that is initialised; the manager then creates no real types:
    @code
    auto& devices = *new FakeDeviceType ({ "Speakers" });
    manager.addAudioDeviceType (std::unique_ptr<juce::AudioIODeviceType> (&devices));
    @endcode
*/
class FakeDeviceType : public juce::AudioIODeviceType
{
public:
    explicit FakeDeviceType (const juce::StringArray& deviceNames, const juce::String& nameOfType = "Fake")
        : AudioIODeviceType (nameOfType), names (deviceNames)
    {
    }

    /** Plugs devices in or pulls them out, and tells the manager as the system would. */
    void setDevices (const juce::StringArray& deviceNames)
    {
        names = deviceNames;
        callDeviceChangeListeners();
    }

    /** Plays one block on the open device, on the calling thread, and returns the output. */
    juce::AudioBuffer<float> pump (int numSamples)
    {
        juce::AudioBuffer<float> output (2, numSamples);
        output.clear();

        if (playing != nullptr)
            playing->audioDeviceIOCallbackWithContext (nullptr, 0, output.getArrayOfWritePointers(), 2, numSamples, {});

        return output;
    }

    bool failToOpen = false;
    bool claimsToHaveStopped = false; ///< until a device is opened
    bool stopsAtOnce = false;         ///< Opens, and then plays nothing.
    int numOpenAttempts = 0;
    int numXRuns = 0;
    double sampleRate = 44100.0;

    //==============================================================================
    void scanForDevices() override {}
    juce::StringArray getDeviceNames (bool wantInputNames = false) const override { return wantInputNames ? juce::StringArray() : names; }
    int getDefaultDeviceIndex (bool) const override { return 0; }
    int getIndexOfDevice (juce::AudioIODevice* device, bool) const override { return device != nullptr ? names.indexOf (device->getName()) : -1; }
    bool hasSeparateInputsAndOutputs() const override { return false; }

    juce::AudioIODevice* createDevice (const juce::String& outputName, const juce::String&) override
    {
        return names.contains (outputName) ? new Device (*this, outputName) : nullptr;
    }

private:
    class Device : public juce::AudioIODevice
    {
    public:
        Device (FakeDeviceType& owner, const juce::String& deviceName) : AudioIODevice (deviceName, owner.getTypeName()), type (owner) {}
        ~Device() override { close(); }

        juce::String open (const juce::BigInteger&, const juce::BigInteger& outputs, double newRate, int newBufferSize) override
        {
            ++type.numOpenAttempts;

            if (type.failToOpen)
                return "The device is busy";

            isDeviceOpen = true;
            type.claimsToHaveStopped = type.stopsAtOnce;
            activeOutputs = outputs;
            rate = newRate;
            bufferSize = newBufferSize;
            return {};
        }

        void close() override
        {
            stop();
            isDeviceOpen = false;
        }

        void start (juce::AudioIODeviceCallback* newCallback) override
        {
            newCallback->audioDeviceAboutToStart (this);
            callback = type.playing = newCallback;
        }

        void stop() override
        {
            if (callback == nullptr)
                return;

            type.playing = nullptr;
            std::exchange (callback, nullptr)->audioDeviceStopped();
        }

        juce::StringArray getOutputChannelNames() override { return { "Left", "Right" }; }
        juce::StringArray getInputChannelNames() override { return {}; }
        juce::Array<double> getAvailableSampleRates() override { return { 8000.0, type.sampleRate }; }
        juce::Array<int> getAvailableBufferSizes() override { return { 64, 256, 512 }; }
        int getDefaultBufferSize() override { return 256; }
        bool isOpen() override { return isDeviceOpen; }
        bool isPlaying() override { return callback != nullptr && ! type.claimsToHaveStopped; }
        juce::String getLastError() override { return {}; }
        int getCurrentBufferSizeSamples() override { return bufferSize; }
        double getCurrentSampleRate() override { return rate; }
        int getCurrentBitDepth() override { return 32; }
        juce::BigInteger getActiveOutputChannels() const override { return activeOutputs; }
        juce::BigInteger getActiveInputChannels() const override { return {}; }
        int getOutputLatencyInSamples() override { return 0; }
        int getInputLatencyInSamples() override { return 0; }
        int getXRunCount() const noexcept override { return type.numXRuns; }

    private:
        FakeDeviceType& type;
        juce::AudioIODeviceCallback* callback = nullptr;
        juce::BigInteger activeOutputs;
        bool isDeviceOpen = false;
        double rate = 0.0;
        int bufferSize = 256;
    };

    juce::StringArray names;
    juce::AudioIODeviceCallback* playing = nullptr;
};
