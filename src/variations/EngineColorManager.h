#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Knows the colour of each variation engine, and the engine that each sample of a page has. Message thread only. */
class EngineColorManager
{
public:
    enum class EngineType
    {
        Simple,
        Creative,
        Dynamic,
        Impact,
        DirectMorph,
        SpectralClone,
        PowerSynth,
        DDSPNoise
    };

    struct Engine
    {
        EngineType type;
        const char* key; ///< Its name in settings and notices.
        juce::uint32 argb;
    };

    /** In the order in which the user is offered them, which is not that of the types. */
    static constexpr Engine engines[] = {
        { EngineType::Simple, "simple", 0xff00ff88 },
        { EngineType::Dynamic, "dynamic", 0xffffd700 },
        { EngineType::Creative, "creative", 0xffff69b4 },
        { EngineType::Impact, "impact", 0xff00ffff },
        { EngineType::DirectMorph, "direct_morph", 0xff9370db },
        { EngineType::SpectralClone, "spectral_clone", 0xff32cd32 },
        { EngineType::PowerSynth, "power_synth", 0xffff4500 },
        { EngineType::DDSPNoise, "ddsp_noise", 0xff8a2be2 },
    };

    /** Simple for a key that is unknown. */
    static EngineType typeOf (const juce::String& engineKey);

    /** Null for a value that is no engine. */
    static const Engine* find (EngineType type);

    static juce::StringArray getKeysForMenus();

    EngineColorManager();

    /** For the samples that have no engine yet. */
    void setDefaultEngine (EngineType engine);

    /** A sample that has none is given the default engine, and keeps it when the default changes. */
    EngineType getAssignedEngine (int sampleIndex);

    /** Cyan for a value that is no engine. */
    juce::Colour getColour (EngineType engine) const;

    std::map<EngineType, juce::Colour> engineColours_;
    std::map<int, EngineType> sampleEngines_; ///< By sample index.

private:
    EngineType defaultEngine_ = EngineType::Dynamic;
};

} // namespace kv5
