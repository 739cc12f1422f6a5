#include "app/MainWindow.h"
#include "app/DialogOwners.h"
#include "app/NativeDrag.h"
#include "app/StepLog.h"
#include "core/TaggedLog.h"

#include <iostream>

namespace kv5
{

static constexpr int startWidth = 1100;
static constexpr int startHeight = 750;

static const juce::String tag ("[MainWindow]");

static constexpr TaggedLog logLine { "[MainWindow] " };

MainWindow::MainWindow (const juce::String& name)
try : juce::DocumentWindow (name,
                            juce::LookAndFeel::getDefaultLookAndFeel().findColour (juce::ResizableWindow::backgroundColourId),
                            juce::DocumentWindow::allButtons,
                            false)
{
    loggedStep (tag, "Setting up the window", [this]
                {
                    setUsingNativeTitleBar (false);
                    setTitleBarHeight (0);
                    setResizable (true, true);

                    // The content asks for the keyboard before there is a window that could have it. So the window
                    // hands on what it gets.
                    setWantsKeyboardFocus (false);
                });

    loggedStep (tag, "Building the content", [this]
                {
                    auto root = std::make_unique<RootComponent>();
                    auto& content = *root;
                    content.setSize (startWidth, startHeight); // the window follows its content, which must not be empty
                    setContentOwned (root.release(), true);
                    setSize (startWidth, startHeight);
                    content.attachBus();
                });

    loggedStep (tag, "Showing the window", [this]
                {
                    centreWithSize (startWidth, startHeight);

                    // Its controls are at its edge. GNOME takes a window that covers the whole screen for a full-screen one, with no way out.
                    setBounds (getBounds().constrainedWithin (getParentMonitorArea().withTrimmedBottom (1)));

                    putOnDesktop (*this);
                    sizeKeeper = std::make_unique<SizeKeeper> (*this);
                    keepDialogsWith (*this);
                    getContentComponent()->grabKeyboardFocus();
                });

    if (getPeer() == nullptr)
        juce::Logger::writeToLog ("??? [MainWindow] WARNING: No peer available for drag type registration");
}
catch (...)
{
    logConstructorException (tag);
}

void MainWindow::parentHierarchyChanged()
{
    DocumentWindow::parentHierarchyChanged();

    if (auto* peer = getPeer())
    {
        juce::Logger::writeToLog ("???? [MainWindow] Registering native drag types on peer NSView");
        registerNativeDragTypes (peer->getNativeHandle());
    }
}

void MainWindow::parentSizeChanged()
{
    DocumentWindow::parentSizeChanged();

    if (sizeKeeper != nullptr)
        sizeKeeper->monitorsChanged();
}

void MainWindow::closeButtonPressed()
{
    const auto* root = dynamic_cast<RootComponent*> (getContentComponent());

    if (root != nullptr && root->isBatchRunning())
        askBeforeQuitting ("Batch Processing In Progress",
                           "Batch processing is still running.\n\nClosing now will cancel processing and samples may be incomplete.",
                           "Continue Processing");
    else if (root != nullptr && root->isBatchWaiting())
        askBeforeQuitting ("Batch Not Seen Yet",
                           "The samples of your batch are ready, and HOME leads to them.\n\nAfter quitting they are not listed again.",
                           "Cancel");
    else if (juce::JUCEApplicationBase::getInstance() != nullptr)
        juce::JUCEApplicationBase::quit();
}

void MainWindow::askBeforeQuitting (const juce::String& title, const juce::String& text, const juce::String& cancelButton)
{
    // The system's requests arrive while the question stands, too.
    if (std::exchange (isAsking, true))
        return;

    logLine ("Close requested during batch processing - showing confirmation");

    const auto takeAnswer = [window = SafePointer<MainWindow> (this)] (int result)
    {
        if (window != nullptr)
            window->isAsking = false;

        logLine (result == 1 ? "User confirmed exit during batch processing" : "User chose to continue batch processing");

        if (result == 1)
            juce::JUCEApplicationBase::quit();
    };

    juce::AlertWindow::showOkCancelBox (juce::MessageBoxIconType::WarningIcon,
                                        title,
                                        text + "\n\nAre you sure you want to exit?",
                                        "Exit Anyway",
                                        cancelButton,
                                        this,
                                        juce::ModalCallbackFunction::create (takeAnswer));
}

std::unique_ptr<RootComponent> createRootComponent()
{
    std::cerr << "[createRootComponent] step 1: constructing\n";
    auto root = std::make_unique<RootComponent>();

    std::cerr << "[createRootComponent] step 2: setSize\n";
    root->setSize (startWidth, startHeight);

    std::cerr << "[createRootComponent] step 3: attachBus\n";
    root->attachBus();

    std::cerr << "[createRootComponent] step 4: done\n";
    return root;
}

} // namespace kv5
