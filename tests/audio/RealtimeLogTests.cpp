#include "audio/RealtimeLog.h"

#include "support/MessageLoop.h"

namespace
{

struct CapturingLogger : juce::Logger
{
    CapturingLogger() { setCurrentLogger (this); }
    ~CapturingLogger() override { setCurrentLogger (previous); }
    void logMessage (const juce::String& message) override { lines.add (message); }

    juce::Logger* const previous = getCurrentLogger();
    juce::StringArray lines;
};

struct RealtimeLogTests : juce::UnitTest
{
    RealtimeLogTests() : UnitTest ("RealtimeLog", "audio") {}

    void runTest() override
    {
        beginTest ("numbers of another thread become lines in their order, and a flood is cut off");

        kv5::RealtimeLog realtimeLog;
        CapturingLogger logger;

        std::thread ([&]
                     {
                         for (int i = 0; i < 2000; ++i)
                             realtimeLog.post ([] (const auto& numbers) { return juce::String ((int) numbers[0]); }, { (double) i });
                     })
            .join();

        expect (pumpMessagesUntil ([&] { return logger.lines.size() > 0; }));
        expectEquals (logger.lines[0], juce::String ("0"));
        expectEquals (logger.lines.size(), 1 + logger.lines[logger.lines.size() - 1].getIntValue());
        expectLessThan (logger.lines.size(), 1000);
    }
};

RealtimeLogTests realtimeLogTests;

} // namespace
