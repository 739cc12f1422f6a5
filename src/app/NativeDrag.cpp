#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1

#include <juce_gui_basics/juce_gui_basics.h>
#include "app/NativeDrag.h"

#if ! JUCE_MAC

namespace kv5
{

#if JUCE_LINUX
namespace
{
using Atoms = juce::XWindowSystemUtilities::Atoms;

juce::X11Symbols::XNextEvent nextEvent = nullptr;
juce::X11Symbols::XSendEvent sendEvent = nullptr;
::Window enteredWindow = None;         ///< Has what is dragged out over it.
bool isAccepting = false;              ///< It would take that, by its latest answer.
bool isReleasing = false;              ///< The framework has just been told that a mouse button went up.
XClientMessageEvent answerToDragIn {}; ///< Its latest one, while another program drags something over the window.
XClientMessageEvent delayedEnter {};   ///< The framework hears it before the desktop's next event.

void setProperty (::Display* display, ::Window window, Atom property, unsigned long value)
{
    juce::X11Symbols::getInstance()->xChangeProperty (display, window, property, XA_ATOM, 32, PropModeReplace,
                                                      reinterpret_cast<const unsigned char*> (&value), 1);
}

/** The framework announces an old protocol, and Chromium and the programs built on it, whose downloads are dragged in, leave such windows
    alone. And it says that what is dragged out may be moved, too, but drops only what is copied: some programs, Qtractor for one, then
    answer that they would move it, and get nothing.
*/
void announceDrags (::Display* display, ::Window window)
{
    const auto& atoms = juce::XWindowSystem::getInstance()->getAtoms();
    setProperty (display, window, atoms.XdndAware, 5);
    setProperty (display, window, atoms.XdndActionList, atoms.XdndActionCopy);
}

/** The framework ignores drags of a newer protocol than its own, and GNOME announces those from Wayland programs as the
    newest, whatever the window has asked for.
*/
void lowerVersion (long& versionAndFlags)
{
    const auto version = std::min ((versionAndFlags >> 24) & 0xff, static_cast<long> (Atoms::DndVersion));
    versionAndFlags = (versionAndFlags & 0xffffff) | (version << 24);
}

/** GNOME asks what a drag consists of before it gives it to Wayland programs, and the framework refuses to answer. */
void answerWithFiles (const XSelectionRequestEvent& request)
{
    setProperty (request.display, request.requestor, request.property, Atoms::getCreating (request.display, "text/uri-list"));

    XEvent answer {};
    answer.xselection.type = SelectionNotify;
    answer.xselection.requestor = request.requestor;
    answer.xselection.selection = request.selection;
    answer.xselection.target = request.target;
    answer.xselection.property = request.property;
    answer.xselection.time = request.time;
    juce::X11Symbols::getInstance()->xSendEvent (request.display, request.requestor, False, 0, &answer);
}

/** The framework goes on dragging until the other program says that it has finished, which may take as long as the import of a song. The
    next click would drop the files again, into this window. So the framework hears that at once.
*/
void finishDrag (const XClientMessageEvent& drop)
{
    XEvent finished {};
    finished.xclient = drop;
    finished.xclient.window = static_cast<::Window> (drop.data.l[0]);
    finished.xclient.message_type = juce::XWindowSystem::getInstance()->getAtoms().XdndFinished;
    finished.xclient.data.l[0] = None;
    sendEvent (drop.display, finished.xclient.window, False, 0, &finished);
}

/** Mends a message that the framework is about to hear, or hides it, and notes what it says of a drag. */
void hearMessage (XClientMessageEvent& event)
{
    const auto& atoms = juce::XWindowSystem::getInstance()->getAtoms();
    const auto message = event.message_type;
    auto& data = event.data.l;

    // If what was dropped last held no files, the framework still waits for some. It would take the next ones as soon as they are over the
    // window, and GTK's programs then keep the mouse for good. Once it has heard a leave, it waits no more.
    if (message == atoms.XdndEnter)
    {
        lowerVersion (data[1]);
        delayedEnter = event;
        event.message_type = atoms.XdndLeave;
    }

    if (message == atoms.XdndLeave || message == atoms.XdndDrop)
        answerToDragIn = {};

    if (message == atoms.XdndStatus)
        isAccepting = (data[1] & 1) != 0 && static_cast<::Window> (data[0]) == enteredWindow;

    // By now the next drag may have begun, see finishDrag.
    if (message == atoms.XdndFinished && data[0] != None)
        event.window = None; // so the framework leaves it alone
}

int nextEventForFramework (::Display* display, XEvent* event)
{
    if (delayedEnter.window != None)
    {
        event->xclient = std::exchange (delayedEnter, {});
        return 0;
    }

    const int result = nextEvent (display, event);
    const auto& atoms = juce::XWindowSystem::getInstance()->getAtoms();
    isReleasing = event->type == ButtonRelease;

    if (event->type == ClientMessage)
        hearMessage (event->xclient);

    if (event->type == SelectionRequest && event->xselectionrequest.selection == atoms.XdndSelection
        && event->xselectionrequest.target == atoms.targets)
    {
        answerWithFiles (event->xselectionrequest);
        event->xany.window = None; // so the framework leaves it alone
    }

    return result;
}

Status sendEventOfFramework (::Display* display, ::Window window, Bool propagate, long mask, XEvent* event)
{
    const auto& atoms = juce::XWindowSystem::getInstance()->getAtoms();
    const auto message = event->type == ClientMessage ? event->xclient.message_type : None;
    auto& data = event->xclient.data.l;

    // KDE takes what is empty in a drag's list of types for types without a name, and GTK's Wayland programs refuse such a drag.
    if (message == atoms.XdndEnter)
    {
        std::replace (data + 3, data + 5, static_cast<long> (None), data[2]);
        enteredWindow = window;
        isAccepting = false;
    }

    // GNOME refuses what is dragged over a Wayland program until that has answered, and the framework heeds only the first answer to a move:
    // it would drop nothing where the mouse came quickly and then stood still. Over an empty desktop it takes leave again of the last window.
    if (message == atoms.XdndLeave && std::exchange (enteredWindow, None) == window && isAccepting && isReleasing)
        event->xclient.message_type = atoms.XdndDrop;

    // If Shift is held, the framework agrees to move what is dropped here, though it is only read: the other program may delete it.
    if (message == atoms.XdndStatus)
    {
        data[4] = static_cast<long> (atoms.XdndActionCopy);
        answerToDragIn = event->xclient;
    }

    // In the newest protocol, a drop counts as refused unless this says that it was taken.
    if (message == atoms.XdndFinished)
    {
        data[1] = 1;
        data[2] = static_cast<long> (atoms.XdndActionCopy);
    }

    const auto status = sendEvent (display, window, propagate, mask, event);

    if (message == atoms.XdndDrop)
        finishDrag (event->xclient);

    return status;
}

/** Sends what the framework leaves out, in both directions. */
struct DragKeeper : juce::Timer, juce::DeletedAtShutdown
{
    DragKeeper() { startTimer (50); }

    void timerCallback() override
    {
        auto* display = juce::XWindowSystem::getInstance()->getDisplay();
        repeatAnswer (display);
        wakeFramework (display);
        juce::X11Symbols::getInstance()->xFlush (display);
    }

    /** GNOME forgets an answer that comes before the dragging program is ready, and would drop nothing after a quick move. */
    static void repeatAnswer (::Display* display)
    {
        if (answerToDragIn.window != None)
            sendEvent (display, answerToDragIn.window, False, 0, reinterpret_cast<XEvent*> (&answerToDragIn));
    }

    /** The framework looks at the desktop's events only when a new one arrives. Those that came along with an answer to itself wait for it,
        and after a drag out none comes until the mouse is over the window again.
    */
    static void wakeFramework (::Display* display)
    {
        const auto* x11 = juce::X11Symbols::getInstance();
        const auto* window = juce::Desktop::getInstance().getComponent (0);

        if (window == nullptr || x11->xEventsQueued (display, QueuedAlready) == 0)
            return;

        XEvent wake {};
        wake.xclient.type = ClientMessage;
        wake.xclient.format = 32;
        x11->xSendEvent (display, reinterpret_cast<::Window> (window->getWindowHandle()), False, 0, &wake);
    }
};
} // namespace
#endif

void registerNativeDragTypes (void* nativeView)
{
    if (nativeView == nullptr)
        juce::Logger::writeToLog ("[KV5-DnD] ERROR: nativeViewHandle is null");

#if JUCE_LINUX
    if (nextEvent == nullptr)
    {
        auto* x11 = juce::X11Symbols::getInstance();
        nextEvent = std::exchange (x11->xNextEvent, nextEventForFramework);
        sendEvent = std::exchange (x11->xSendEvent, sendEventOfFramework);
        new DragKeeper();
    }

    if (nativeView != nullptr)
        announceDrags (juce::XWindowSystem::getInstance()->getDisplay(), reinterpret_cast<::Window> (nativeView));
#endif
}

} // namespace kv5

#endif
