#include "editor/EffectChainPreset.h"

#include "core/Json.h"

namespace kv4juce
{

juce::var PresetMetadata::toVar() const
{
    return kv5::jsonObject ({ { "presetId", presetId },
                              { "name", name },
                              { "description", description },
                              { "category", category },
                              { "author", author },
                              { "createdAt", createdAt.toISO8601 (true) },
                              { "modifiedAt", modifiedAt.toISO8601 (true) },
                              { "effectCount", effectCount } });
}

PresetMetadata PresetMetadata::fromVar (const juce::var& json)
{
    const auto timeAt = [&] (const char* key) { return juce::Time::fromISO8601 (json[key].toString()); };

    return { json["presetId"], json["name"], json["description"], json["category"], json["author"],
             timeAt ("createdAt"), timeAt ("modifiedAt"), json["effectCount"] };
}

juce::var EffectPresetData::toVar() const
{
    return kv5::jsonObject ({ { "effectType", effectType },
                              { "effectName", effectName },
                              { "enabled", enabled },
                              { "bypassed", bypassed },
                              { "parameters", parameterValuesToVar (parameters) } });
}

EffectPresetData EffectPresetData::fromVar (const juce::var& json)
{
    if (! kv5::isJsonObject (json))
        return {};

    return { json["effectType"], json["effectName"], parameterValuesFromVar (json["parameters"]), json["enabled"], json["bypassed"] };
}

juce::var EffectChainPreset::toVar() const
{
    juce::Array<juce::var> elements;

    for (const auto& effect : effects)
        elements.add (effect.toVar());

    return kv5::jsonObject ({ { "metadata", metadata.toVar() }, { "effects", elements } });
}

EffectChainPreset EffectChainPreset::fromVar (const juce::var& json)
{
    EffectChainPreset preset { PresetMetadata::fromVar (json["metadata"]), {} };

    for (const auto& effect : kv5::jsonElements (json["effects"]))
        preset.effects.push_back (EffectPresetData::fromVar (effect));

    return preset;
}

} // namespace kv4juce
