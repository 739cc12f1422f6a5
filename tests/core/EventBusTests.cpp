#include "core/EventBus.h"

namespace kv5
{

struct EventBusTests : juce::UnitTest
{
    EventBusTests() : UnitTest ("EventBus", "core") {}

    void runTest() override
    {
        beginTest ("handlers may subscribe and unsubscribe while they are called; the next delivery sees it");
        {
            EventBus bus;
            juce::String heard;
            EventBus::HandlerId first = 0;

            first = bus.subscribe ("a", [&] (const juce::var& payload)
                                   {
                                       heard << "1" << payload.toString();
                                       bus.unsubscribe ("a", first);
                                       bus.subscribe ("a", [&] (const juce::var&) { heard << "3"; });
                                   });
            const auto second = bus.subscribe ("a", [&] (const juce::var&) { heard << "2"; });
            expect (first == 1 && second == 2);

            bus.unsubscribe ("b", second); // another topic: nothing happens
            bus.publish ("a", "x");
            bus.publish ("a", "y");
            bus.publish ("nobody", "z");
            expectEquals (heard, juce::String ("1x223"));
        }

        beginTest ("an exception ends one delivery and leaves the bus sound");
        {
            EventBus bus;
            int delivered = 0;
            bool fail = true;
            bus.subscribe ("a", [&] (const juce::var&) { if (fail) throw std::runtime_error ("no"); });
            bus.subscribe ("a", [&] (const juce::var&) { ++delivered; });

            expectThrowsType (bus.publish ("a", {}), std::runtime_error);
            expectEquals (delivered, 0);
            fail = false;
            bus.publish ("a", {});
            expectEquals (delivered, 1);
        }
    }
};

static EventBusTests eventBusTests;

} // namespace kv5
