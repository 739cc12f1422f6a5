#include "editor/ParameterFramework.h"

namespace kv4juce
{

namespace
{
constexpr int nameHeight = 16, valueHeight = 14, widgetMargin = 4;

std::unique_ptr<juce::Component> makeWidget (const ParameterSpec& spec, const std::function<void()>& onChange)
{
    const auto withRange = [&] (auto slider)
    {
        slider->setRange (spec.minValue, spec.maxValue, spec.step);
        slider->onValueChange = onChange;
        return slider;
    };

    switch (spec.type)
    {
        case ParameterType::Slider: return withRange (std::make_unique<ParameterSlider>());
        case ParameterType::Knob: return withRange (std::make_unique<ParameterKnob>());

        case ParameterType::Button:
        case ParameterType::Toggle:
        {
            auto button = std::make_unique<ParameterButton>();
            button->setClickingTogglesState (true);
            button->onClick = onChange;
            return button;
        }

        case ParameterType::Dropdown:
        {
            auto dropdown = std::make_unique<ParameterDropdown>();
            dropdown->addItemList (spec.choices, 1);
            dropdown->onChange = onChange;
            return dropdown;
        }
    }

    return std::make_unique<juce::Component>();
}

void style (juce::Label& label, float fontHeight, juce::Colour colour)
{
    label.setFont (fontHeight);
    label.setColour (juce::Label::textColourId, colour);
    label.setJustificationType (juce::Justification::centred);
}
} // namespace

ParameterControl::ParameterControl (const ParameterSpec& spec) : ParameterSpec (spec)
{
    createControl();

    nameLabel.setText (label, juce::dontSendNotification);
    style (nameLabel, 12.0f, Colors::text);
    style (valueLabel, 11.0f, Colors::textSecondary);
    addAndMakeVisible (nameLabel);
    addAndMakeVisible (valueLabel);

    setValue (defaultValue, false);
}

void ParameterControl::createControl()
{
    control = makeWidget (*this, [this] { handleValueChange(); });
    control->setTitle (label);
    addAndMakeVisible (*control);
    resized();
}

void ParameterControl::setValue (float value, bool notify)
{
    const auto notification = notify ? juce::sendNotificationSync : juce::dontSendNotification;

    if (! std::isfinite (value))
        return;

    if (auto* slider = dynamic_cast<juce::Slider*> (control.get()))
        slider->setValue (value, notification);
    else if (auto* button = dynamic_cast<juce::Button*> (control.get()))
        button->setToggleState (value >= 0.5f, notification);
    else if (auto* dropdown = dynamic_cast<juce::ComboBox*> (control.get()))
        dropdown->setSelectedId ((int) juce::jlimit (-1.0f, (float) choices.size(), value) + 1, notification);

    updateValueLabel();
}

float ParameterControl::getValue() const
{
    if (auto* slider = dynamic_cast<juce::Slider*> (control.get()))
        return (float) slider->getValue();

    if (auto* button = dynamic_cast<juce::Button*> (control.get()))
        return button->getToggleState() ? 1.0f : 0.0f;

    if (auto* dropdown = dynamic_cast<juce::ComboBox*> (control.get()))
        return (float) (dropdown->getSelectedId() - 1);

    return 0.0f;
}

juce::String ParameterControl::getValueText() const
{
    const auto value = getValue();

    if (type == ParameterType::Button || type == ParameterType::Toggle)
        return value >= 0.5f ? "ON" : "OFF";

    if (type == ParameterType::Dropdown)
        return choices[(int) value];

    if (unit == "%")
        return juce::String (juce::roundToInt (100.0f * value)) + " %";

    // Steps that are not exact in binary leave the middle of a range a hair below zero, which would read "-0.00".
    return juce::String (std::abs (value) < 0.005f ? 0.0f : value, 2) + " " + unit;
}

void ParameterControl::updateValueLabel()
{
    valueLabel.setText (getValueText(), juce::dontSendNotification);
}

void ParameterControl::handleValueChange()
{
    updateValueLabel();

    if (onValueChanged)
        onValueChanged (id, getValue());
}

void ParameterControl::paint (juce::Graphics& g)
{
    g.setColour (Colors::surface.withAlpha (0.3f));
    g.fillRoundedRectangle (getLocalBounds().toFloat(), 4.0f);
}

void ParameterControl::resized()
{
    auto area = getLocalBounds();
    nameLabel.setBounds (area.removeFromTop (nameHeight));
    valueLabel.setBounds (area.removeFromBottom (valueHeight));
    control->setBounds (area.reduced (widgetMargin));
}

} // namespace kv4juce
