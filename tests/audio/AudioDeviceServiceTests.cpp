#include "audio/AudioDeviceService.h"

#include "support/FakeAudioDevice.h"
#include "support/MessageLoop.h"

namespace
{

/** Plays a constant for as long as a device runs it. */
struct ConstantTone : juce::AudioIODeviceCallback
{
    void audioDeviceIOCallbackWithContext (const float* const*, int, float* const* outputs, int numOutputs, int numSamples,
                                           const juce::AudioIODeviceCallbackContext&) override
    {
        for (int channel = 0; channel < numOutputs; ++channel)
            juce::FloatVectorOperations::fill (outputs[channel], 0.5f, numSamples);
    }

    void audioDeviceAboutToStart (juce::AudioIODevice*) override {}
    void audioDeviceStopped() override {}
};

/** Plays one block, then waits for its end, as a device does whose sound server is suspended. */
struct DeviceThread : juce::Thread
{
    explicit DeviceThread (FakeDeviceType& devicesToPlay) : Thread ("device"), devices (devicesToPlay) {}
    ~DeviceThread() override { stopThread (-1); }

    void run() override
    {
        devices.pump (64);
        hasPlayed.signal();
        wait (-1);
    }

    FakeDeviceType& devices;
    juce::WaitableEvent hasPlayed;
};

struct Fixture
{
    explicit Fixture (const juce::StringArray& names) : devices (addType (names, "Fake")) {}

    ~Fixture() { service.shutdown(); }

    FakeDeviceType& addType (const juce::StringArray& names, const juce::String& typeName)
    {
        auto type = std::make_unique<FakeDeviceType> (names, typeName);
        auto& added = *type;
        service.getDeviceManager().addAudioDeviceType (std::move (type));
        return added;
    }

    kv5::AudioDeviceService service;
    FakeDeviceType& devices;
};

struct AudioDeviceServiceTests : juce::UnitTest
{
    AudioDeviceServiceTests() : UnitTest ("AudioDeviceService", "audio") {}

    void runTest() override
    {
        beginTest ("a page's sound comes back when the device is pulled out and another is plugged in");
        {
            Fixture f ({ "Speakers" });
            f.service.initialise();
            ConstantTone tone;
            f.service.addAudioCallback (&tone);
            expectEquals (f.devices.pump (64).getSample (1, 63), 0.5f);

            f.devices.setDevices ({});
            expect (pumpMessagesUntil ([&] { return f.service.getCurrentDeviceName().isEmpty(); }));
            expectEquals (f.devices.pump (64).getSample (0, 0), 0.0f);

            f.devices.setDevices ({ "Headphones" });
            expect (pumpMessagesUntil ([&] { return f.service.getCurrentDeviceName() == "Headphones"; }));
            expectEquals (f.devices.pump (64).getSample (0, 0), 0.5f);

            f.service.removeAudioCallback (&tone);
            expectEquals (f.devices.pump (64).getSample (0, 0), 0.0f);
        }

        beginTest ("a device that stops without a word is opened again, but not one that only had a dropout");
        {
            Fixture f ({ "Speakers", "Headphones" });
            f.service.initialise();
            f.devices.numOpenAttempts = 0;
            f.devices.claimsToHaveStopped = true;

            f.devices.pump (64);
            f.service.timerCallback();
            expect (f.service.getCurrentDeviceName() == "Speakers");

            f.service.timerCallback();
            expect (f.service.getCurrentDeviceName().isEmpty());
            expect (pumpMessagesUntil ([&] { return f.service.getCurrentDeviceName() == "Speakers"; }));
            expectEquals (f.devices.numOpenAttempts, 1);

            expect (f.service.trySetPreferredDevice ("Headphones") && f.service.setBufferSize (64));

            for (; f.devices.numXRuns < 10; ++f.devices.numXRuns)
                f.devices.pump (64);

            f.service.timerCallback();
            expect (f.service.getCurrentDeviceName().isEmpty(), "takes blocks, but loses them all");
            expect (pumpMessagesUntil ([&] { return f.service.getCurrentDeviceName() == "Headphones"; }));
            expectEquals (f.service.getCurrentBufferSize(), 64);
        }

        beginTest ("a device whose thread has ended is opened again, whatever it claims, but not one whose thread waits");
        {
            Fixture f ({ "Speakers" });
            f.service.initialise();
            f.devices.claimsToHaveStopped = true;
            DeviceThread thread (f.devices);
            expect (thread.startThread() && thread.hasPlayed.wait (-1));

            f.service.timerCallback();
            f.service.timerCallback();
            expect (f.service.getCurrentDeviceName() == "Speakers");

            f.devices.claimsToHaveStopped = false;
            thread.stopThread (-1);
            f.service.timerCallback();
            expect (f.service.getCurrentDeviceName().isEmpty());
        }

        beginTest ("a device that stops whenever it is opened is opened ever less often, and the next one is watched again");
        {
            Fixture f ({ "Broken", "Speakers" });
            f.devices.stopsAtOnce = true;
            f.service.initialise();

            const auto checkOften = [&] (int numBlocksEach)
            {
                for (int check = 0; check < 20; ++check)
                {
                    for (int block = 0; block < numBlocksEach; ++block)
                        f.devices.pump (64);

                    f.service.timerCallback();
                    deliverPostedMessages();
                }
            };

            checkOften (0);
            expectEquals (f.devices.numOpenAttempts, 6);

            f.devices.stopsAtOnce = false;
            expect (f.service.trySetPreferredDevice ("Speakers"));
            checkOften (1);
            f.devices.numOpenAttempts = 0;
            f.devices.claimsToHaveStopped = true;
            checkOften (0);
            expectEquals (f.devices.numOpenAttempts, 1);
        }

        beginTest ("a device that can't be opened is tried again after a while, not all the time");
        {
            Fixture f ({});
            f.service.initialise();
            f.devices.failToOpen = true;
            f.devices.setDevices ({ "Busy" });

            expect (pumpMessagesUntil ([&] { return f.devices.numOpenAttempts > 0; }));
            deliverPostedMessages();
            expectEquals (f.devices.numOpenAttempts, 1);

            f.devices.failToOpen = false;
            expect (pumpMessagesUntil ([&] { return f.service.getCurrentDeviceName() == "Busy"; }));

            f.devices.failToOpen = true;
            f.service.getDeviceManager().closeAudioDevice();
            f.devices.numOpenAttempts = 0;

            for (int i = 0; i < 3; ++i)
                f.service.handleDeviceReconnection();

            const auto attemptsBeforeLimit = f.devices.numOpenAttempts;
            f.service.handleDeviceReconnection();
            expectGreaterThan (attemptsBeforeLimit, 2);
            expectEquals (f.devices.numOpenAttempts, attemptsBeforeLimit);
        }

        beginTest ("so is one that is busy at the start");
        {
            Fixture f ({ "Busy" });
            f.devices.failToOpen = true;
            f.service.initialise();
            f.service.getDeviceManager().removeChangeListener (&f.service); // real devices don't always announce the failure
            f.devices.failToOpen = false;
            expect (pumpMessagesUntil ([&] { return f.service.getCurrentDeviceName() == "Busy"; }));
        }

        beginTest ("one that is plugged in, or stops being busy, long after the start is opened, though nobody announces it");
        for (const auto& atStart : { juce::StringArray(), juce::StringArray ("Interface") })
        {
            Fixture f (atStart);
            f.devices.failToOpen = true;
            f.service.initialise();
            f.service.getDeviceManager().removeChangeListener (&f.service);

            for (int check = 0; check < 10; ++check)
                f.service.timerCallback();

            f.devices.failToOpen = false;
            f.devices.setDevices ({ "Interface" });
            f.service.timerCallback();
            expectEquals (f.service.getCurrentDeviceName(), juce::String ("Interface"));
        }

        beginTest ("devices of all types are offered and can be chosen, with their buffer sizes");
        {
            Fixture f ({ "Speakers" });
            f.addType ({ "Interface" }, "Other");
            f.service.initialise();
            expect (f.service.getAvailableOutputDevices() == juce::StringArray { "Speakers", "Interface" });

            expect (! f.service.trySetPreferredDevice ("interface"));
            expectEquals (f.service.getCurrentDeviceName(), juce::String ("Speakers"));

            expect (f.service.trySetPreferredDevice ("Interface"));
            expectEquals (f.service.getCurrentDeviceName(), juce::String ("Interface"));

            expect (! f.service.setBufferSize (100));
            expect (f.service.setBufferSize (64));
            expectEquals (f.service.getCurrentBufferSize(), 64);
            expect (f.service.getAvailableBufferSizes() == juce::Array<int> { 64, 256, 512 });
        }

        beginTest ("without a device there are sizes to show, but none can be set");
        {
            Fixture f ({});
            f.service.initialise();
            expectEquals (f.service.getCurrentBufferSize(), 512);
            expect (f.service.getAvailableBufferSizes() == juce::Array<int> { 128, 256, 512, 1024, 2048 });
            expect (! f.service.setBufferSize (256));
        }
    }
};

AudioDeviceServiceTests audioDeviceServiceTests;

} // namespace
