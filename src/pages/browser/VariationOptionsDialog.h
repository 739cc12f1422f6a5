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
    /** The switches of one engine under their heading. */
    struct Group
    {
        juce::Label heading;
        std::vector<juce::ToggleButton*> switches;
    };

    void addSlider (juce::Slider& slider, juce::Label& label, double value);
    void addSwitches (const EffectToggles& toggles);
    VariationSettings getShownSettings() const;
    void accept();
    void close();

    juce::Label engineLabel { {}, "Default Engine" }, rateLabel { {}, "Mutation Rate" }, strengthLabel { {}, "Mutation Strength" };
    juce::Label reverbMixLabel { {}, "Impact Reverb Mix" }, errorLabel;
    juce::ComboBox engineBox;
    juce::Slider rateSlider, strengthSlider, reverbMixSlider;
    juce::ToggleButton preserveToggle { "Preserve ADSR" };
    juce::OwnedArray<juce::ToggleButton> switches; ///< In the order of EffectSwitch::all().
    juce::OwnedArray<Group> groups;
    juce::TextButton okButton { "OK" }, cancelButton { "Cancel" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (VariationOptionsDialog)
};

} // namespace kv5
