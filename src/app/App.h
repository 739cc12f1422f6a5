#pragma once

#include "app/MainWindow.h"
#include "core/AppAccess.h"

namespace kv5
{

/** The application object: brings the program up in a fixed order and takes it down in the reverse one. */
class App final : public juce::JUCEApplication,
                  public AppAccess
{
public:
    const juce::String getApplicationName() override { return "Korvane"; }
    const juce::String getApplicationVersion() override { return KORVANE_VERSION; }
    bool moreThanOneInstanceAllowed() override { return true; }

    void initialise (const juce::String& commandLine) override;
    void shutdown() override;

    /** Quitting by keyboard, dock or logout: the same as a click on the close button. */
    void systemRequestedQuit() override;
    void memoryWarningReceived() override {}

    /** The window of the standalone program. */
    class MainWindow final : public kv5::MainWindow
    {
    public:
        using kv5::MainWindow::MainWindow;
    };

private:
    ServiceRegistry* getRegistry() noexcept override { return isTesting ? ServiceLocator::registry_ : registry.get(); }
    EventBus* getEventBus() noexcept override { return isTesting ? ServiceLocator::bus_ : &bus; }

    void startEarlyLog();
    void useEarlyLogger();
    void createServices();
    void connectMidi();
    void destroyServices();
    bool passesUnitTests();
    void quitWithError (const juce::String& reason);

    // The bus comes first, because services and window hold references to it for as long as they live.
    EventBus bus;
    std::unique_ptr<ServiceRegistry> registry;
    std::unique_ptr<MainWindow> mainWindow;
    std::unique_ptr<juce::FileLogger> earlyLogger;
    bool isTesting = false; // tests bring services of their own and must not meet the running ones
};

} // namespace kv5
