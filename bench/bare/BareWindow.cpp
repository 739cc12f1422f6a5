#include "core/Juce.h"

/** The least program with a window, which the start of the real one is measured against. */
class BareWindow : public juce::JUCEApplication
{
public:
    const juce::String getApplicationName() override { return "BareWindow"; }
    const juce::String getApplicationVersion() override { return "1"; }

    void initialise (const juce::String&) override
    {
        window = std::make_unique<juce::DocumentWindow> ("BareWindow", juce::Colours::black, juce::DocumentWindow::allButtons);
        window->centreWithSize (1100, 750);
        window->setVisible (true);
    }

    void shutdown() override { window.reset(); }

private:
    std::unique_ptr<juce::DocumentWindow> window;
};

START_JUCE_APPLICATION (BareWindow)
