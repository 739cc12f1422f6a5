#include "core/EventBus.h"
#include "core/ServiceLocator.h"
#include "support/MessageLoop.h"
#include "variations/VariationManager.h"

using namespace kv5;

struct VariationManagerTests : juce::UnitTest
{
    VariationManagerTests() : UnitTest ("VariationManager", "variations") {}

    void runTest() override
    {
        beginTest ("each request hears its own session in order, ends once, and then lets go of its callbacks");

        EventBus bus;
        const juce::ScopedValueSetter withBus (ServiceLocator::bus_, &bus);
        const auto heard = std::make_shared<juce::StringArray>();
        juce::StringArray sessions;
        bus.subscribe ("kv5.variation.requested", [&] (const juce::var& request) { sessions.add (request["sessionId"]); });

        for (const auto index : { 0, 1 })
            VariationManager().generateVariationsAsync (
                { index, {}, VariationManager::EngineType::Impact, 2, {} },
                [heard] (const auto& result)
                { heard->add (juce::String (result.sampleIndex) + ":" + (result.success ? result.files.at (0).getFileName() : result.message)); },
                [heard, index] (int current, int) { heard->add (juce::String (index) + ":" + juce::String (current)); });

        for (int round = 0; round < 2; ++round)
        {
            bus.publish ("kv5.variation.progress", makePayload ({ { "sessionId", sessions[1] }, { "current", 1 } }));
            bus.publish ("kv5.variation.ready", makePayload ({ { "sessionId", sessions[1] }, { "files", juce::StringArray ("/a.wav") } }));
            bus.publish ("kv5.variation.error", makePayload ({ { "sessionId", sessions[0] }, { "error", "full" } }));
        }

        expect (heard->isEmpty() && deliverPostedMessages());
        expectEquals (heard->joinIntoString (" "), juce::String ("1:1 1:a.wav 0:full"));
        expectEquals ((int) heard.use_count(), 1);
    }
};

static VariationManagerTests variationManagerTests;
