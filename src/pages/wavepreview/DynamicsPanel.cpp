#include "pages/wavepreview/DynamicsPanel.h"

#include "processing/ProcessingParamGroups.h"
#include "ui/TextQuestion.h"

namespace kv5
{

static constexpr int defaultPresetId = 1;

DynamicsPanel::DynamicsPanel()
{
    addEffect ("GATE", gateParams, { { "threshold", " dB" }, { "attack", " ms" }, { "release", " ms" }, { "hold", " ms" } });
    addEffect ("COMP", compressorParams, { { "amount", " %" } });

    // What presets call the ceiling is none: the limiter makes up what it takes away, to full scale.
    addEffect ("LIMIT", limiterParams, { { "threshold", " dB" }, { "release", " ms" } });

    presetBox.setTitle ("Preset");
    presetBox.setTextWhenNothingSelected ("Select Preset...");
    presetBox.onChange = [this] { applyPreset (presets.loadPreset (presetBox.getText())); };
    addAndMakeVisible (presetBox);
    fillPresetBox();

    addButton (resetButton, [this]
               {
                   presetBox.setSelectedId (defaultPresetId, juce::dontSendNotification);
                   applyPreset (ProcessingPresetManager::getDefaultPreset());
               });

    addButton (saveButton, [this] { askForPresetName(); });
    load ({});
}

/** The first values of the group get a knob, one for each text. */
void DynamicsPanel::addEffect (const juce::String& name, const ProcessingParamGroup& group, std::initializer_list<KnobText> texts)
{
    auto& effect = *effects.add (new Effect());
    effect.enabled = group.enabled;
    effect.button.setButtonText (name);

    addButton (effect.button, [this, enabled = group.enabled]
               {
                   params.*enabled = ! (params.*enabled);
                   changed();
               });

    for (const auto& text : texts)
    {
        const juce::String unit (text.unit);
        const auto& value = group.values[(size_t) effect.knobs.size()];
        auto& knob = *effect.knobs.add (new Knob());
        knob.caption = juce::String (text.name).toUpperCase();
        knob.field = value.field;

        auto& slider = knob.slider;
        slider.setTitle (name + " " + text.name);
        slider.setRange (value.minimum, value.maximum, 0.1);
        slider.setSkewFactor (unit == " ms" ? 0.5 : 1.0); // short times need the finer steps
        slider.setTextValueSuffix (unit);
        slider.setTextBoxStyle (juce::Slider::TextBoxBelow, false, 76, 15);
        addAndMakeVisible (slider);

        slider.onValueChange = [this, &knob]
        {
            params.*knob.field = (float) knob.slider.getValue();
            changed();
        };
    }
}

void DynamicsPanel::load (const ProcessingParams& newParams)
{
    const ProcessingParams defaults;
    auto isDefault = true;
    params = newParams;

    for (const auto* effect : effects)
    {
        isDefault = isDefault && params.*effect->enabled == defaults.*effect->enabled;

        for (const auto* knob : effect->knobs)
            isDefault = isDefault && params.*knob->field == defaults.*knob->field;
    }

    presetBox.setSelectedId (isDefault ? defaultPresetId : 0, juce::dontSendNotification);
    showParams();
}

void DynamicsPanel::showParams()
{
    for (auto* effect : effects)
    {
        const auto isOn = params.*effect->enabled;
        effect->button.setToggleState (isOn, juce::dontSendNotification);

        for (auto* knob : effect->knobs)
        {
            knob->slider.setValue (params.*knob->field, juce::dontSendNotification);
            knob->slider.setAlpha (isOn ? 1.0f : 0.45f);
        }
    }
}

// The settings are no longer the preset's, and the box must let it be chosen again.
void DynamicsPanel::changed()
{
    presetBox.setSelectedId (0, juce::dontSendNotification);
    showParams();
    onChange (params);
}

void DynamicsPanel::applyPreset (const ProcessingPreset& preset)
{
    params = preset.params;
    showParams();
    onChange (params);
}

void DynamicsPanel::fillPresetBox()
{
    presetBox.clear (juce::dontSendNotification);
    auto id = defaultPresetId;

    for (const auto& name : presets.getPresetNames())
        if (name.isNotEmpty())
            presetBox.addItem (name, id++);
}

void DynamicsPanel::askForPresetName()
{
    askForText ({ juce::MessageBoxIconType::QuestionIcon, "Save Preset", "Enter a name for these settings:", {}, {}, "Save" },
                [panel = SafePointer<DynamicsPanel> (this)] (const juce::String& name)
                {
                    if (panel != nullptr)
                        panel->savePreset (name.trim());
                });
}

void DynamicsPanel::savePreset (const juce::String& name)
{
    ProcessingPreset preset;
    preset.name = name;
    preset.params = params;

    if (! presets.saveUserPreset (preset))
        return onWarning ("Preset Not Saved", "A preset needs a name that no built-in preset has, and this folder must be writable:\n"
                                                  + presets.getUserPresetsDirectory().getFullPathName());

    fillPresetBox();
    presetBox.setText (name, juce::dontSendNotification);
}

void DynamicsPanel::layOut (juce::Rectangle<int> area)
{
    constexpr int presetWidth = 176, switchHeight = 22, effectGap = 12;

    auto presetArea = area.removeFromRight (presetWidth);
    presetBox.setBounds (underCaption ("PRESET", presetArea.removeFromTop (rowHeight)));
    presetArea = presetArea.removeFromBottom (controlHeight);
    resetButton.setBounds (presetArea.removeFromLeft ((presetWidth - gap) / 2));
    saveButton.setBounds (presetArea.withTrimmedLeft (gap));

    auto numKnobs = 0;

    for (const auto* effect : effects)
        numKnobs += effect->knobs.size();

    const auto knobWidth = std::max (0, area.getWidth() - groupGap - (effects.size() - 1) * effectGap) / numKnobs;

    for (auto* effect : effects)
    {
        auto column = area.removeFromLeft (knobWidth * effect->knobs.size());
        area.removeFromLeft (effectGap);
        effect->button.setBounds (column.removeFromTop (switchHeight));
        column.removeFromTop (4);

        for (auto* knob : effect->knobs)
            knob->slider.setBounds (underCaption (knob->caption, column.removeFromLeft (knobWidth), juce::Justification::centredTop));
    }
}

} // namespace kv5
