#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1

#include "app/DesktopScale.h"

namespace kv5
{

/** GNOME may resize the window a moment before the framework hears of the new scale, and gets that size wrong by the old one. Changes of the size
    that follow each other within this time belong together.
*/
static constexpr juce::uint32 burstMilliseconds = 2000;

#if JUCE_LINUX
/** KDE says 150 % as the factor 1 and a resolution of 144 instead of 96 dots per inch, 250 % as 2 and 120. GNOME says "Large Text" in the same way.
    MATE measures the monitor: its 96.1 has to be 100 %, or all words would be blurred. Hence steps of 5 %.
*/
struct DesktopScale : juce::XWindowSystemUtilities::XSettings::Listener, juce::DeletedAtShutdown
{
    /** Comes for each setting that changes. Two of them count here, and either may come first. */
    void settingChanged (const juce::XWindowSystemUtilities::XSetting&) override
    {
        auto& desktop = juce::Desktop::getInstance();
        const auto* monitor = desktop.getDisplays().getPrimaryDisplay();

        if (monitor == nullptr)
            return;

        const auto setting = [] (const char* name)
        {
            return static_cast<float> (juce::XWindowSystem::getInstance()->getXSettings()->getSetting (name).integerValue);
        };

        const auto asked = std::round (setting ("Gdk/UnscaledDPI") / 1024.0f / 96.0f * 20.0f);
        const auto pixels = static_cast<float> (monitor->scale * monitor->totalArea.getWidth());
        const auto width = pixels / std::max (1.0f, setting ("Gdk/WindowScalingFactor")); // the monitor's may still be the old one
        const auto largest = std::floor (width / 1100.0f * 20.0f); // in less the sequencer has no room
        desktop.setGlobalScaleFactor (std::max (20.0f, std::min (asked, largest)) / 20.0f);
    }
};

void followDesktopScale()
{
    if (auto* settings = juce::XWindowSystem::getInstance()->getXSettings())
    {
        auto* scale = new DesktopScale();
        scale->settingChanged ({});
        settings->addListener (scale);
    }
}

void SizeKeeper::monitorsChanged()
{
    const auto& desktop = juce::Desktop::getInstance();
    auto* peer = window.getPeer();
    const auto* monitor = desktop.getDisplays().getPrimaryDisplay(); // GNOME and KDE have one scale for all
    const auto system = juce::SystemStats::getEnvironmentVariable ("XDG_CURRENT_DESKTOP", {});

    if (peer == nullptr || monitor == nullptr || ! (system.contains ("GNOME") || system.contains ("KDE")))
        return;

    const auto oldScale = peer->getPlatformScaleFactor() * desktop.getGlobalScaleFactor();

    if (juce::approximatelyEqual (monitor->scale, oldScale))
        return;

    const auto isResizing = juce::Time::getMillisecondCounter() - latestChange < burstMilliseconds;
    const auto newSize = ((isResizing ? earlierSize : size).toDouble() * monitor->scale).toNearestInt();
    const auto place = (peer->getBounds().getPosition().toDouble() * peer->getPlatformScaleFactor()).roundToInt();

    // After a while without painting, the framework's next one resizes the window to what it takes for its size, which is still the old scale's.
    // Now that comes before what is asked for here.
    window.repaint();
    peer->performAnyPendingRepaintsNow();

    // Else GNOME leaves the window its pixels, but believes that it has its size and place already: it has to get others before, those of its
    // lower half. The framework would take these for granted, but GNOME refuses them to a maximised window. So it isn't told, and sees what
    // comes of it.
    for (const auto upperPart : { newSize.getHeight() / 2, 0 })
        juce::X11Symbols::getInstance()->xMoveResizeWindow (juce::XWindowSystem::getInstance()->getDisplay(),
                                                            reinterpret_cast<::Window> (peer->getNativeHandle()),
                                                            place.x,
                                                            place.y + upperPart,
                                                            static_cast<unsigned> (newSize.getWidth()),
                                                            static_cast<unsigned> (newSize.getHeight() - upperPart));
}
#else
void followDesktopScale() {}
void SizeKeeper::monitorsChanged() {}
#endif

SizeKeeper::SizeKeeper (juce::Component& windowToKeep) : window (windowToKeep), size (window.getLocalBounds()), earlierSize (size)
{
    window.addComponentListener (this);
}

SizeKeeper::~SizeKeeper()
{
    window.removeComponentListener (this);
}

void SizeKeeper::componentMovedOrResized (juce::Component&, bool, bool wasResized)
{
    if (! wasResized)
        return;

    const auto now = juce::Time::getMillisecondCounter();

    if (now - latestChange >= burstMilliseconds)
        earlierSize = size;

    size = window.getLocalBounds();
    latestChange = now;
}

} // namespace kv5
