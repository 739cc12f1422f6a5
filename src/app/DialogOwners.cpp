#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1

#include "app/DialogOwners.h"

namespace kv5
{

#if JUCE_LINUX
namespace
{
juce::X11Symbols::XNextEvent nextEvent = nullptr;
juce::X11Symbols::XMapWindow mapWindow = nullptr;
juce::Component::SafePointer<juce::Component> mainWindow;

::Window getNativeWindow (const juce::ComponentPeer& peer)
{
    return reinterpret_cast<::Window> (peer.getNativeHandle());
}

juce::ComponentPeer* findPeer (::Window window)
{
    for (int i = 0; i < juce::ComponentPeer::getNumPeers(); ++i)
        if (auto* peer = juce::ComponentPeer::getPeer (i); getNativeWindow (*peer) == window)
            return peer;

    return nullptr;
}

bool isPopup (const juce::ComponentPeer& peer)
{
    return (peer.getStyleFlags() & juce::ComponentPeer::windowIsTemporary) != 0;
}

/** The dialog that this one was opened from, else the main window. */
const juce::ComponentPeer* findOwner (const juce::ComponentPeer& dialog)
{
    const juce::ComponentPeer* owner = mainWindow->getPeer();
    const auto& dialogs = *juce::ModalComponentManager::getInstance();

    for (int i = dialogs.getNumModalComponents(); --i >= 0;) // the oldest first
    {
        const auto* peer = dialogs.getModalComponent (i)->getPeer();

        if (peer == &dialog)
            break;

        if (peer != nullptr && ! isPopup (*peer))
            owner = peer;
    }

    return owner;
}

void mapWindowOfFramework (::Display* display, ::Window window)
{
    auto* peer = findPeer (window);

    if (peer != nullptr && ! isPopup (*peer) && mainWindow != nullptr && mainWindow != &peer->getComponent())
        if (const auto* owner = findOwner (*peer))
        {
            const auto ownerWindow = getNativeWindow (*owner);
            juce::X11Symbols::getInstance()->xChangeProperty (display, window, XA_WM_TRANSIENT_FOR, XA_WINDOW, 32, PropModeReplace,
                                                              reinterpret_cast<const unsigned char*> (&ownerWindow), 1);
        }

    mapWindow (display, window);
}

/** The framework closes a minimised dialog, with all that was entered there, when it hears of its place. GNOME tells that each time that it
    minimises one, and does so with all windows of a workspace that is left.
*/
int nextEventForFramework (::Display* display, XEvent* event)
{
    const int result = nextEvent (display, event);

    if (event->type == ConfigureNotify)
        if (auto* peer = findPeer (event->xconfigure.window); peer != nullptr && peer->isMinimised() && peer->getComponent().isCurrentlyModal (false))
            event->xany.window = None; // so the framework leaves it alone

    return result;
}
} // namespace
#endif

void keepDialogsWith (juce::TopLevelWindow& window)
{
#if JUCE_LINUX
    mainWindow = &window;

    if (nextEvent == nullptr)
    {
        auto* x11 = juce::X11Symbols::getInstance();
        nextEvent = std::exchange (x11->xNextEvent, nextEventForFramework);
        mapWindow = std::exchange (x11->xMapWindow, mapWindowOfFramework);
    }
#else
    juce::ignoreUnused (window);
#endif
}

} // namespace kv5
