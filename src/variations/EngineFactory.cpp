#include "variations/EngineFactory.h"

#include "variations/engines/DDSPNoiseEngine.h"
#include "variations/engines/DirectMorphEngine.h"
#include "variations/engines/EngineSupport.h"
#include "variations/engines/PowerSynthEngine.h"
#include "variations/engines/SpectralCloneEngine.h"
#include "variations/engines/creative/CreativeVariationEngine.h"
#include "variations/engines/dynamic/FastSimpleVariationEngine.h"
#include "variations/engines/impact/ImpactVariationEngine.h"
#include "variations/engines/simple/SimpleVariationEngine.h"

namespace kv5
{

namespace
{

/** Of its peak: a hit further below the one whose place it takes is lost beside the others. */
constexpr float lowestShareOfSource = 0.25f;

template <typename Engine>
std::unique_ptr<IVariationEngine> create()
{
    return std::make_unique<Engine>();
}

void giveToggles (IVariationEngine& engine, const EngineSettings& settings)
{
    engine.setEffectToggles (settings.toggles);
}

template <typename Engine>
void giveOverrides (IVariationEngine& engine, const EngineSettings& settings)
{
    static_cast<Engine&> (engine).paramOverrides_ = toParameterMap (settings.params);
}

} // namespace

const std::vector<EngineFactory>& EngineFactory::all()
{
    static const std::vector<EngineFactory> factories {
        { "simple", "SimpleVariationEngine", create<SimpleVariationEngine>, giveOverrides<SimpleVariationEngine>, Logging::everyFile },
        { "dynamic", "FastSimpleVariationEngine for dynamic", create<FastSimpleVariationEngine>, giveToggles, Logging::everyFile },
        { "creative", "CreativeVariationEngine", create<CreativeVariationEngine>, giveToggles, Logging::everyFile },
        { "impact", "ImpactVariationEngine", create<ImpactVariationEngine>, giveToggles, Logging::everyFileMarked },
        { "direct_morph", "DirectMorphEngine", create<DirectMorphEngine>, nullptr, Logging::everyFile },
        { "spectral_clone", "SpectralCloneEngine", create<SpectralCloneEngine>, nullptr, Logging::jobOnly },
        { "power_synth", "PowerSynthEngine", create<PowerSynthEngine>, nullptr, Logging::jobOnly },
        { "ddsp_noise", "DDSPNoiseEngine", create<DDSPNoiseEngine>, nullptr, Logging::jobOnly },
    };

    return factories;
}

const EngineFactory* EngineFactory::find (const juce::String& key)
{
    for (const auto& factory : all())
        if (key == factory.key)
            return &factory;

    return nullptr;
}

std::vector<juce::AudioBuffer<float>> EngineFactory::run (juce::AudioBuffer<float> source, double sampleRate,
                                                          const EngineSettings& settings) const
{
    // Filters and feedback loops run through seconds of silent tail.
    const juce::ScopedNoDenormals noDenormals;

    const auto lowestPeak = lowestShareOfSource * std::min (1.0f, engine::peakOf (source));
    const auto instance = make();
    instance->setTarget (source, sampleRate);
    source = {};

    if (prepare != nullptr)
        prepare (*instance, settings);

    auto variations = instance->generate (std::max (0, settings.count), settings.mutationRate, settings.mutationStrength);

    for (auto& variation : variations)
    {
        engine::declickEnds (variation, sampleRate); // may take the loudest sample of a hit that begins with it
        engine::keepAudible (variation, lowestPeak);
    }

    return variations;
}

std::unordered_map<std::string, double> toParameterMap (const juce::NamedValueSet& params)
{
    std::unordered_map<std::string, double> values;

    for (const auto& [name, value] : params)
    {
        const auto isNumber = value.isDouble() || value.isInt() || value.isInt64() || value.isBool();
        values[name.toString().toStdString()] = isNumber ? (double) value : 0.0;
    }

    return values;
}

} // namespace kv5
