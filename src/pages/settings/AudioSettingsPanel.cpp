#include "pages/settings/AudioSettingsPanel.h"
#include "core/TaggedLog.h"
#include "pages/settings/SettingsLook.h"

namespace kv5
{

namespace
{
using namespace SettingsLook;

constexpr TaggedLog logLine { "[AudioSettingsPanel] " };

constexpr int devicePollMs = 500;
constexpr auto deviceHintText = "Select your audio output device for sample preview.";

void layOutRow (juce::Rectangle<int> row, juce::Label& label, juce::Component& value, int valueWidth)
{
    label.setBounds (row.removeFromLeft (120));
    value.setBounds (row.removeFromLeft (valueWidth));
}
} // namespace

AudioSettingsPanel::AudioSettingsPanel (AudioDeviceService* audioService) : service (audioService)
{
    logLine ("=== CONSTRUCTOR START ===");

    addLabel (*this, deviceLabel, "Output Device", captionStyle);
    addBox (*this, deviceBox, 0.5f, [this] { onDeviceChanged(); });
    addLabel (*this, deviceHint, deviceHintText, hintStyle);
    deviceBox.setTextWhenNothingSelected ("No device is open");

    addLabel (*this, rateLabel, "Sample Rate", captionStyle);
    addLabel (*this, rateValue, "---", valueStyle.in (accentColour));

    addLabel (*this, bufferLabel, "Buffer Size", captionStyle);
    addBox (*this, bufferBox, 0.5f, [this] { onBufferChanged(); });
    addLabel (*this, bufferHint, "Lower = less latency, higher CPU. Higher = more stable.", hintStyle);

    deviceBox.onOpen = [this]
    {
        if (service != nullptr)
            service->renewDeviceLists();

        refreshDeviceList();
    };

    refreshDeviceList();
    startTimer (devicePollMs);
    logLine ("=== CONSTRUCTOR END ===");
}

void AudioSettingsPanel::refreshDeviceList()
{
    if (service == nullptr)
    {
        logLine ("No AudioDeviceService available");
        return;
    }

    const auto names = service->getAvailableOutputDevices();
    shownDevice = service->getCurrentDeviceName();
    int currentId = 0;

    deviceBox.clear (juce::dontSendNotification);
    deviceBox.addItemList (names, 1);

    for (int i = 0; i < names.size(); ++i)
        if (names[i] == shownDevice)
            currentId = i + 1;

    deviceBox.setSelectedId (currentId, juce::dontSendNotification);
    refreshBufferSizes();
    updateSampleRateDisplay();
}

void AudioSettingsPanel::refreshBufferSizes()
{
    // A notice from clearing would ask the device for a buffer of size 0.
    bufferBox.clear (juce::dontSendNotification);

    for (const auto size : service->getAvailableBufferSizes())
        bufferBox.addItem (juce::String (size) + " samples", size);

    bufferBox.setSelectedId (service->getCurrentBufferSize(), juce::dontSendNotification);
}

void AudioSettingsPanel::updateSampleRateDisplay()
{
    if (service == nullptr)
        return;

    auto* device = service->getDeviceManager().getCurrentAudioDevice();
    rateValue.setText (device != nullptr ? juce::String ((int) device->getCurrentSampleRate()) + " Hz" : "N/A", juce::dontSendNotification);
}

void AudioSettingsPanel::onDeviceChanged()
{
    const auto chosen = deviceBox.getText();
    logLine ("Device chosen: " + chosen);

    if (service == nullptr)
        return;

    service->trySetPreferredDevice (chosen);
    refreshDeviceList();
    deviceHint.setText (shownDevice == chosen ? deviceHintText : "Could not open " + chosen, juce::dontSendNotification);
}

void AudioSettingsPanel::onBufferChanged()
{
    if (service == nullptr)
        return;

    if (service->setBufferSize (bufferBox.getSelectedId()))
        logLine ("Buffer size set to " + bufferBox.getText());
    else
        refreshDeviceList();
}

void AudioSettingsPanel::timerCallback()
{
    if (service != nullptr && service->getCurrentDeviceName() != shownDevice)
        refreshDeviceList();
}

juce::Rectangle<int> AudioSettingsPanel::getSection (int index) const
{
    constexpr int top = 50, height = 100, gap = 15;
    return { 0, top + index * (height + gap), getWidth(), height };
}

void AudioSettingsPanel::paint (juce::Graphics& g)
{
    headingStyle.draw (g, "AUDIO SETTINGS", getLocalBounds().withHeight (40).reduced (5, 0));
    paintSection (g, getSection (0), 0.2f);
    paintSection (g, getSection (1), 0.2f);
}

void AudioSettingsPanel::resized()
{
    auto device = getSection (0).reduced (10);
    layOutRow (device.removeFromTop (30), deviceLabel, deviceBox, 300);
    deviceHint.setBounds (device.removeFromTop (25).withTrimmedTop (5));
    layOutRow (device.withTrimmedTop (10), rateLabel, rateValue, 150);

    auto buffer = getSection (1).reduced (10);
    layOutRow (buffer.removeFromTop (30), bufferLabel, bufferBox, 200);
    bufferHint.setBounds (buffer.removeFromTop (25).withTrimmedTop (5));
}

} // namespace kv5
