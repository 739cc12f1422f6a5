#include "core/AppAccess.h"

namespace kv5
{

struct ServiceRegistryTests : juce::UnitTest
{
    ServiceRegistryTests() : UnitTest ("ServiceRegistry", "core") {}

    struct Recorder : IService
    {
        Recorder (juce::StringArray& target, juce::String serviceName) : calls (target), name (std::move (serviceName)) {}
        ~Recorder() override { calls.add ("~" + name); }

        void initialise() override { calls.add ("+" + name); }
        void shutdown() override { calls.add ("-" + name); }

        juce::StringArray& calls;
        const juce::String name;
    };

    void runTest() override
    {
        beginTest ("visits services in the fixed order, strangers last, and deletes a replaced one at once");

        juce::StringArray calls;
        {
            ServiceRegistry registry;

            for (const auto* key : { "stranger", "audio", "variation", "chat", "midi_mapping", "account" })
                registry.registerService (key, std::make_unique<Recorder> (calls, key));

            registry.registerService ("audio", std::make_unique<Recorder> (calls, "audio2"));
            expectEquals (calls.joinIntoString (" "), juce::String ("~audio"));
            calls.clear();

            registry.initialiseAll();
            registry.shutdownAll();
            expect (registry.get ("preview_audio") == nullptr);
        }

        expectEquals (calls.joinIntoString (" "),
                      juce::String ("+account +midi_mapping +chat +audio2 +variation +stranger "
                                    "-account -midi_mapping -chat -audio2 -variation -stranger "
                                    "~account ~midi_mapping ~chat ~audio2 ~variation ~stranger"));

        beginTest ("without an application the locator's pointers serve, or nothing does");

        expect (AppAccess::registry() == nullptr && AppAccess::service<Recorder> ("audio") == nullptr);
        ServiceRegistry registry;
        registry.registerService ("audio", std::make_unique<Recorder> (calls, "audio"));
        const juce::ScopedValueSetter<ServiceRegistry*> located (ServiceLocator::registry_, &registry);
        expect (AppAccess::service<Recorder> ("audio") != nullptr);
    }
};

static ServiceRegistryTests serviceRegistryTests;

} // namespace kv5
