#include "pages/browser/variations/VariationOptionsDialog.h"
#include "variations/EngineColorManager.h"
#include "pages/browser/BrowserColours.h"
#include "ui/DialogWindows.h"

namespace kv5
{

static constexpr juce::uint32 backgroundColour = 0xff1a1a1a;
static constexpr int margin = 16, rowHeight = 26, rowGap = 6, labelWidth = 180, switchHeight = 24, buttonWidth = 90;

VariationOptionsDialog::VariationOptionsDialog()
{
    const auto engineKeys = EngineColorManager::getKeysForMenus();

    engineBox.setTitle (engineLabel.getText());
    engineBox.addItemList (engineKeys, 1);
    engineBox.setSelectedItemIndex (std::max (0, engineKeys.indexOf (stored.defaultEngine)), juce::dontSendNotification);
    addAndMakeVisible (engineBox);
    engineLabel.attachToComponent (&engineBox, true);

    addSlider (rateSlider, rateLabel, stored.mutationRate);
    addSlider (strengthSlider, strengthLabel, stored.mutationStrength);
    addSlider (reverbMixSlider, reverbMixLabel, stored.toggles.impactReverbMix);
    addSwitches();

    errorLabel.setColour (juce::Label::textColourId, juce::Colours::orange);
    addAndMakeVisible (errorLabel);

    okButton.onClick = [this] { accept(); };
    cancelButton.onClick = [this] { close(); };
    addAndMakeVisible (okButton);
    addAndMakeVisible (cancelButton);
    setSize (640, 516);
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
    auto* window = createDialogWindow (options);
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

void VariationOptionsDialog::addSwitches()
{
    for (const auto& effect : EffectSwitch::all())
    {
        if (effect.label == nullptr)
            continue;

        if (groups.isEmpty() || groups.getLast()->heading.getText() != effect.group)
        {
            auto& heading = groups.add (new Group())->heading;
            heading.setText (effect.group, juce::dontSendNotification);
            heading.setFont (juce::Font (15.0f, juce::Font::bold));
            heading.setColour (juce::Label::textColourId, juce::Colour (BrowserColours::cyan));
            addAndMakeVisible (heading);
        }

        auto* toggle = groups.getLast()->switches.add (new Switch (effect));
        toggle->setTitle (juce::String (effect.group) + " " + effect.label);
        toggle->setToggleState (stored.toggles.*effect.field, juce::dontSendNotification);
        addAndMakeVisible (toggle);
    }
}

//==============================================================================
VariationSettings VariationOptionsDialog::getShownSettings() const
{
    VariationSettings settings { engineBox.getText(), rateSlider.getValue(), strengthSlider.getValue(), stored.preserveADSR, stored.toggles };
    settings.toggles.impactReverbMix = reverbMixSlider.getValue();

    for (const auto* group : groups)
        for (const auto* toggle : group->switches)
            settings.toggles.*toggle->field = toggle->getToggleState();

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
    constexpr int numColumns = 3;
    auto area = getLocalBounds().reduced (margin);

    for (auto* control : std::initializer_list<Component*> { &engineBox, &rateSlider, &strengthSlider, &reverbMixSlider })
        control->setBounds (area.removeFromTop (rowHeight + rowGap).withHeight (rowHeight).withTrimmedLeft (labelWidth));

    auto buttonRow = area.removeFromBottom (rowHeight + 2);
    cancelButton.setBounds (buttonRow.removeFromRight (buttonWidth));
    okButton.setBounds (buttonRow.removeFromRight (buttonWidth + rowGap).withWidth (buttonWidth));
    errorLabel.setBounds (buttonRow);

    for (auto* group : groups)
    {
        group->heading.setBounds (area.removeFromTop (rowHeight + rowGap / 2).removeFromBottom (switchHeight));
        juce::Rectangle<int> row;

        for (int i = 0; i < group->switches.size(); ++i)
        {
            if (i % numColumns == 0)
                row = area.removeFromTop (switchHeight);

            group->switches[i]->setBounds (row.removeFromLeft (area.getWidth() / numColumns));
        }
    }
}

} // namespace kv5
