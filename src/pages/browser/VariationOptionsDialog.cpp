#include "pages/browser/VariationOptionsDialog.h"
#include "variations/EngineColorManager.h"
#include "pages/browser/BrowserColours.h"

namespace kv5
{

static constexpr juce::uint32 backgroundColour = 0xff1a1a1a;
static constexpr int margin = 16, rowHeight = 26, rowGap = 6, labelWidth = 140, switchHeight = 24, buttonWidth = 90;

VariationOptionsDialog::VariationOptionsDialog()
{
    const auto settings = VariationSettings::load ("dynamic");
    const auto engineKeys = EngineColorManager::getKeysForMenus();

    engineBox.setTitle (engineLabel.getText());
    engineBox.addItemList (engineKeys, 1);
    engineBox.setSelectedItemIndex (std::max (0, engineKeys.indexOf (settings.defaultEngine)), juce::dontSendNotification);
    addAndMakeVisible (engineBox);
    engineLabel.attachToComponent (&engineBox, true);

    addSlider (rateSlider, rateLabel, settings.mutationRate);
    addSlider (strengthSlider, strengthLabel, settings.mutationStrength);
    addSlider (reverbMixSlider, reverbMixLabel, settings.toggles.impactReverbMix);

    preserveToggle.setToggleState (settings.preserveADSR, juce::dontSendNotification);
    addAndMakeVisible (preserveToggle);
    addSwitches (settings.toggles);

    errorLabel.setColour (juce::Label::textColourId, juce::Colours::orange);
    addAndMakeVisible (errorLabel);

    okButton.onClick = [this] { accept(); };
    cancelButton.onClick = [this] { close(); };
    addAndMakeVisible (okButton);
    addAndMakeVisible (cancelButton);
    setSize (640, 572);
}

void VariationOptionsDialog::showDialog (juce::Component* centreAround)
{
    juce::DialogWindow::LaunchOptions options;
    options.content.setOwned (new VariationOptionsDialog());
    options.dialogTitle = "Variation Options";
    options.dialogBackgroundColour = juce::Colour (backgroundColour);
    options.componentToCentreAround = centreAround;
    options.useNativeTitleBar = false;
    options.resizable = false;

    // A window that takes the focus itself never hands it on.
    auto* window = options.create();
    window->setWantsKeyboardFocus (false);
    window->enterModalState (true, nullptr, true);
}

void VariationOptionsDialog::addSlider (juce::Slider& slider, juce::Label& label, double value)
{
    slider.setTitle (label.getText());
    slider.setTextBoxStyle (juce::Slider::TextBoxRight, false, 60, 20);
    slider.setRange (0.0, 1.0, 0.01);
    slider.setValue (value, juce::dontSendNotification);
    addAndMakeVisible (slider);
    label.attachToComponent (&slider, true);
}

void VariationOptionsDialog::addSwitches (const EffectToggles& toggles)
{
    for (const auto& effect : EffectSwitch::all())
    {
        if (groups.isEmpty() || groups.getLast()->heading.getText() != effect.group)
        {
            auto& heading = groups.add (new Group())->heading;
            heading.setText (effect.group, juce::dontSendNotification);
            heading.setFont (juce::Font (15.0f, juce::Font::bold));
            heading.setColour (juce::Label::textColourId, juce::Colour (BrowserColours::cyan));
            addAndMakeVisible (heading);
        }

        auto* toggle = switches.add (new juce::ToggleButton (effect.label));
        toggle->setTitle (juce::String (effect.group) + " " + effect.label);
        toggle->setToggleState (toggles.*effect.field, juce::dontSendNotification);
        groups.getLast()->switches.push_back (toggle);
        addAndMakeVisible (toggle);
    }
}

//==============================================================================
VariationSettings VariationOptionsDialog::getShownSettings() const
{
    VariationSettings settings { engineBox.getText(), rateSlider.getValue(), strengthSlider.getValue(), preserveToggle.getToggleState(), {} };
    settings.toggles.impactReverbMix = reverbMixSlider.getValue();

    for (int i = 0; i < switches.size(); ++i)
        settings.toggles.*EffectSwitch::all()[(size_t) i].field = switches[i]->getToggleState();

    return settings;
}

void VariationOptionsDialog::accept()
{
    const auto settings = getShownSettings();

    if (! settings.save())
    {
        errorLabel.setText ("The settings could not be saved.", juce::dontSendNotification);
        return;
    }

    settings.announce();
    close();
}

void VariationOptionsDialog::close()
{
    if (auto* window = findParentComponentOfClass<juce::DialogWindow>())
        window->exitModalState (0);
}

//==============================================================================
void VariationOptionsDialog::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colour (backgroundColour));
}

void VariationOptionsDialog::resized()
{
    constexpr size_t numColumns = 3;
    auto area = getLocalBounds().reduced (margin);

    for (auto* control : std::initializer_list<Component*> { &engineBox, &rateSlider, &strengthSlider, &reverbMixSlider, &preserveToggle })
        control->setBounds (area.removeFromTop (rowHeight + rowGap).withHeight (rowHeight).withTrimmedLeft (labelWidth));

    auto buttonRow = area.removeFromBottom (rowHeight + 2);
    cancelButton.setBounds (buttonRow.removeFromRight (buttonWidth));
    okButton.setBounds (buttonRow.removeFromRight (buttonWidth + rowGap).withWidth (buttonWidth));
    errorLabel.setBounds (buttonRow);

    for (auto* group : groups)
    {
        group->heading.setBounds (area.removeFromTop (rowHeight + rowGap / 2).removeFromBottom (switchHeight));
        juce::Rectangle<int> row;

        for (size_t i = 0; i < group->switches.size(); ++i)
        {
            if (i % numColumns == 0)
                row = area.removeFromTop (switchHeight);

            group->switches[i]->setBounds (row.removeFromLeft (area.getWidth() / (int) numColumns));
        }
    }
}

} // namespace kv5
