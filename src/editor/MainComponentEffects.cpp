#include "editor/MainComponent.h"
#include "editor/EffectTypes.h"
#include "editor/ParameterCatalogue.h"
#include "editor/Trace.h"

namespace kv4juce
{

static bool differ (float a, float b) noexcept
{
    return std::abs (a - b) > 1.0e-6f;
}

void MainComponent::createEffectsSection()
{
    effectsSection = std::make_unique<EffectsSection>();
    auto& strip = *effectsSection;

    strip.onEffectSelected = [this] (const auto& id, const auto& type) { selectEffect (id, type); };
    strip.onEffectRemoved = [this] (const auto& id) { effectRemoved (id); };
    strip.onBypassChanged = [this] (const auto& id, const auto&, bool bypassed) { bypassChanged (id, bypassed); };
    strip.getPresetManager = [this] { return &presetManager; };
    strip.onNotice = [this] (const auto& text) { notify (text); };

    // What a preset leaves out was heard at the effect's own default, whatever new entries start with.
    strip.onEffectAdded = [this] (const juce::String& id, const juce::String& type)
    {
        effectAdded (id, type, effectsSection->isApplyingPreset() ? ParameterValues() : getInitialParameters (type));
    };

    strip.getEffectParameters = [this] (const juce::String& id)
    {
        const auto stored = effectParameterValues.find (id);
        return stored != effectParameterValues.end() ? parameterValuesToVar (stored->second) : juce::var();
    };

    strip.setEffectParameters = [this] (const juce::String& id, const juce::String&, const juce::var& parameters)
    {
        for (const auto& [parameterId, value] : parameterValuesFromVar (parameters))
            setParameter (id, parameterId, value);

        showParameterValues();
    };

    addAndMakeVisible (strip);
    resized();
}

//==============================================================================
void MainComponent::selectEffect (const juce::String& id, const juce::String& type)
{
    selectedEffectId = id;
    selectedEffectType = type;
    loadEffectParameters (type);
}

void MainComponent::effectAdded (const juce::String& id, const juce::String& type, const ParameterValues& initialValues)
{
    if (isRestoring)
        return;

    effectParameterValues[id] = initialValues;
    sessionState.upsertEffect (id, type, type);
    putIntoChain ({ id, type, type, false, {} });

    // A few effects start at other values than these, and would not sound as the panel and a preset say.
    for (const auto& [parameterId, heard] : readFromChain (id, type))
        if (const auto initial = initialValues.find (parameterId); initial != initialValues.end() && differ (initial->second, heard))
            setParameter (id, parameterId, initial->second);

    showParameterValues();
    updateWaveformWithEffects();
}

void MainComponent::effectRemoved (const juce::String& id)
{
    effectParameterValues.erase (id);

    if (id == selectedEffectId)
        selectEffect ({}, {});

    withChain ([&] (auto& chain) { chain.removeEffect (id); });
    sessionState.removeEffect (id);
    updateWaveformWithEffects();
}

void MainComponent::bypassChanged (const juce::String& id, bool bypassed)
{
    withChain ([&] (auto& chain) { chain.setEffectEnabled (id, ! bypassed); });
    sessionState.setEffectBypassed (id, bypassed);
    updateWaveformWithEffects();
    trace ("[MainComponent] Effect ", id, " bypass changed to ", bypassed ? "ON" : "OFF", " - waveform updated");
}

void MainComponent::setParameter (const juce::String& id, const juce::String& parameterId, float value)
{
    const auto store = [&] (const juce::String& storedId, float storedValue)
    {
        effectParameterValues[id][storedId] = storedValue;
        sessionState.setEffectParam (id, storedId, storedValue);
    };

    const auto type = sessionState.findEffectVT (id)[WaveEditorState::IDs::type].toString();
    auto before = readFromChain (id, type);
    withChain ([&] (auto& chain) { chain.setEffectParameter (id, parameterId, value); });
    store (parameterId, value);

    // An effect may move other parameters with it, as the limiter's ceiling moves its gain.
    for (const auto& [otherId, otherValue] : readFromChain (id, type))
        if (otherId != parameterId && differ (otherValue, before[otherId]))
            store (otherId, otherValue);

    updateWaveformWithEffects();
}

//==============================================================================
void MainComponent::loadEffectParameters (const juce::String& effectType)
{
    if (const auto& specs = parametersOfEffect (effectType); ! specs.empty())
        parameterPanel.loadEffect (effectType, specs);
    else
        parameterPanel.clearEffect();

    showParameterValues();
}

/** The stored values of the selected entry, and where there is none what the effect is set to. */
void MainComponent::showParameterValues()
{
    const auto stored = effectParameterValues.find (selectedEffectId);
    auto values = stored != effectParameterValues.end() ? stored->second : ParameterValues();
    values.merge (readFromChain (selectedEffectId, selectedEffectType));

    const juce::ScopedValueSetter<bool> showing (isShowingValues, true);

    for (const auto& [parameterId, value] : values)
        parameterPanel.setParameterValue (parameterId, value);
}

//==============================================================================
void MainComponent::putIntoChain (const kv4juce::EffectState& effect)
{
    withChain ([&] (auto& chain)
               {
                   chain.addEffect (effect.id, effect.type);
                   chain.setEffectEnabled (effect.id, ! effect.bypassed);

                   for (const auto& [parameterId, value] : effect.params)
                       chain.setEffectParameter (effect.id, parameterId, value);
               });
}

/** The parameters that have a control; empty when the chain has no such effect. */
ParameterValues MainComponent::readFromChain (const juce::String& id, const juce::String& type) const
{
    ParameterValues values;

    withChain ([&] (auto& chain)
               {
                   if (const auto* effect = chain.findEffect (id))
                       for (const auto& spec : parametersOfEffect (type))
                           values[spec.id] = effect->getParameter (spec.id);
               });

    return values;
}

} // namespace kv4juce
