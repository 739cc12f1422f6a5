#pragma once

#include "audio/AudioDeviceService.h"

namespace kv5
{

/** The settings tab that chooses the output device and its buffer size. */
class AudioSettingsPanel : public juce::Component,
                           public juce::Timer
{
public:
    /** Without a service the boxes stay empty. */
    explicit AudioSettingsPanel (AudioDeviceService* audioService);

    /** Shows what the service reports; never switches anything. */
    void refreshDeviceList();
    void updateSampleRateDisplay();

    void onDeviceChanged();
    void onBufferChanged();

    void paint (juce::Graphics&) override;
    void resized() override;

    /** Notices when the service has changed the device by itself, as it does after one has failed or gone. */
    void timerCallback() override;

private:
    struct DeviceBox final : juce::ComboBox
    {
        void showPopup() override
        {
            onOpen();
            ComboBox::showPopup();
        }

        std::function<void()> onOpen;
    };

    void refreshBufferSizes();

    /** 0 holds the device, 1 the buffer size. */
    juce::Rectangle<int> getSection (int index) const;

    AudioDeviceService* const service;
    juce::String shownDevice; ///< Empty for none.

    juce::Label deviceLabel, bufferLabel, rateLabel, rateValue, deviceHint, bufferHint;
    DeviceBox deviceBox;
    juce::ComboBox bufferBox; ///< An item's id is its size.

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (AudioSettingsPanel)
};

} // namespace kv5
