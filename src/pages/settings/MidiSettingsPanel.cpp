#include "pages/settings/MidiSettingsPanel.h"
#include "audio/MidiMappingService.h"
#include "core/AppAccess.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "pages/settings/SettingsLook.h"

namespace kv5
{

namespace
{
using namespace SettingsLook;

constexpr TaggedLog logLine { "[MidiSettingsPanel] " }, logChoice { "[MidiSettings] " };

constexpr int devicePollMs = 3000;
constexpr int numChannels = 16;
constexpr int rowHeight = 40;
constexpr int bottomStripHeight = 50;

MidiMappingService* findSampler()
{
    return AppAccess::service<MidiMappingService> ("midi_mapping");
}

void addToggle (juce::Component& parent, juce::ToggleButton& toggle, const juce::String& text, bool isOn, std::function<void()> onClick)
{
    toggle.setButtonText (text);
    toggle.setToggleState (isOn, juce::dontSendNotification);
    toggle.setColour (juce::ToggleButton::textColourId, textColour);
    toggle.setColour (juce::ToggleButton::tickColourId, juce::Colour (0xff00ff88));
    toggle.onClick = std::move (onClick);
    parent.addAndMakeVisible (toggle);
}
} // namespace

MidiSettingsPanel::MidiSettingsPanel (AudioDeviceService* audioService, DeviceLister deviceLister)
    : service (audioService), listDevices (std::move (deviceLister))
{
    logLine ("=== CONSTRUCTOR START ===");

    addLabel (*this, titleLabel, "MIDI INPUT DEVICES", headingStyle);
    addLabel (*this, descriptionLabel, "Select your MIDI controller. Enable a device to receive MIDI input in the Sample Browser.", hintStyle);

    viewport.setViewedComponent (&rowContainer, false);
    viewport.setScrollBarsShown (true, false);
    addAndMakeVisible (viewport);

    addLabel (*this, emptyLabel, "No MIDI devices detected.\nConnect a MIDI controller and click Refresh.", { 13.0f, juce::Font::plain, dimTextColour });
    emptyLabel.setJustificationType (juce::Justification::centred);

    addToggle (*this, keyboardToggle, "Computer Keyboard MIDI", false, [this] { onKeyboardToggled(); });
    keyboardToggle.setTooltip ("Use your computer keyboard as a MIDI controller (QWERTY layout: Z-M = C3-B3, Q-U = C4-B4)");
    addButton (*this, refreshButton, accentColour.withAlpha (0.3f), [this] { refreshDeviceList(); });

    refreshDeviceList();
    startTimer (devicePollMs);
    logLine ("=== CONSTRUCTOR END ===");
}

MidiSettingsPanel::~MidiSettingsPanel()
{
    stopTimer();
}

void MidiSettingsPanel::refreshDeviceList()
{
    rows.clear();

    for (const auto& device : listDevices())
        addRow (device);

    logLine ("Found " + juce::String (rows.size()) + " MIDI inputs");
    emptyLabel.setVisible (rows.isEmpty());
    showSamplerSettings();
    rebuildDeviceList();
}

void MidiSettingsPanel::addRow (const juce::MidiDeviceInfo& device)
{
    const auto index = rows.size();

    auto& row = *rows.add (std::make_unique<MidiDeviceRow>());
    row.identifier = device.identifier;
    addToggle (rowContainer, row.toggle, device.name, isEnabled (row), [this, index] { onDeviceToggled (index); });

    for (int number = 0; number <= numChannels; ++number)
        row.channelBox.addItem (number == 0 ? "All Ch" : "Ch " + juce::String (number), number + 1);

    addBox (rowContainer, row.channelBox, 0.3f, [this, index] { onChannelChanged (index); });
}

bool MidiSettingsPanel::isEnabled (const MidiDeviceRow& row) const
{
    return service != nullptr && service->getDeviceManager().isMidiInputDeviceEnabled (row.identifier);
}

void MidiSettingsPanel::showSamplerSettings()
{
    const auto* sampler = findSampler();
    keyboardToggle.setToggleState (sampler != nullptr && sampler->computerKeyboardMidiEnabled, juce::dontSendNotification);

    for (auto* row : rows)
        row->channelBox.setSelectedId (1 + (sampler != nullptr ? sampler->getMidiChannelFilter() : 0), juce::dontSendNotification);
}

void MidiSettingsPanel::rebuildDeviceList()
{
    const auto width = viewport.getWidth();
    rowContainer.setSize (width > 10 ? width - 10 : 400, rowHeight * rows.size());

    for (int i = 0; i < rows.size(); ++i)
    {
        rows[i]->toggle.setBounds (10, 5 + rowHeight * i, width - 130, 30);
        rows[i]->channelBox.setBounds (width - 110, 5 + rowHeight * i, 90, 30);
    }
}

void MidiSettingsPanel::timerCallback()
{
    // The sampler may have switched a new input on after its row was made.
    for (auto* row : rows)
        row->toggle.setToggleState (isEnabled (*row), juce::dontSendNotification);

    if (listDevices().size() == rows.size())
        return;

    logLine ("MIDI device count changed, refreshing");
    refreshDeviceList();
}

//==============================================================================
void MidiSettingsPanel::onDeviceToggled (int index)
{
    const auto* row = rows[index];

    if (row == nullptr)
        return;

    logChoice (row->toggle.getButtonText() + " enabled: " + yesOrNo (row->toggle.getToggleState()));

    if (service != nullptr)
        service->getDeviceManager().setMidiInputDeviceEnabled (row->identifier, row->toggle.getToggleState());
}

void MidiSettingsPanel::onChannelChanged (int index)
{
    const auto* row = rows[index];

    if (row == nullptr)
        return;

    logChoice (row->toggle.getButtonText() + " channel: " + row->channelBox.getText());

    if (auto* sampler = findSampler())
        sampler->setMidiChannelFilter (row->getChannel());

    showSamplerSettings();
}

void MidiSettingsPanel::onKeyboardToggled()
{
    logChoice ("Computer keyboard enabled: " + yesOrNo (keyboardToggle.getToggleState()));

    if (auto* sampler = findSampler())
        sampler->setComputerKeyboardMidiEnabled (keyboardToggle.getToggleState());
}

//==============================================================================
juce::Rectangle<int> MidiSettingsPanel::getListArea() const
{
    return getLocalBounds().withTrimmedTop (75).withTrimmedBottom (bottomStripHeight).reduced (0, 5);
}

void MidiSettingsPanel::paint (juce::Graphics& g)
{
    paintSection (g, getListArea(), 0.2f);
}

void MidiSettingsPanel::resized()
{
    auto area = getLocalBounds();
    titleLabel.setBounds (area.removeFromTop (40).reduced (5));
    descriptionLabel.setBounds (area.removeFromTop (25).reduced (5, 0));

    auto bottomStrip = area.removeFromBottom (bottomStripHeight).reduced (5, 10);
    keyboardToggle.setBounds (bottomStrip.removeFromLeft (200));
    refreshButton.setBounds (bottomStrip.withTrimmedLeft (10).removeFromLeft (160));

    viewport.setBounds (getListArea().reduced (5, 0));
    emptyLabel.setBounds (viewport.getBounds());
    rebuildDeviceList();
}

} // namespace kv5
