#include "editor/ParameterFramework.h"

namespace kv4juce
{

namespace
{
constexpr int margin = 12;

ParameterGroup::LayoutStyle styleFor (size_t numParameters)
{
    using Style = ParameterGroup::LayoutStyle;

    return numParameters <= 2   ? Style::Row
           : numParameters <= 4 ? Style::Grid2
           : numParameters <= 6 ? Style::Grid3
           : numParameters <= 8 ? Style::Grid4
                                : Style::Column;
}
} // namespace

ParameterPanel::ParameterPanel()
{
    viewport.setViewedComponent (&content, false);
    viewport.setScrollBarsShown (true, false);
    addAndMakeVisible (viewport);
    createEmptyState();
}

void ParameterPanel::loadEffect (const juce::String& effectName, const std::vector<ParameterSpec>& specs)
{
    currentEffect = effectName;
    createEffectParameters (effectName, specs);
    resized();
}

void ParameterPanel::clearEffect()
{
    currentEffect.clear();
    createEmptyState();
    resized();
}

void ParameterPanel::setParameterValue (const juce::String& id, float value)
{
    group->setParameterValue (id, value);
}

float ParameterPanel::getParameterValue (const juce::String& id) const
{
    return group->getParameterValue (id);
}

void ParameterPanel::createEmptyState()
{
    replaceGroup ("No Effect Selected");
}

void ParameterPanel::createEffectParameters (const juce::String& effectName, const std::vector<ParameterSpec>& specs)
{
    replaceGroup (effectName.toUpperCase() + " PARAMETERS");
    group->setLayoutStyle (styleFor (specs.size()));

    for (const auto& spec : specs)
        group->addParameter (spec);

    group->onParameterChanged = [this] (const juce::String& id, float value)
    {
        if (onParameterChanged)
            onParameterChanged (id, value);
    };
}

void ParameterPanel::replaceGroup (const juce::String& title)
{
    group = std::make_unique<ParameterGroup> (title);
    content.addAndMakeVisible (*group);
    viewport.setViewPosition (0, 0);
}

void ParameterPanel::paint (juce::Graphics& g)
{
    if (viewport.getBounds().isEmpty())
        return;

    g.setColour (Colors::accent.withAlpha ((juce::uint8) 60));
    g.drawRoundedRectangle (viewport.getBounds().toFloat(), 12.0f, 1.1f);
}

void ParameterPanel::resized()
{
    viewport.setBounds (getLocalBounds().reduced (margin));

    const auto height = std::max (viewport.getHeight(), group->getMinimumHeight());
    const auto scrollBarWidth = height > viewport.getHeight() ? viewport.getScrollBarThickness() : 0;

    content.setSize (viewport.getWidth() - scrollBarWidth, height);
    group->setBounds (content.getLocalBounds());
}

} // namespace kv4juce
