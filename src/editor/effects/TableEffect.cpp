#include "editor/effects/TableEffect.h"

namespace kv4juce
{

float ParameterRule::conform (float value) const noexcept
{
    const auto inRange = juce::jlimit (lowest, highest, value);

    switch (kind)
    {
        case onFromHalf:    return value >= 0.5f ? 1.0f : 0.0f;
        case onAboveHalf:   return value > 0.5f ? 1.0f : 0.0f;
        case roundedToEven: return std::nearbyint (inRange);
        case roundedAway:   return std::round (inRange);
        case truncated:     return std::trunc (inRange);
        case continuous:    break;
    }

    return inRange;
}

TableEffect::TableEffect (const char* effectName, std::vector<ParameterRule> parameterRules)
    : name (effectName), rules (std::move (parameterRules))
{
    for (const auto& rule : rules)
        values.push_back (rule.initial);
}

void TableEffect::prepare (const juce::dsp::ProcessSpec& newSpec)
{
    // A device that has not opened yet reports neither a rate nor channels.
    spec = { newSpec.sampleRate > 0.0 ? newSpec.sampleRate : spec.sampleRate,
             newSpec.maximumBlockSize,
             std::max (newSpec.numChannels, 1u) };

    prepared = false;
    prepareEngine();
    prepared = true;
}

void TableEffect::prepareForChannelsOf (const juce::AudioBuffer<float>& buffer)
{
    const auto numChannels = (juce::uint32) buffer.getNumChannels();

    if (! prepared || numChannels > spec.numChannels)
        prepare ({ spec.sampleRate, spec.maximumBlockSize, numChannels });
}

void TableEffect::process (juce::AudioBuffer<float>& buffer)
{
    if (! getEnabled() || buffer.getNumChannels() == 0 || buffer.getNumSamples() == 0)
        return;

    const juce::ScopedNoDenormals noDenormals;
    render (buffer);
}

void TableEffect::setParameter (const juce::String& parameterId, float value)
{
    const auto row = findRow (parameterId);

    if (! row.has_value() || ! std::isfinite (value))
        return;

    const auto oldValue = get (*row);
    store (*row, value);
    parameterChanged (*row, oldValue);
}

float TableEffect::getParameter (const juce::String& parameterId) const
{
    const auto row = findRow (parameterId);
    return row.has_value() ? get (*row) : 0.0f;
}

void TableEffect::copySettingsFrom (const EffectProcessor& other)
{
    jassert (typeid (other) == typeid (*this));

    EffectProcessor::copySettingsFrom (other);
    values = static_cast<const TableEffect&> (other).values;
}

std::optional<size_t> TableEffect::findRow (const juce::String& parameterId) const
{
    for (size_t row = 0; row < rules.size(); ++row)
        if (parameterId == rules[row].id)
            return row;

    return std::nullopt;
}

} // namespace kv4juce
