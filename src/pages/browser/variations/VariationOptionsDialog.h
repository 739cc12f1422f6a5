#pragma once

#include "variations/VariationSettings.h"

namespace kv5
{

/** Lets the user choose the default engine, how far variations stray, and which effects the engines may use.
    Nothing is kept before "OK".
*/
class VariationOptionsDialog : public juce::Component
{
public:
    VariationOptionsDialog();

    /** Returns at once. */
    static void showDialog (juce::Component* centreAround);

    void paint (juce::Graphics& g) override;
    void resized() override;

private:
    struct Switch : juce::ToggleButton
    {
        explicit Switch (const EffectSwitch& effect) : ToggleButton (effect.label), field (effect.field) {}

        bool EffectToggles::*const field;
    };

    /** The switches of one engine under their heading. */
    struct Group
    {
        juce::Label heading;
        juce::OwnedArray<Switch> switches;
    };

    void addSlider (juce::Slider& slider, juce::Label& label, double value);
    void addSwitches();
    VariationSettings getShownSettings() const;
    void accept();
    void close();

    const VariationSettings stored = VariationSettings::load(); ///< What has no control here is saved as it was.
    juce::Label engineLabel { {}, "Default Engine" }, rateLabel { {}, "Simple Mutation Rate" }, strengthLabel { {}, "Simple Mutation Strength" };
    juce::Label reverbMixLabel { {}, "Impact Reverb Mix" }, errorLabel;
    juce::ComboBox engineBox;
    juce::Slider rateSlider, strengthSlider, reverbMixSlider;
    juce::OwnedArray<Group> groups;
    juce::TextButton okButton { "OK" }, cancelButton { "Cancel" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (VariationOptionsDialog)
};

} // namespace kv5
