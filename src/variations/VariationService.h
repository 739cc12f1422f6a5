#pragma once

#include "core/EventBus.h"
#include "core/ServiceRegistry.h"

namespace kv5
{

class GeneratorService;

/** Takes the pages' requests for variations from the event bus and turns each into a job of the generator.

    Its topics are published on the message thread.
*/
class VariationService final : public IService
{
public:
    VariationService (EventBus& bus, GeneratorService* generator);
    ~VariationService() override;

    /** Reads the mutation settings and subscribes to the variation topics. */
    void initialise() override;
    void shutdown() override;

    /** The engine chosen for that sample, else the default one. */
    juce::String engineForSample (int sampleIndex) const;

private:
    void loadSettings();
    void subscribe (const std::string& topic, void (VariationService::*handler) (const juce::var&));
    void unsubscribeAll();

    void onRequested (const juce::var& payload);
    void onSettingsChanged (const juce::var& payload);
    void onEngineChanged (const juce::var& payload);

    EventBus& bus;
    GeneratorService* const generator;
    std::vector<std::pair<std::string, EventBus::HandlerId>> subscriptions;

    float mutationRate = 0.8f;
    float mutationStrength = 0.3f;
    bool preserveADSR = true;
    juce::String defaultEngine { "simple" };
    std::unordered_map<int, juce::String> sampleEngines;
};

} // namespace kv5
