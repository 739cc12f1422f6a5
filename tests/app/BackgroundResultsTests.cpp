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

        const auto add = [&] (const juce::String& name, bool isFailure, BackgroundResults::Kind kind)
        {
            results.add ({ [&, name, isFailure]
                           {
                               shown << name;
                               isWorking = ! isFailure;
                           },
                           kind });
        };

        const auto comeHome = [&] (bool leadsToWork)
        {
            isWorking = leadsToWork;
            results.userCameHome ([] { return true; });
            return std::exchange (shown, {});
        };

        add ("a", false, BackgroundResults::anyOther);
        expectEquals (std::exchange (shown, {}), juce::String ("a"));

        add ("failure ", true, BackgroundResults::anyOther);
        add ("b", false, BackgroundResults::stems);
        add ("c", false, BackgroundResults::slicesOfBatch);
        expect (shown.isEmpty() && results.isWaiting (BackgroundResults::stems) && results.isWaiting (BackgroundResults::slicesOfBatch));

        expectEquals (comeHome (true), juce::String());
        expectEquals (comeHome (false), juce::String ("failure b"));
        expect (! results.isWaiting (BackgroundResults::stems) && results.isWaiting (BackgroundResults::slicesOfBatch));
        expectEquals (comeHome (false), juce::String ("c"));
        expectEquals (comeHome (false), juce::String());
        expect (! results.isWaiting (BackgroundResults::slicesOfBatch));
    }
};

static BackgroundResultsTests backgroundResultsTests;

} // namespace kv5
