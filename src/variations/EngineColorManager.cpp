#include "variations/EngineColorManager.h"
#include "core/TaggedLog.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[TARGET] [EngineColorManager] " };

EngineColorManager::EngineType EngineColorManager::typeOf (const juce::String& engineKey)
{
    for (const auto& engine : engines)
        if (engineKey == engine.key)
            return engine.type;

    return EngineType::Simple;
}

const EngineColorManager::Engine* EngineColorManager::find (EngineType type)
{
    for (const auto& engine : engines)
        if (engine.type == type)
            return &engine;

    return nullptr;
}

juce::StringArray EngineColorManager::getKeysForMenus()
{
    juce::StringArray keys;

    for (const auto& engine : engines)
        keys.add (engine.key);

    return keys;
}

EngineColorManager::EngineColorManager()
{
    for (const auto& engine : engines)
        engineColours_[engine.type] = juce::Colour (engine.argb);
}

void EngineColorManager::setDefaultEngine (EngineType engine)
{
    defaultEngine_ = engine;
    logLine ("Default engine set to: " + juce::String ((int) engine));
}

EngineColorManager::EngineType EngineColorManager::getAssignedEngine (int sampleIndex)
{
    const auto [entry, isNew] = sampleEngines_.emplace (sampleIndex, defaultEngine_);

    if (isNew)
        logLine ("Sample " + juce::String (sampleIndex) + " assigned default engine: " + juce::String ((int) defaultEngine_));

    return entry->second;
}

juce::Colour EngineColorManager::getColour (EngineType engine) const
{
    const auto entry = engineColours_.find (engine);
    return entry != engineColours_.end() ? entry->second : juce::Colours::cyan;
}

} // namespace kv5
