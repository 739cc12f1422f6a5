#include "core/EventBus.h"
#include "core/ServiceLocator.h"
#include "pages/browser/variations/EngineChoices.h"
#include "pages/browser/variations/OpenVariations.h"
#include "support/MessageLoop.h"
#include "support/Widgets.h"
#include "variations/VariationItem.h"

using namespace kv5;

struct OpenVariationsTests : juce::UnitTest
{
    OpenVariationsTests() : UnitTest ("OpenVariations", "pages") {}

    void runTest() override
    {
        using Engine = EngineColorManager::EngineType;

        beginTest ("a new default reaches all samples but those with an engine of their own");
        EngineChoices engines;
        engines.setDefault (Engine::Impact);
        engines.choose (1, Engine::Creative);
        expect (engines.getEngine (0) == Engine::Impact);
        engines.setDefault (Engine::Simple);
        expect (engines.getEngine (0) == Engine::Simple && engines.getEngine (1) == Engine::Creative);

        EventBus bus;
        const juce::ScopedValueSetter<EventBus*> busInUse { ServiceLocator::bus_, &bus };
        juce::StringArray sessions, failures;
        bus.subscribe ("kv5.variation.requested", [&] (const juce::var& payload) { sessions.add (payload["sessionId"].toString()); });

        juce::Component page;
        OpenVariations variations (page);
        variations.onFailed = [&] (const juce::String& reason) { failures.add (reason); };

        const auto open = [&] (int index) { variations.open (index, juce::File ("/kick.wav"), juce::File ("/edit.wav"), Engine::Impact); };
        const auto answer = [&] (int session, const juce::StringArray& files)
        {
            bus.publish ("kv5.variation.ready", makePayload ({ { "sessionId", sessions[session] }, { "files", files } }));
            deliverPostedMessages();
            return findWidgets<VariationExpansionGrid::Item> (page).size();
        };

        beginTest ("an answer to a request that was replaced or closed is dropped");
        open (0);
        open (1);
        expect (answer (0, { "/a.wav" }) == 0 && answer (1, { "/b.wav", "/c.wav" }) == 2);
        open (2);
        variations.close();
        expect (answer (2, { "/d.wav" }) == 0 && variations.getSampleIndex() == -1);

        beginTest ("a failure is told while its sample is still known");
        open (3);
        bus.publish ("kv5.variation.error", makePayload ({ { "sessionId", sessions[3] }, { "error", "no file" } }));
        deliverPostedMessages();
        expect (failures == juce::StringArray ("no file") && variations.getSampleIndex() == 3);
    }
};

static OpenVariationsTests openVariationsTests;
