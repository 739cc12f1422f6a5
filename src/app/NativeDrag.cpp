#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1

#include <juce_gui_basics/juce_gui_basics.h>
#include "app/NativeDrag.h"

#if ! JUCE_MAC

namespace kv5
{

#if JUCE_LINUX
/*  On X11, the dragging program tells the window under the mouse that files enter it and move, and in the end that they leave or are dropped.
    The window answers each move with its status, whether it would take them, and a drop by saying that it has finished. The framework
    plays both parts, but other programs and desktops expect something else here and there: what it sends and hears is mended on its way.
*/
namespace
{
using Atoms = juce::XWindowSystemUtilities::Atoms;

juce::X11Symbols::XNextEvent nextEvent = nullptr;
juce::X11Symbols::XSendEvent sendEvent = nullptr;
juce::X11Symbols::XQueryPointer queryPointer = nullptr;

// Of what is dragged out:
XClientMessageEvent latestEnter {};
XClientMessageEvent latestMove {};  ///< Only until it is sent.
std::vector<::Window> coverWindows; ///< Those of GNOME; see findCoverWindows.
std::set<::Window> leftWindows;     ///< Their answers may still be on their way.
bool isAnswered = false;            ///< The window under the mouse has answered the latest move that was sent.
bool isAccepted = false;            ///< It would take the files, by its latest answer.
bool isReleasing = false;           ///< The framework has just been told that the left button went up. It also ends a drag when another one does.

// Of what is dragged in:
XClientMessageEvent latestAnswer {}; ///< Only while it is over the window.
XClientMessageEvent delayedEnter {}; ///< The framework hears it before the desktop's next event.

void setProperty (::Display* display, ::Window window, Atom property, unsigned long value)
{
    juce::X11Symbols::getInstance()->xChangeProperty (display, window, property, XA_ATOM, 32, PropModeReplace,
                                                      reinterpret_cast<const unsigned char*> (&value), 1);
}

/** The framework announces an old protocol, and Chromium and the programs built on it, whose downloads are dragged in, leave such windows
    alone. And it says that what is dragged out may be moved, too: some file managers then ask what to do.
*/
void announceDrags (::Display* display, ::Window window)
{
    const auto& atoms = juce::XWindowSystem::getInstance()->getAtoms();
    setProperty (display, window, atoms.XdndAware, 5);
    setProperty (display, window, atoms.XdndActionList, atoms.XdndActionCopy);
}

void send (XClientMessageEvent event)
{
    sendEvent (event.display, event.window, False, 0, reinterpret_cast<XEvent*> (&event));
}

/** The framework gets the mouse's place wrong if there is a global scale: up to version 8 of what it drags out, since then of what is dragged in. */
long withGlobalScale (long place)
{
    const auto scaled = [] (long pixels) { return std::lround (juce::Desktop::getInstance().getGlobalScaleFactor() * static_cast<float> (pixels & 0xffff)); };
    return scaled (place >> 16) << 16 | scaled (place);
}

/** A slow program hears of a move only when it has answered the one before. It puts what is dropped where it last heard of the mouse. */
void sendLatestMove()
{
    isAnswered = latestMove.window == None;

    if (! isAnswered)
        send (std::exchange (latestMove, {}));
}

/** When the mouse drags something to a Wayland program, GNOME lays a window without a picture over that, which takes the files. It has it ready
    before, and looking through all windows at each move of the mouse would take so long that a quick drag lags behind and misses its target.
*/
void findCoverWindows (::Display* display)
{
    const auto* x11 = juce::X11Symbols::getInstance();
    ::Window root = None, parent = None;
    ::Window* windows = nullptr;
    unsigned int numWindows = 0;
    x11->xQueryTree (display, x11->xRootWindow (display, x11->xDefaultScreen (display)), &root, &parent, &windows, &numWindows);
    coverWindows.clear();

    for (unsigned int i = 0; i < numWindows; ++i)
    {
        XWindowAttributes found {};
        x11->xGetWindowAttributes (display, windows[i], &found);

        if (found.c_class == InputOnly
            && juce::XWindowSystemUtilities::GetXProperty (display, windows[i], juce::XWindowSystem::getInstance()->getAtoms().XdndAware, 0, 1, false, XA_ATOM).numItems > 0)
            coverWindows.push_back (windows[i]);
    }

    if (windows != nullptr)
        x11->xFree (windows);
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

        if (window == static_cast<::Window> (data[0])) // where a drag begins
            findCoverWindows (display);

        latestEnter = event->xclient;
        leftWindows.erase (window);
        isAnswered = true;
        isAccepted = false;
    }

    // The framework would await an answer even when the mouse has long left the window, whose program may hang. And it heeds only the first one
    // to each move, though GNOME refuses until the Wayland program under the mouse has answered. So it is told that nothing was sent.
    if (message == atoms.XdndPosition)
    {
        if (leftWindows.erase (window) > 0) // from where the mouse went to an empty desktop and back: the framework forgets to enter it again
        {
            isAnswered = true;
            isAccepted = false;
            send (latestEnter);
        }

        if (JUCE_MAJOR_VERSION < 9)
            data[2] = withGlobalScale (data[2]);

        latestMove = event->xclient;

        if (isAnswered)
            sendLatestMove();

        return False;
    }

    // Without an answer, the framework ends each drag with a leave, at once. After a drop it would drag on until the other program has finished,
    // perhaps with the import of a song, and the next click would drop the files again.
    if (message == atoms.XdndLeave && leftWindows.insert (window).second && isAccepted && isReleasing)
    {
        sendLatestMove();
        event->xclient.message_type = atoms.XdndDrop;
    }

    // If Shift is held, the framework agrees to move what is dropped here, though it is only read: the other program may delete it.
    if (message == atoms.XdndStatus)
    {
        data[4] = static_cast<long> (atoms.XdndActionCopy);
        latestAnswer = event->xclient;
    }

    // In the newest protocol, a drop counts as refused unless this says that it was taken.
    if (message == atoms.XdndFinished)
    {
        data[1] = 1;
        data[2] = static_cast<long> (atoms.XdndActionCopy);
    }

    return sendEvent (display, window, propagate, mask, event);
}

/** At other scales than 100 %, GNOME's window over a Wayland program lies elsewhere, so the framework would find nothing under the mouse. */
Bool queryPointerForFramework (::Display* display, ::Window window, ::Window* root, ::Window* child, int* rootX, int* rootY, int* x, int* y, unsigned int* buttons)
{
    const auto result = queryPointer (display, window, root, child, rootX, rootY, x, y, buttons);

    if (window != *root || ! juce::ModifierKeys::currentModifiers.isLeftButtonDown())
        return result;

    for (const auto cover : coverWindows)
    {
        constexpr int leastSize = 50; // KDE has such windows at the screen's edges
        XWindowAttributes found {};
        juce::X11Symbols::getInstance()->xGetWindowAttributes (display, cover, &found);

        if (found.map_state == IsViewable && std::min (found.width, found.height) > leastSize)
            *child = cover;
    }

    return result;
}

/** GNOME asks what a drag consists of before it gives it to Wayland programs, and the framework refuses to answer. */
void answerWithFiles (const XSelectionRequestEvent& request)
{
    setProperty (request.display, request.requestor, request.property, Atoms::getCreating (request.display, "text/uri-list"));

    XEvent answer {};
    answer.xselection = { SelectionNotify, 0, False, request.display, request.requestor,
                          request.selection, request.target, request.property, request.time };
    sendEvent (request.display, request.requestor, False, 0, &answer);
}

/** Of what a drag offers, the framework takes the first that it knows, and GNOME's file manager names plain text before the files. */
void putFilesFirst (XClientMessageEvent& enter)
{
    auto& data = enter.data.l;
    const auto files = static_cast<long> (Atoms::getCreating (enter.display, "text/uri-list"));
    const juce::XWindowSystemUtilities::GetXProperty list (enter.display, static_cast<::Window> (data[0]), juce::XWindowSystem::getInstance()->getAtoms().XdndTypeList,
                                                           0, 1000, false, XA_ATOM);
    const auto* types = data + 2;
    const auto* end = data + 5;

    if ((data[1] & 1) != 0 && list.success) // there are more than the message holds
    {
        types = reinterpret_cast<const long*> (list.data);
        end = types + list.numItems;
    }

    if (std::find (types, end, files) != end)
    {
        data[1] &= ~1L;
        data[2] = files;
    }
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
    const auto message = event->type == ClientMessage ? event->xclient.message_type : None;
    auto& data = event->xclient.data.l;
    isReleasing = event->type == ButtonRelease && event->xbutton.button == Button1;

    // While a drag is on, the framework misses that the left button goes up if another one ended the drag, or if the window was hidden, say by a
    // change to another workspace. The next click in the window would then drop the files there, or the next drag would not begin.
    if (event->type == MotionNotify && (event->xmotion.state & Button1Mask) == 0 && juce::ModifierKeys::currentModifiers.isLeftButtonDown())
    {
        event->type = ButtonRelease;
        event->xbutton.button = Button1;
    }

    if (message == atoms.XdndStatus && leftWindows.count (static_cast<::Window> (data[0])) == 0)
    {
        isAccepted = (data[1] & 1) != 0;
        sendLatestMove();
    }

    if (message == atoms.XdndFinished)
        event->xany.window = None; // so the framework leaves it alone: the next drag may have begun

    // The framework ignores drags of a newer protocol than its own. And if what was dropped last held no files, it still waits for some: it would
    // take the next ones as soon as they are over the window, and GTK's programs then keep the mouse for good. A leave ends its waiting.
    if (message == atoms.XdndEnter)
    {
        data[1] = (data[1] & 0xffffff) | (Atoms::DndVersion << 24);
        putFilesFirst (event->xclient);
        delayedEnter = event->xclient;
        event->xclient.message_type = atoms.XdndLeave;
    }

    if (message == atoms.XdndPosition && JUCE_MAJOR_VERSION >= 9)
        data[2] = withGlobalScale (data[2]);

    if (message == atoms.XdndLeave || message == atoms.XdndDrop)
        latestAnswer = {};

    if (event->type == SelectionRequest && event->xselectionrequest.selection == atoms.XdndSelection
        && event->xselectionrequest.target == atoms.targets)
    {
        answerWithFiles (event->xselectionrequest);
        event->xany.window = None; // so the framework leaves it alone
    }

    return result;
}

/** Sends what the framework leaves out. */
struct DragKeeper : juce::Timer, juce::DeletedAtShutdown
{
    DragKeeper() { startTimer (50); }

    void timerCallback() override
    {
        const auto* x11 = juce::X11Symbols::getInstance();
        auto* display = juce::XWindowSystem::getInstance()->getDisplay();
        const auto* window = juce::Desktop::getInstance().getComponent (0);

        // GNOME forgets an answer that comes before the dragging program is ready, and would drop nothing after a quick move.
        if (latestAnswer.window != None)
            send (latestAnswer);

        // The framework looks at the desktop's events only when a new one arrives. Those that came along with an answer to itself wait for it,
        // and after a drag out none comes until the mouse is over the window again.
        if (window != nullptr && x11->xEventsQueued (display, QueuedAlready) > 0)
        {
            XEvent wake {};
            wake.xclient.type = ClientMessage;
            wake.xclient.format = 32;
            sendEvent (display, reinterpret_cast<::Window> (window->getWindowHandle()), False, 0, &wake);
        }

        x11->xFlush (display);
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
        queryPointer = std::exchange (x11->xQueryPointer, queryPointerForFramework);
        new DragKeeper();
    }

    if (nativeView != nullptr)
        announceDrags (juce::XWindowSystem::getInstance()->getDisplay(), reinterpret_cast<::Window> (nativeView));
#endif
}

} // namespace kv5

#endif
