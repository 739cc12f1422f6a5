#pragma once

#include "audio/AudioDeviceService.h"

namespace kv5
{

/** The settings tab that switches MIDI inputs and the computer keyboard on and off, and picks the channel to listen to. */
class MidiSettingsPanel : public juce::Component,
                          public juce::Timer
{
public:
    using DeviceLister = std::function<juce::Array<juce::MidiDeviceInfo>()>;

    /** Without a service no input is ticked and none can be switched. */
    explicit MidiSettingsPanel (AudioDeviceService* audioService, DeviceLister deviceLister = juce::MidiInput::getAvailableDevices);
    ~MidiSettingsPanel() override;

    void refreshDeviceList();

    /** Lays the rows out. */
    void rebuildDeviceList();

    void onDeviceToggled (int row);

    /** The sampler has one filter for all inputs, so a change in one row shows in all. */
    void onChannelChanged (int row);

    void paint (juce::Graphics&) override;
    void resized() override;

    /** Notices devices that come or go. */
    void timerCallback() override;

private:
    struct MidiDeviceRow
    {
        /** 1 to 16, or 0 for all. */
        int getChannel() const { return channelBox.getSelectedId() - 1; }

        juce::String identifier;
        juce::ToggleButton toggle;
        juce::ComboBox channelBox;
    };

    void addRow (const juce::MidiDeviceInfo& device);
    bool isEnabled (const MidiDeviceRow& row) const;
    void showSamplerSettings();
    void onKeyboardToggled();
    juce::Rectangle<int> getListArea() const;

    AudioDeviceService* const service;
    const DeviceLister listDevices;

    juce::Label titleLabel, descriptionLabel, emptyLabel;
    juce::Component rowContainer;
    juce::OwnedArray<MidiDeviceRow> rows;
    juce::Viewport viewport;
    juce::ToggleButton keyboardToggle;
    juce::TextButton refreshButton { "Refresh Devices" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (MidiSettingsPanel)
};

} // namespace kv5
