#include "app/BackgroundResults.h"

namespace kv5
{

struct BackgroundResultsTests : juce::UnitTest
{
    BackgroundResultsTests() : UnitTest ("BackgroundResults", "app") {}

    void runTest() override
    {
        beginTest ("what ends while the user works waits for a way home, which shows one result and the failures before it");
        auto isWorking = false;
        juce::String shown;
        BackgroundResults results ([&] { return ! isWorking; });

        const auto add = [&] (const juce::String& name, bool isFailure, bool isBatch)
        {
            results.add ({ [&, name, isFailure]
                           {
                               shown << name;
                               isWorking = ! isFailure;
                           },
                           isBatch });
        };

        const auto comeHome = [&] (bool leadsToWork)
        {
            isWorking = leadsToWork;
            results.userCameHome ([] { return true; });
            return std::exchange (shown, {});
        };

        add ("a", false, false);
        expectEquals (std::exchange (shown, {}), juce::String ("a"));

        add ("failure ", true, false);
        add ("b", false, false);
        add ("c", false, true);
        expect (shown.isEmpty() && results.areSlicesOfBatchWaiting());

        expectEquals (comeHome (true), juce::String());
        expectEquals (comeHome (false), juce::String ("failure b"));
        expectEquals (comeHome (false), juce::String ("c"));
        expectEquals (comeHome (false), juce::String());
        expect (! results.areSlicesOfBatchWaiting());
    }
};

static BackgroundResultsTests backgroundResultsTests;

} // namespace kv5
