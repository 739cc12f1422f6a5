#include "app/core/AppAccess.h"

/** Starts and quits; the window comes with it. */
class EmptyApp : public juce::JUCEApplication
{
public:
    const juce::String getApplicationName() override { return "Korvane"; }
    const juce::String getApplicationVersion() override { return KORVANE_VERSION; }
    void initialise (const juce::String&) override { quit(); }
    void shutdown() override {}
};

START_JUCE_APPLICATION (EmptyApp)
