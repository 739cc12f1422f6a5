#include "audio/MidiMappingService.h"
#include "core/ServiceLocator.h"
#include "pages/settings/AudioSettingsPanel.h"
#include "pages/settings/MidiSettingsPanel.h"
#include "pages/settings/SettingsDialog.h"
#include "support/FakeAudioDevice.h"
#include "support/MessageLoop.h"
#include "support/Widgets.h"

namespace kv5
{

struct SettingsDialogTests : juce::UnitTest
{
    SettingsDialogTests() : UnitTest ("SettingsDialog", "pages") {}

    void runTest() override
    {
        beginTest ("outside the application it has no MIDI tab and no devices to offer");
        {
            SettingsDialog dialog (nullptr);
            auto& audioPanel = *findWidgets<AudioSettingsPanel> (dialog)[0];
            expect (! audioPanel.isVisible());

            findButton (dialog, "Audio").onClick();
            expect (audioPanel.isVisible() && hasVisibleLabel (audioPanel, "---"));

            if (juce::JUCEApplicationBase::getInstance() == nullptr)
                expect (! findButton (dialog, "MIDI").isVisible() && findButton (dialog, "Audio").getBounds() == juce::Rectangle<int> (352, 52, 346, 36));
        }

        beginTest ("shows the open device without touching it, and switches device and buffer size");
        {
            AudioDeviceService service;
            auto& devices = *new FakeDeviceType ({ "Speakers", "Interface" });
            service.getDeviceManager().addAudioDeviceType (std::unique_ptr<juce::AudioIODeviceType> (&devices));
            service.initialise();
            deliverPostedMessages();

            const auto numOpened = devices.numOpenAttempts;
            AudioSettingsPanel panel (&service);
            const auto boxes = findWidgets<juce::ComboBox> (panel);
            deliverPostedMessages();
            expectEquals (devices.numOpenAttempts, numOpened);
            expectEquals (boxes[0]->getText(), juce::String ("Speakers"));
            expect (hasVisibleLabel (panel, "44100 Hz"));

            boxes[1]->setSelectedId (64, juce::sendNotificationSync);
            expectEquals (service.getCurrentBufferSize(), 64);

            devices.sampleRate = 48000.0;
            boxes[0]->setSelectedId (2, juce::sendNotificationSync);
            deliverPostedMessages();
            expectEquals (service.getCurrentDeviceName(), juce::String ("Interface"));
            expectEquals (boxes[1]->getText(), juce::String (service.getCurrentBufferSize()) + " samples");
            expect (hasVisibleLabel (panel, "48000 Hz"));

            devices.failToOpen = true;
            boxes[0]->setSelectedId (1, juce::sendNotificationSync);
            expect (hasVisibleLabel (panel, "N/A") && hasVisibleLabel (panel, "Could not open Speakers"));
            expectEquals (boxes[0]->getSelectedId(), 0);

            devices.failToOpen = false;
            expect (pumpMessagesUntil ([&] { return boxes[0]->getText().isNotEmpty(); }), "the service opens the default device");
            expectEquals (boxes[0]->getText(), service.getCurrentDeviceName());
            service.shutdown();
        }

        beginTest ("follows MIDI inputs as they come and go, and hands channel and keyboard to the sampler");
        {
            ServiceRegistry registry;
            auto* sampler = new MidiMappingService();
            registry.registerService ("midi_mapping", std::unique_ptr<IService> (sampler));
            const juce::ScopedValueSetter<ServiceRegistry*> registryInUse (ServiceLocator::registry_, &registry);

            juce::Array<juce::MidiDeviceInfo> inputs { juce::MidiDeviceInfo ("Pads", "p") };
            MidiSettingsPanel panel (nullptr, [&inputs] { return inputs; });
            findWidgets<juce::ComboBox> (panel)[0]->setSelectedId (17, juce::sendNotificationSync);

            // Learning ends with the first note that passes the filter.
            sampler->beginMidiLearnForSMode();

            for (const auto channel : { 15, 16 })
            {
                sampler->handleIncomingMidiMessage (nullptr, juce::MidiMessage::noteOn (channel, 60, 1.0f));
                deliverPostedMessages();
                expect (sampler->midiLearnMode == (channel != 16));
            }

            findButton (panel, "Computer Keyboard MIDI").setToggleState (false, juce::sendNotificationSync);
            expect (! sampler->computerKeyboardMidiEnabled);

            MidiSettingsPanel reopened (nullptr, [&inputs] { return inputs; });
            expect (! findButton (reopened, "Computer Keyboard MIDI").getToggleState());
            expectEquals (findWidgets<juce::ComboBox> (reopened)[0]->getText(), juce::String ("Ch 16"));

            inputs.insert (0, { "Keys", "k" });
            panel.timerCallback();
            const auto boxes = findWidgets<juce::ComboBox> (panel);
            expectEquals (boxes[0]->getText() + ", " + boxes[1]->getText(), juce::String ("Ch 16, Ch 16"));
            boxes[0]->setSelectedId (1, juce::sendNotificationSync);
            expectEquals (boxes[1]->getText(), juce::String ("All Ch"));

            const auto* noDevices = "No MIDI devices detected.\nConnect a MIDI controller and click Refresh.";
            expect (! hasVisibleLabel (panel, noDevices));
            inputs.clear();
            panel.timerCallback();
            expect (hasVisibleLabel (panel, noDevices));
        }
    }
};

static SettingsDialogTests settingsDialogTests;

} // namespace kv5
