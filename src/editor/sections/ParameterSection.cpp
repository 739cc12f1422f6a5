#include "editor/sections/ParameterSection.h"
#include "editor/BufferSource.h"

namespace kv4juce
{

namespace
{
struct SliderSpec
{
    const char *parameterId, *suffix;
    double minimum, maximum, initial, step;
};

constexpr SliderSpec sliderSpecs[] = {
    { "threshold", "dB", -60.0, 0.0, -12.0, 0.1 },
    { "ratio", ":1", 1.0, 20.0, 4.0, 0.1 },
    { "attack", "ms", 0.1, 100.0, 10.0, 0.1 },
    { "release", "ms", 10.0, 1000.0, 100.0, 1.0 },
    { "low_gain", "dB", -24.0, 24.0, 0.0, 0.1 },
    { "mid_gain", "dB", -24.0, 24.0, 0.0, 0.1 },
    { "high_gain", "dB", -24.0, 24.0, 0.0, 0.1 },
};

constexpr int margin = 12, titleHeight = 25, labelHeight = 18, sliderHeight = 22, rowGap = 8, groupGap = 15;
const juce::Colour accent { 0xff00ffff }, track { 0xff333333 }, trackBackground { 0xff2b2b2b };
} // namespace

ParameterSection::ParameterSection() : BaseSection ("Parameter Controls")
{
    createLabel (compressorLabel, "COMPRESSOR");

    for (size_t index = 0; index < numSliders; ++index)
    {
        if (index == numCompressorSliders)
            createLabel (eqLabel, "3-BAND EQ");

        createSlider (index);
    }
}

void ParameterSection::createLabel (juce::Label& label, const juce::String& text)
{
    label.setText (text, juce::dontSendNotification);
    label.setFont (juce::Font (11.0f, juce::Font::bold));
    label.setColour (juce::Label::textColourId, accent);
    label.setJustificationType (juce::Justification::centredLeft);
    addAndMakeVisible (label);
}

void ParameterSection::createSlider (size_t index)
{
    const auto& spec = sliderSpecs[index];
    auto& slider = sliders[index];

    slider.setSliderStyle (juce::Slider::LinearHorizontal);
    slider.setTextBoxStyle (juce::Slider::TextBoxRight, false, slider.getTextBoxWidth(), slider.getTextBoxHeight());
    slider.setRange (spec.minimum, spec.maximum, spec.step);
    slider.setValue (spec.initial, juce::sendNotificationAsync);
    slider.setTextValueSuffix (juce::String (" ") + spec.suffix);
    slider.setColour (juce::Slider::thumbColourId, accent);
    slider.setColour (juce::Slider::trackColourId, track);
    slider.setColour (juce::Slider::backgroundColourId, trackBackground);
    slider.setColour (juce::Slider::textBoxTextColourId, juce::Colours::white);
    slider.setColour (juce::Slider::textBoxBackgroundColourId, track);
    slider.onValueChange = [this, index] { parameterChanged (index); };
    addAndMakeVisible (slider);
}

void ParameterSection::parameterChanged (size_t index)
{
    if (bufferSource == nullptr)
        return;

    bufferSource->withChain ([&] (DynamicEffectsProcessor& chain)
                             {
                                 auto* stage = index < numCompressorSliders ? static_cast<EffectProcessor*> (chain.getCompressor()) : chain.getEQ();
                                 stage->setParameter (sliderSpecs[index].parameterId, (float) sliders[index].getValue());
                             });
}

void ParameterSection::resized()
{
    auto column = getLocalBounds().reduced (margin);
    column.removeFromTop (titleHeight);
    compressorLabel.setBounds (column.removeFromTop (labelHeight));

    for (size_t index = 0; index < numSliders; ++index)
    {
        if (index == numCompressorSliders)
        {
            column.removeFromTop (groupGap);
            eqLabel.setBounds (column.removeFromTop (labelHeight));
        }

        column.removeFromTop (rowGap);
        sliders[index].setBounds (column.removeFromTop (sliderHeight));
    }
}

} // namespace kv4juce
