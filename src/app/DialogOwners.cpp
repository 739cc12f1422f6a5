#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1

#include "app/DialogOwners.h"

namespace kv5
{

#if JUCE_LINUX
namespace
{
juce::X11Symbols::XGetWindowProperty getProperty = nullptr;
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

/** The framework closes a dialog, with all that was entered there, as soon as it finds it minimised. GNOME and Cinnamon minimise all windows
    of a workspace that is left, so the framework isn't told of dialogs that are.
*/
template <typename... Others>
int getPropertyForFramework (::Display* display, ::Window window, Atom property, Others... others)
{
    const auto& atoms = juce::XWindowSystem::getInstance()->getAtoms();

    if (property == atoms.state || property == atoms.windowState) // JUCE 7 and 8 ask differently
        if (auto* peer = findPeer (window); peer != nullptr && peer->getComponent().isCurrentlyModal (false))
            return BadAtom;

    return getProperty (display, window, property, others...);
}
} // namespace
#endif

void keepDialogsWith (juce::TopLevelWindow& window)
{
#if JUCE_LINUX
    mainWindow = &window;

    if (getProperty == nullptr)
    {
        auto* x11 = juce::X11Symbols::getInstance();
        getProperty = std::exchange (x11->xGetWindowProperty, getPropertyForFramework);
        mapWindow = std::exchange (x11->xMapWindow, mapWindowOfFramework);
    }
#else
    juce::ignoreUnused (window);
#endif
}

} // namespace kv5
