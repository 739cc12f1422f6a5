#pragma once

#include "pages/wavepreview/StepPanel.h"
#include "processing/ProcessingPresetManager.h"

namespace kv5
{

struct ProcessingParamGroup;

/** Step 2.5: gate, compressor and limiter, and their presets. */
class DynamicsPanel : public StepPanel
{
public:
    DynamicsPanel();

    std::function<void (const ProcessingParams&)> onChange;
    std::function<void (const juce::String& title, const juce::String& text)> onWarning;

    /** Takes the settings of another file, and names no preset unless they are the default. */
    void load (const ProcessingParams& newParams);

    /** What "Save..." does with the name it was given. */
    void savePreset (const juce::String& name);

private:
    struct KnobText
    {
        const char *name, *unit;
    };

    struct Knob
    {
        juce::Slider slider { juce::Slider::RotaryHorizontalVerticalDrag, juce::Slider::TextBoxBelow };
        juce::String caption;
        float ProcessingParams::*field = nullptr;
    };

    struct Effect
    {
        juce::TextButton button;
        bool ProcessingParams::*enabled = nullptr;
        juce::OwnedArray<Knob> knobs;
    };

    void layOut (juce::Rectangle<int> area) override;
    void addEffect (const juce::String& name, const ProcessingParamGroup& group, std::initializer_list<KnobText> texts);
    void showParams();
    void changed();
    void applyPreset (const ProcessingPreset& preset);
    void fillPresetBox();
    void askForPresetName();

    ProcessingParams params;
    ProcessingPresetManager presets;

    juce::OwnedArray<Effect> effects;
    juce::ComboBox presetBox;
    juce::TextButton resetButton { "Reset" }, saveButton { "Save..." };
};

} // namespace kv5
