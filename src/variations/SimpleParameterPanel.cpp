#include "variations/SimpleParameterPanel.h"

namespace kv5
{

namespace
{

struct Parameter
{
    const char* label;
    double lowest, highest, step;
    const char* suffix;
    double neutral;
    const char* name;
    double tolerance; ///< Within it a value counts as neutral.
};

constexpr Parameter parameters[] = {
    { "Amplitude", 0.1, 5.0, 0.01, " amp", 1.0, "amplitude", 0.000001 },
    { "Pitch (semitones)", -12.0, 12.0, 1.0, " st", 0.0, "pitch_semitones", 0.5 },
    { "Time Stretch", 0.8, 1.2, 0.01, "x", 1.0, "time_stretch", 0.01 },
    { "Envelope Curve", 0.5, 2.0, 0.01, "", 1.0, "envelope_curve", 0.01 },
    { "Noise Level", 0.0, 0.5, 0.01, "", 0.0, "noise_level", 0.001 },
    { "Freq Shift (Hz)", -200.0, 200.0, 1.0, " Hz", 0.0, "freq_shift", 1.0 },
    { "Harmonic Emphasis", 0.1, 5.0, 0.01, "", 1.0, "harmonic_emphasis", 0.01 },
    { "Attack Modifier", 0.5, 2.0, 0.01, "", 1.0, "attack_modifier", 0.01 },
    { "Decay Modifier", 0.5, 2.0, 0.01, "", 1.0, "decay_modifier", 0.01 },
    { "Saturation Mix", 0.0, 1.0, 0.01, "", 0.0, "saturation_mix", 0.01 },
    { "Harmonic Enhance", 0.0, 2.0, 0.01, "", 0.0, "harmonic_enhance", 0.01 },
    { "Compression Ratio", 1.0, 4.0, 0.01, "", 1.0, "compression_ratio", 0.01 },
    { "EQ Low Gain", 0.1, 2.0, 0.01, "", 1.0, "eq_low_gain", 0.01 },
    { "EQ Mid Gain", 0.1, 2.0, 0.01, "", 1.0, "eq_mid_gain", 0.01 },
    { "EQ High Gain", 0.1, 2.0, 0.01, "", 1.0, "eq_high_gain", 0.01 },
};

constexpr size_t numInLeftColumn = 7;
constexpr int labelHeight = 16, controlHeight = 22, rowGap = 8;

} // namespace

SimpleParameterPanel::SimpleParameterPanel()
{
    static_assert (std::size (parameters) == numParameters);

    for (size_t i = 0; i < numParameters; ++i)
    {
        const auto& parameter = parameters[i];

        labels[i].setText (parameter.label, juce::dontSendNotification);
        labels[i].setFont (12.0f);
        labels[i].setColour (juce::Label::textColourId, juce::Colours::whitesmoke.withAlpha (0.85f));
        addAndMakeVisible (labels[i]);

        sliders[i].setTitle (parameter.label);
        sliders[i].setTextBoxStyle (juce::Slider::TextBoxLeft, false, 60, 18);
        sliders[i].setRange (parameter.lowest, parameter.highest, parameter.step);
        sliders[i].setTextValueSuffix (parameter.suffix);
        sliders[i].setValue (parameter.neutral);
        addAndMakeVisible (sliders[i]);
    }

    addAndMakeVisible (reverseToggle);
}

juce::NamedValueSet SimpleParameterPanel::getOverrides() const
{
    juce::NamedValueSet overrides;

    for (size_t i = 0; i < numParameters; ++i)
        if (const auto value = sliders[i].getValue(); std::abs (value - parameters[i].neutral) > parameters[i].tolerance)
            overrides.set (parameters[i].name, value);

    if (reverseToggle.getToggleState())
        overrides.set ("reverse_probability", 1.0);

    return overrides;
}

void SimpleParameterPanel::resized()
{
    auto right = getLocalBounds().withTrimmedTop (2);
    auto left = right.removeFromLeft (getWidth() / 2).reduced (2, 0);
    right.reduce (2, 0);

    for (size_t i = 0; i < numParameters; ++i)
    {
        auto& column = i < numInLeftColumn ? left : right;
        labels[i].setBounds (column.removeFromTop (labelHeight));
        sliders[i].setBounds (column.removeFromTop (controlHeight));
        column.removeFromTop (rowGap);
    }

    reverseToggle.setBounds (right.removeFromTop (controlHeight));
}

} // namespace kv5
