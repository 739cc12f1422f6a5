#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Opens a window that the framework built on the desktop, where JUCE 8 already shows it unfinished. It has to be visible
    before it comes there: else it is painted only after the window manager has begun to place it, and may stay in the corner.
*/
inline void putOnDesktop (juce::TopLevelWindow& window)
{
    window.removeFromDesktop();
    window.setAlwaysOnTop (juce::TopLevelWindow::getTopLevelWindow (0)->isAlwaysOnTop()); // the framework's own choice also follows tool tips
    window.setVisible (true);
    window.addToDesktop();

    // Not every window manager gives the keyboard to new windows. Until this one is modal, the framework would answer by raising the dialog
    // that it was opened from.
    juce::MessageManager::callAsync ([opened = juce::Component::SafePointer<juce::Component> (&window)]
                                     {
                                         if (opened != nullptr)
                                             opened->toFront (true);
                                     });
}

/** In place of the framework's `create`. */
inline juce::DialogWindow* createDialogWindow (juce::DialogWindow::LaunchOptions& options)
{
#if JUCE_LINUX && JUCE_MAJOR_VERSION == 8
    options.useNativeTitleBar = options.useNativeTitleBar && ! options.resizable; // windows with the system's title bar have a fixed size there
#endif

    auto* window = options.create();
    putOnDesktop (*window);
    return window;
}

/** Patterns of file names for a chooser, also in the capitals of recorders and old samplers, which GNOME's would hide. */
inline juce::String inEitherCase (const juce::String& patterns)
{
    return patterns + ";" + patterns.toUpperCase();
}

/** On Linux the system's file chooser is another program's window, and would open behind a main window that stays on top. */
inline bool isSystemChooserInSight()
{
#if JUCE_LINUX
    const auto* mainWindow = juce::TopLevelWindow::getTopLevelWindow (0);
    return mainWindow == nullptr || ! mainWindow->isAlwaysOnTop();
#else
    return true;
#endif
}

/** For `openFileChooser`. */
inline std::unique_ptr<juce::FileChooser> makeFileChooser (const juce::String& title, const juce::File& start = {}, const juce::String& patterns = {})
{
    return std::make_unique<juce::FileChooser> (title, start, patterns, isSystemChooserInSight());
}

/** In place of a chooser's `launchAsync`. Where the system has no chooser in sight, the window is the framework's own. */
inline void openFileChooser (juce::FileChooser& chooser, int flags, std::function<void (const juce::FileChooser&)> onAnswer)
{
    chooser.launchAsync (flags, std::move (onAnswer));

    if (auto* window = dynamic_cast<juce::FileChooserDialogBox*> (juce::Component::getCurrentlyModalComponent()))
        putOnDesktop (*window);
}

/** Lets go of a window that was resized by its corner or border. On Linux, JUCE 8 leaves that to the window manager, which doesn't know
    the window's limits, and never hears that the mouse button was released: the window would go on following the mouse. Asked for the
    real buttons, it looks at them again with the next move.
*/
struct ResizeRelease : juce::MouseListener
{
    ResizeRelease() { juce::Desktop::getInstance().addGlobalMouseListener (this); }
    ~ResizeRelease() override { juce::Desktop::getInstance().removeGlobalMouseListener (this); }

    void mouseDown (const juce::MouseEvent& event) override
    {
        if (findResizedWindow (event) != nullptr)
            juce::ModifierKeys::getCurrentModifiersRealtime();
    }

    void mouseUp (const juce::MouseEvent& event) override
    {
        if (auto* window = findResizedWindow (event))
            window->setBoundsConstrained (window->getBounds());
    }

private:
    static juce::ResizableWindow* findResizedWindow (const juce::MouseEvent& event)
    {
        const auto* pressed = event.eventComponent;
        const auto resizes = dynamic_cast<const juce::ResizableCornerComponent*> (pressed) != nullptr || dynamic_cast<const juce::ResizableBorderComponent*> (pressed) != nullptr;
        return resizes ? pressed->findParentComponentOfClass<juce::ResizableWindow>() : nullptr;
    }

    JUCE_DECLARE_NON_COPYABLE (ResizeRelease)
};

} // namespace kv5
