#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The Engine Lab's controls for values that replace those the simple engine would draw. */
class SimpleParameterPanel : public juce::Component
{
public:
    SimpleParameterPanel();

    /** By the engine's names for them. A control at its neutral value gives none, so the engine keeps its own. */
    juce::NamedValueSet getOverrides() const;

    void resized() override;

private:
    static constexpr size_t numParameters = 15;

    std::array<juce::Label, numParameters> labels;
    std::array<juce::Slider, numParameters> sliders;
    juce::ToggleButton reverseToggle { "Reverse" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (SimpleParameterPanel)
};

} // namespace kv5
