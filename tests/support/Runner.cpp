#include "core/TemporaryHome.h"
#include "core/UnitTestRun.h"
#include "support/LogTap.h"

#include <iostream>

/** Runs the tests whose names or categories are given, all of them without any. Fails when one failed or none ran. */
int main (int argc, char* argv[])
{
    static const kv5::TemporaryHome home;
    const juce::ScopedJuceInitialiser_GUI framework;
    LogTap::install();
    const juce::StringArray wanted (argv + 1, argc - 1);
    const auto outcome = kv5::runUnitTests (wanted, [] (const juce::String& line) { std::cout << line << std::endl; });

    return outcome.numFailed > 0 || outcome.numPassed == 0 ? 1 : 0;
}
