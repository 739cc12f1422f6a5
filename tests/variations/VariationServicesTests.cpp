#include "core/AppSettings.h"
#include "support/MessageLoop.h"
#include "variations/GeneratorService.h"
#include "variations/VariationService.h"

using namespace kv5;

struct VariationServicesTests : juce::UnitTest
{
    VariationServicesTests() : UnitTest ("Variation services", "variations") {}

    void runTest() override
    {
        beginTest ("a request runs with the engine chosen for its sample, else the default one of the settings");
        {
            withAppSettings ([] (auto& settings) { settings.setValue ("variationDefaultEngine", "dynamic"); });

            EventBus bus;
            GeneratorService generator (bus);
            VariationService service (bus, &generator);
            juce::StringArray engines;
            std::atomic<int> answers { 0 };

            bus.subscribe ("kv5.variation.generation.started", [&] (const auto& started) { engines.add (started["engine"].toString()); });
            bus.subscribe ("kv5.variation.error", [&] (const auto&)
                           {
                               ++answers;
                               throw std::runtime_error ("a subscriber must not end the program");
                           });

            service.initialise();
            generator.initialise();

            bus.publish ("kv5.variation.engine.changed", makePayload ({ { "sampleIndex", 3 }, { "engine", "impact" } }));
            bus.publish ("kv5.variation.requested", makePayload ({ { "sampleIndex", 3 } }));
            bus.publish ("kv5.variation.requested", makePayload ({ { "sampleIndex", 4 } }));
            bus.publish ("kv5.variation.settings.changed", makePayload ({ { "defaultEngine", "creative" } }));
            bus.publish ("kv5.variation.requested", makePayload ({ { "sampleIndex", 4 } }));
            expectEquals (engines.joinIntoString (" "), juce::String ("impact dynamic creative"));
            expect (pumpMessagesUntil ([&] { return answers == 3; }));

            service.shutdown();
            generator.shutdown();
            bus.publish ("kv5.variation.requested", makePayload ({ { "sampleIndex", 4 } }));
            expectEquals (engines.size(), 3);
        }

        beginTest ("session folders older than a day go at the start");
        {
            const auto sessions = juce::File::getSpecialLocation (juce::File::tempDirectory).getChildFile ("variations_kv5");
            const auto old = sessions.getChildFile ("old"), recent = sessions.getChildFile ("recent");

            for (const auto& session : { old, recent })
                session.getChildFile ("var_00.wav").create();

            old.setLastModificationTime (juce::Time::getCurrentTime() - juce::RelativeTime::hours (25));
            recent.setLastModificationTime (juce::Time::getCurrentTime() - juce::RelativeTime::hours (23));

            EventBus bus;
            GeneratorService generator (bus);
            generator.initialise();
            generator.shutdown();

            expect (! old.exists() && recent.exists());
            recent.deleteRecursively();
        }
    }
};

static VariationServicesTests variationServicesTests;
