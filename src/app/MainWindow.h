#pragma once

#include "app/DesktopScale.h"
#include "app/RootComponent.h"
#include "ui/DialogWindows.h"

namespace kv5
{

/** The program's one window. It has no title bar: its controls are buttons inside the content. */
class MainWindow : public juce::DocumentWindow
{
public:
    /** Builds the content and shows the window. */
    explicit MainWindow (const juce::String& name);

    /** Quits, after a question when a batch is still running. */
    void closeButtonPressed() override;

    /** Registers for drags each time that there is a new native window: keeping the window on top makes another. */
    void parentHierarchyChanged() override;

    /** Comes with each change of the monitors and their scale. */
    void parentSizeChanged() override;

private:
    void askBeforeQuitting (const juce::String& title, const juce::String& text, const juce::String& cancelButton);

    bool isAsking = false;
    ResizeRelease resizeRelease;
    std::unique_ptr<SizeKeeper> sizeKeeper;
};

/** The window's content in its starting size and connected to the event bus, for hosts that bring their own window. */
std::unique_ptr<RootComponent> createRootComponent();

} // namespace kv5
