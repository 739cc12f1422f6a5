#pragma once

#include "core/Juce.h"

namespace kv4juce
{

/** A flat bar with a round thumb. */
class ParameterSlider : public juce::Slider
{
public:
    ParameterSlider();

    void paint (juce::Graphics&) override;
};

/** An arc with a pointer, turned by dragging in either direction. */
class ParameterKnob : public juce::Slider
{
public:
    ParameterKnob();

    void paint (juce::Graphics&) override;
};

/** A pad that lights up while it is on. */
class ParameterButton : public juce::TextButton
{
public:
    ParameterButton();

    void paintButton (juce::Graphics&, bool isHighlighted, bool isPressed) override;
};

/** A combo box in the editor's colours. */
class ParameterDropdown : public juce::ComboBox
{
public:
    ParameterDropdown();
};

} // namespace kv4juce
