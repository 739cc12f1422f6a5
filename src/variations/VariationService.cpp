#include "variations/VariationService.h"
#include "core/TaggedLog.h"
#include "variations/GeneratorService.h"
#include "variations/VariationManager.h"
#include "variations/VariationSettings.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[VariationService] " };

VariationService::VariationService (EventBus& busToUse, GeneratorService* generatorToUse)
    : bus (busToUse), generator (generatorToUse)
{
}

VariationService::~VariationService()
{
    unsubscribeAll();
}

void VariationService::initialise()
{
    logLine ("=== INITIALISE ===");
    loadSettings();

    subscribe ("kv5.variation.requested", &VariationService::onRequested);
    subscribe ("kv5.variation.settings.changed", &VariationService::onSettingsChanged);
    subscribe ("kv5.variation.engine.changed", &VariationService::onEngineChanged);
    logLine ("Subscribed to KV5 variation topics");
}

void VariationService::shutdown()
{
    logLine ("=== SHUTDOWN ===");
    unsubscribeAll();
    logLine ("Unsubscribed and shutdown complete");
}

void VariationService::loadSettings()
{
    const auto settings = VariationSettings::load (defaultEngine);
    mutationRate = (float) settings.mutationRate;
    mutationStrength = (float) settings.mutationStrength;
    preserveADSR = settings.preserveADSR;
    defaultEngine = settings.defaultEngine;

    logLine ("Loaded settings from disk:");
    juce::Logger::writeToLog ("   - Mutation Rate: " + juce::String (mutationRate));
    juce::Logger::writeToLog ("   - Mutation Strength: " + juce::String (mutationStrength));
    juce::Logger::writeToLog (juce::String ("   - Preserve ADSR: ") + (preserveADSR ? "true" : "false"));
    juce::Logger::writeToLog ("   - Default Engine: " + defaultEngine);
}

void VariationService::subscribe (const std::string& topic, void (VariationService::*handler) (const juce::var&))
{
    subscriptions.emplace_back (topic, bus.subscribe (topic, [this, handler] (const juce::var& payload) { (this->*handler) (payload); }));
}

void VariationService::unsubscribeAll()
{
    for (const auto& [topic, id] : subscriptions)
        bus.unsubscribe (topic, id);

    subscriptions.clear();
}

juce::String VariationService::engineForSample (int sampleIndex) const
{
    const auto chosen = sampleEngines.find (sampleIndex);
    return chosen != sampleEngines.end() ? chosen->second : defaultEngine;
}

void VariationService::onRequested (const juce::var& payload)
{
    logLine ("onRequested: ENTER");

    if (! payload.isObject())
    {
        logLine ("Payload is not object");
        return;
    }

    GeneratorService::Job job;
    job.sampleIndex = payload["sampleIndex"];
    job.samplePath = payload["samplePath"].toString();
    job.engine = payload["engine"].toString();
    job.count = payload.getProperty ("count", job.count);
    job.sessionId = payload.getProperty ("sessionId", VariationManager::makeSessionId (job.sampleIndex)).toString();
    job.mutationRate = mutationRate;
    job.mutationStrength = mutationStrength;
    job.preserveADSR = preserveADSR;
    job.toggles = VariationSettings::load().toggles;

    if (job.engine.isEmpty())
        job.engine = engineForSample (job.sampleIndex);

    if (auto* params = payload["params"].getDynamicObject())
        job.params = params->getProperties();

    bus.publish ("kv5.variation.generation.started", makePayload ({ { "sampleIndex", job.sampleIndex },
                                                                    { "sessionId", job.sessionId },
                                                                    { "engine", job.engine } }));

    generator->enqueue (job);
    logLine ("onRequested: DISPATCHED to GeneratorService");
}

void VariationService::onSettingsChanged (const juce::var& payload)
{
    logLine ("onSettingsChanged: ENTER");

    if (! payload.isObject())
    {
        logLine ("Settings payload is not object");
        return;
    }

    mutationRate = payload.getProperty ("mutationRate", mutationRate);
    mutationStrength = payload.getProperty ("mutationStrength", mutationStrength);
    preserveADSR = payload.getProperty ("preserveADSR", preserveADSR);
    defaultEngine = payload.getProperty ("defaultEngine", defaultEngine).toString();
    logLine ("Settings updated");
}

void VariationService::onEngineChanged (const juce::var& payload)
{
    logLine ("onEngineChanged: ENTER");

    if (! payload.isObject())
    {
        logLine ("Engine change payload is not object");
        return;
    }

    const int sampleIndex = payload["sampleIndex"];
    const auto engine = payload["engine"].toString();
    sampleEngines[sampleIndex] = engine;

    bus.publish ("kv5.variation.engine.set", makePayload ({ { "sampleIndex", sampleIndex },
                                                            { "engine", engine },
                                                            { "availableEngines", juce::Array<juce::var> { "simple", "creative", "impact" } } }));
    bus.publish ("kv5.variation.engine.changed.ui", makePayload ({ { "sampleIndex", sampleIndex },
                                                                   { "engine", engine },
                                                                   { "regenerating", false } }));

    logLine ("Engine preference stored and UI notified");
}

} // namespace kv5
