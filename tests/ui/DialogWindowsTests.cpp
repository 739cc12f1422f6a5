#include "ui/DialogWindows.h"
#include "support/Widgets.h"

using namespace kv5;

namespace
{
struct DialogWindowsTests : juce::UnitTest
{
    DialogWindowsTests() : juce::UnitTest ("DialogWindows", "ui") {}

    void runTest() override
    {
        beginTest ("a window that the window manager made too small is as large as it must be when its corner is released");
        juce::DocumentWindow window ({}, juce::Colours::black, 0, false);
        window.setResizable (true, true);
        window.setResizeLimits (600, 300, 4000, 4000);
        window.setBounds (100, 100, 900, 200);

        auto& corner = *findWidgets<juce::ResizableCornerComponent> (window).front();
        ResizeRelease().mouseUp (mouseEventAt (corner, {}));
        expect (window.getBounds() == juce::Rectangle (100, 100, 900, 300), window.getBounds().toString());

#if JUCE_LINUX
        beginTest ("the system's file chooser is not opened behind a window that stays on top");
        expect (isSystemChooserInSight());
        window.setAlwaysOnTop (true);
        expect (! isSystemChooserInSight());
#endif
    }
};

DialogWindowsTests dialogWindowsTests;
} // namespace
