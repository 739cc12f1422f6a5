#include "pages/settings/SettingsDialog.h"
#include "audio/AudioDeviceService.h"
#include "core/AppAccess.h"
#include "core/ErrorText.h"
#include "core/TaggedLog.h"
#include "pages/settings/AudioSettingsPanel.h"
#include "pages/settings/LearningModelPanel.h"
#include "pages/settings/MidiSettingsPanel.h"
#include "pages/settings/SettingsLook.h"
#include "ui/DialogWindows.h"

namespace kv5
{

namespace
{
using namespace SettingsLook;

constexpr TaggedLog logLine { "[SettingsDialog] " };

constexpr const char* tabNames[] = { "Learning Model", "Audio", "MIDI" };
constexpr int headerHeight = 50;
const juce::Colour tabColour { 0xff252545 };
} // namespace

AudioDeviceService* getAudioDeviceService()
{
    return AppAccess::isStandalone() ? AppAccess::service<AudioDeviceService> ("audio") : nullptr;
}

SettingsDialog::SettingsDialog (AudioDeviceService* audioService)
{
    logLine ("=== CONSTRUCTOR START ===");
    addControls();

    try
    {
        addPanels (audioService);
    }
    catch (const std::exception& error)
    {
        logLine ("EXCEPTION in constructor: " + describeError (error));
    }
    catch (...)
    {
        logLine ("UNKNOWN EXCEPTION in constructor");
    }

    setSize (700, 550);
    switchTab (learningTab);
    logLine ("=== CONSTRUCTOR END ===");
}

SettingsDialog::~SettingsDialog() = default;

void SettingsDialog::addControls()
{
    addLabel (*this, titleLabel, "SETTINGS", { 18.0f, juce::Font::bold, accentColour });
    addButton (*this, crossButton, juce::Colour (0xffff5555), [this] { onClose(); });

    for (size_t tab = 0; tab < tabButtons.size(); ++tab)
    {
        tabButtons[tab].setButtonText (tabNames[tab]);
        addButton (*this, tabButtons[tab], tabColour, [this, tab] { switchTab ((int) tab); });
    }

    // A plug-in gets its MIDI from the host.
    tabButtons[midiTab].setVisible (AppAccess::isStandalone());

    addButton (*this, closeButton, accentColour.withAlpha (0.3f), [this] { onClose(); });
}

void SettingsDialog::addPanels (AudioDeviceService* audioService)
{
    learningPanel = std::make_unique<LearningModelPanel>();
    addChildComponent (*learningPanel);

    audioPanel = std::make_unique<AudioSettingsPanel> (audioService);
    addChildComponent (*audioPanel);

    midiPanel = std::make_unique<MidiSettingsPanel> (audioService);
    addChildComponent (*midiPanel);
}

std::array<juce::Component*, SettingsDialog::numTabs> SettingsDialog::getPanels() const
{
    return { learningPanel.get(), audioPanel.get(), midiPanel.get() };
}

void SettingsDialog::showDialog (juce::Component* parent)
{
    logLine ("showDialog() called");

    try
    {
        juce::DialogWindow::LaunchOptions options;
        options.content.setOwned (new SettingsDialog());
        options.dialogBackgroundColour = backgroundColour;
        options.componentToCentreAround = parent;
        options.escapeKeyTriggersCloseButton = true;
        options.useNativeTitleBar = false;
        options.resizable = false;
        createDialogWindow (options)->enterModalState (true, nullptr, true);
    }
    catch (const std::exception& error)
    {
        logLine ("EXCEPTION in showDialog: " + describeError (error));
    }
}

void SettingsDialog::switchTab (int tab)
{
    logLine ("Switching to tab " + juce::String (tab));
    const auto panels = getPanels();

    for (size_t i = 0; i < panels.size(); ++i)
    {
        const auto isChosen = (int) i == tab;
        tabButtons[i].setColour (juce::TextButton::buttonColourId, isChosen ? accentColour.withAlpha (0.3f) : tabColour);

        if (panels[i] != nullptr)
            panels[i]->setVisible (isChosen);
    }

    if (tab == learningTab && learningPanel != nullptr)
        learningPanel->refreshData();
    else if (tab == midiTab && midiPanel != nullptr)
        midiPanel->refreshDeviceList();
}

void SettingsDialog::onClose()
{
    logLine ("Closing");

    if (auto* window = findParentComponentOfClass<juce::DialogWindow>())
        window->exitModalState (0);
}

void SettingsDialog::paint (juce::Graphics& g)
{
    g.fillAll (backgroundColour);
    g.setColour (tabColour);
    g.fillRect (getLocalBounds().withHeight (headerHeight));
    g.setColour (accentColour.withAlpha (0.5f));
    g.drawRect (getLocalBounds(), 2);
}

void SettingsDialog::resized()
{
    auto area = getLocalBounds();
    auto header = area.removeFromTop (headerHeight);
    titleLabel.setBounds (header.removeFromLeft (150).reduced (15, 10));
    crossButton.setBounds (header.removeFromRight (40).reduced (8));

    std::vector<juce::Button*> visibleTabs;

    for (auto& button : tabButtons)
        if (button.isVisible())
            visibleTabs.push_back (&button);

    layOutTabs (visibleTabs, area.removeFromTop (40));
    closeButton.setBounds (area.removeFromBottom (50).reduced (10, 8).removeFromRight (100));

    for (auto* panel : getPanels())
        if (panel != nullptr)
            panel->setBounds (area.reduced (10));
}

} // namespace kv5
