#include "editor/sections/BaseSection.h"

namespace kv4juce
{

void BaseSection::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colour (0xff141414));
    g.setColour (juce::Colours::whitesmoke.withAlpha (0.9f));
    g.setFont (16.0f);

    // At the top, where the controls leave room for it.
    g.drawText (title, getLocalBounds().reduced (8), juce::Justification::topLeft, true);
}

void BaseSection::paintGlass (juce::Graphics& g, const Glass& glass) const
{
    const auto pane = getLocalBounds().reduced (4).toFloat();
    auto gradient = juce::ColourGradient::vertical (glass.top, glass.bottom, pane);
    gradient.addColour (glass.stopPosition, glass.top.withAlpha (glass.stopAlpha));

    g.setGradientFill (gradient);
    g.fillRoundedRectangle (pane, glass.cornerRadius);
    g.setColour (glass.outline);
    g.drawRoundedRectangle (pane, glass.cornerRadius, glass.outlineThickness);
}

} // namespace kv4juce
