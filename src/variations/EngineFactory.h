#pragma once

#include "variations/VariationTypes.h"

namespace kv5
{

/** What a job asks of its engine. */
struct EngineSettings
{
    int count = 10;
    float mutationRate = 0.8f;
    float mutationStrength = 0.3f;
    juce::NamedValueSet params; ///< Values that replace the engine's own, by name. Only the simple engine takes them.
    EffectToggles toggles;
};

/** Builds and runs one kind of engine. */
struct EngineFactory
{
    /** Which steps of a job the log shows. */
    enum class Logging
    {
        jobOnly,
        everyFile,
        everyFileMarked
    };

    const char* key;
    const char* nameInLog;
    std::unique_ptr<IVariationEngine> (*make)();
    void (*prepare) (IVariationEngine&, const EngineSettings&); ///< Follows setTarget(). Null when the engine takes nothing.
    Logging logging;

    static const std::vector<EngineFactory>& all();

    /** Null for a key that names no engine. */
    static const EngineFactory* find (const juce::String& key);

    /** The variations of a fresh engine, none far softer than the source, and without clicks at their ends. The source is
        freed before they are made.
    */
    std::vector<juce::AudioBuffer<float>> run (juce::AudioBuffer<float> source, double sampleRate, const EngineSettings&) const;
};

/** Numbers as they are, switches as 1 and 0, anything else as 0. */
std::unordered_map<std::string, double> toParameterMap (const juce::NamedValueSet& params);

} // namespace kv5
