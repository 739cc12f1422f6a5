#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1

#include <juce_gui_basics/juce_gui_basics.h>
#include "app/DesktopScale.h"

namespace kv5
{

#if JUCE_LINUX
/** KDE says 150 % as the factor 1 and a resolution of 144 instead of 96 dots per inch, 250 % as 2 and 120. GNOME says "Large Text" in the same way.
    MATE measures the monitor: its 96.1 has to be 100 %, or all words would be blurred. Hence steps of 5 %.
*/
struct DesktopScale : juce::XWindowSystemUtilities::XSettings::Listener, juce::DeletedAtShutdown
{
    void settingChanged (const juce::XWindowSystemUtilities::XSetting& setting) override
    {
        auto& desktop = juce::Desktop::getInstance();
        const auto* monitor = desktop.getDisplays().getPrimaryDisplay();

        if (setting.name != name || monitor == nullptr)
            return;

        const auto asked = std::round (static_cast<float> (setting.integerValue) / 1024.0f / 96.0f * 20.0f);
        const auto width = desktop.getGlobalScaleFactor() * static_cast<float> (monitor->totalArea.getWidth());
        const auto largest = std::floor (width / 1100.0f * 20.0f); // in less the sequencer has no room
        desktop.setGlobalScaleFactor (std::max (20.0f, std::min (asked, largest)) / 20.0f);
    }

    const juce::String name { "Gdk/UnscaledDPI" };
};
#endif

void followDesktopScale()
{
#if JUCE_LINUX
    if (auto* settings = juce::XWindowSystem::getInstance()->getXSettings())
    {
        auto* scale = new DesktopScale();
        scale->settingChanged (settings->getSetting (scale->name));
        settings->addListener (scale);
    }
#endif
}

} // namespace kv5
