#include "pages/start/SettingsDialog.h"
#include "core/NamedPage.h"

namespace kv5
{

SettingsDialog::SettingsDialog() : juce::TabbedComponent (juce::TabbedButtonBar::TabsAtTop)
{
    const juce::Colour background (0xff1a1a2e);

    for (const auto* name : { "Learning Model", "Audio", "MIDI" })
        addTab (name, background, new NamedPage (name), true);

    setSize (700, 550);
}

void SettingsDialog::showDialog (juce::Component* parent)
{
    juce::Logger::writeToLog ("[SettingsDialog] showDialog() called");

    try
    {
        juce::DialogWindow::LaunchOptions options;
        options.content.setOwned (new SettingsDialog());
        options.dialogTitle = "SETTINGS";
        options.dialogBackgroundColour = juce::Colour (0xff1a1a2e);
        options.componentToCentreAround = parent;
        options.useNativeTitleBar = false;
        options.resizable = false;
        options.launchAsync();
    }
    catch (const std::exception& e)
    {
        juce::Logger::writeToLog ("[SettingsDialog] EXCEPTION in showDialog: " + juce::String (e.what()));
    }
}

} // namespace kv5
