#include "core/Subscriptions.h"
#include "core/Worker.h"
#include "support/MessageLoop.h"

using namespace kv5;

struct WorkerTests : juce::UnitTest
{
    WorkerTests() : UnitTest ("Worker", "core") {}

    void runTest() override
    {
        juce::StringArray results;
        const auto report = [&] (juce::String text)
        { return [&results, text] (const Worker::Job& job) { job.post ([&results, text] { results.add (text); }); }; };

        beginTest ("only the newest request answers, and a job that throws ends alone");
        {
            Worker worker ("Test");
            juce::WaitableEvent hasPosted;

            worker.add ([&] (const Worker::Job& job)
                        {
                            report ("posted before it was replaced") (job);
                            hasPosted.signal();

                            while (! job.shouldStop())
                                std::this_thread::yield();

                            throw std::bad_alloc();
                        });
            worker.add (report ("still waiting"));
            hasPosted.wait();
            worker.replace (report ("newest"));

            expect (pumpMessagesUntil ([&] { return ! results.isEmpty() && ! worker.isBusy(); }));
            expectEquals (results.joinIntoString ("|"), juce::String ("newest"));
        }

        beginTest ("completes the waiting jobs at its end and delivers nothing afterwards");
        int numSaved = 0;
        results.clear();
        {
            Worker worker ("Test");
            worker.add (report ("too late"));

            for (int i = 0; i < 50; ++i)
                worker.add ([&] (const Worker::Job&) { ++numSaved; });
        }
        expect (deliverPostedMessages());
        expectEquals (numSaved, 50);
        expect (results.isEmpty());

        beginTest ("subscriptions bring notices to the message thread until they are cleared");
        EventBus bus;
        Subscriptions subscriptions;
        const auto publishElsewhere = [&] (const char* text) { std::thread ([&] { bus.publish ("topic", text); }).join(); };
        subscriptions.add (bus, "topic", [&] (const juce::var& payload) { results.add (payload); });

        publishElsewhere ("posted");
        bus.publish ("topic", "at once");
        expect (deliverPostedMessages());
        publishElsewhere ("on its way");
        subscriptions.clear();
        expect (deliverPostedMessages());
        expectEquals (results.joinIntoString ("|"), juce::String ("at once|posted"));
    }
};

static WorkerTests workerTests;
