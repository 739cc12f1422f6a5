#pragma once

#include "core/Juce.h"

namespace kv5
{

class AudioDeviceService;
class AudioSettingsPanel;
class LearningModelPanel;
class MidiSettingsPanel;

/** The running application's own audio service; null inside a plug-in host, whose devices are not ours to change. */
AudioDeviceService* getAudioDeviceService();

/** Configures the learning model, the audio device and MIDI. It stores nothing: every choice takes effect at once. */
class SettingsDialog : public juce::Component
{
public:
    enum Tab
    {
        learningTab,
        audioTab,
        midiTab,
        numTabs
    };

    explicit SettingsDialog (AudioDeviceService* audioService = getAudioDeviceService());
    ~SettingsDialog() override;

    /** Opens a new dialog over the given component and returns at once. */
    static void showDialog (juce::Component* parent);

    void switchTab (int tab);

    /** Dismisses the window around the dialog, which then deletes both. */
    void onClose();

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void addControls();
    void addPanels (AudioDeviceService* audioService);

    /** By tab. Null from the first panel on that could not be built. */
    std::array<juce::Component*, numTabs> getPanels() const;

    juce::Label titleLabel;
    juce::TextButton crossButton { "X" };
    std::array<juce::TextButton, numTabs> tabButtons;
    std::unique_ptr<LearningModelPanel> learningPanel;
    std::unique_ptr<AudioSettingsPanel> audioPanel;
    std::unique_ptr<MidiSettingsPanel> midiPanel;
    juce::TextButton closeButton { "Close" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (SettingsDialog)
};

} // namespace kv5
